import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { identityRequiredEvent } from '#web/shared/api/httpClient.ts';
import { BusinessDialogHost } from '#web/shared/ui/dialogs/BusinessDialogHost.tsx';
import { IdentityRequiredDialog } from './IdentityRequiredDialog.tsx';

test('who is refused twice for want of a verified identity is told so once, and again the next time', async () => {
  render(
    <>
      <IdentityRequiredDialog />
      <BusinessDialogHost />
    </>,
  );
  const refuse = () => fireEvent(window, new CustomEvent(identityRequiredEvent));
  for (let time = 0; time < 2; time += 1) {
    refuse();
    refuse();
    await screen.findByText(/当前操作需要实名认证/);
    fireEvent.click(screen.getAllByRole('button').at(-1) as Element);
    await expect.poll(() => screen.queryByRole('dialog')).toBeNull();
  }
});
