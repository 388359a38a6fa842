import { inject, vi } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    patience: number;
  }
}

// By itself `vi.waitFor` gives up after a second, and there is no setting for it.
const { waitFor } = vi;
vi.waitFor = (check, options = inject('patience')) => waitFor(check, options);
