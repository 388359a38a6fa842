import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { json, serve } from '#web/testService.ts';
import { AgencySharingPrompt } from './AgencySharingPrompt.tsx';

test('the question waits until the agreements that come first are accepted, and goes once it was answered in another window', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let needsPrompt = true;
  const calls = serve(() => json({ code: 0, data: { published: true, needsPrompt, version: '1.0' } }));
  const page = (isAccepted: boolean) => (
    <MemoryRouter>
      <ModalDialog open={!isAccepted} label="用户服务协议更新" onCancel={() => undefined}>
        协议
      </ModalDialog>
      <AgencySharingPrompt userId="7" />
    </MemoryRouter>
  );
  const { rerender } = render(page(false));
  await expect.poll(() => calls.length).toBe(1);
  await new Promise(setImmediate);
  expect(screen.getAllByRole('dialog')).toHaveLength(1);
  rerender(page(true));
  await screen.findByRole('dialog', { name: '区域代理商信息共享' });
  needsPrompt = false;
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => screen.queryByRole('dialog')).toBeNull();
});
