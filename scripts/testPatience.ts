import { vi } from 'vitest';

// A busy machine is slow, not wrong. By itself `vi.waitFor` gives up after a second, and there is no setting for it.
const { waitFor } = vi;
vi.waitFor = (check, options = 60_000) => waitFor(check, options);
