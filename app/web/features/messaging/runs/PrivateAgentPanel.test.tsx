/*
 * Drives the reply part of the panel through its buttons, against a connector that gives prepared
 * answers, and checks what was sent, what was called back and what stays on the screen. The tests
 * render through open, which signs user 7 in first. Drafts and requests outlive a rendered panel,
 * and several tests unmount or replace it on purpose to prove that. Where that state would get in
 * the way, a test gives its run another id.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { cloneElement } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { refusal, serveConnector } from '#web/shared/connector/testConnector.ts';
import { networkSettingsEvent } from '#web/shared/connector/userRequests.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { PrivateAgentPanel } from './PrivateAgentPanel.tsx';
import { type PrivateRun, toPrivateRuns } from './privateRuns.ts';

const base = '/app-api/vizid/app/aiagent/private-run';
/**
 * The finished run that the tests start from. Its reply is the text that an edit begins with.
 */
const [run] = toPrivateRuns([{ id: 90, agentId: 5, agentName: '小助手', status: 'completed', reply: '改成橙色', traceId: 't1' }]);

/**
 * Renders the panel for the base run with change laid over it. The answers are lists by path, so a
 * first call can fail and the next succeed. Signing in comes before rendering because AuthProvider
 * and the requests need the session.
 */
function open(change: Partial<PrivateRun>, answers: Parameters<typeof serveConnector>[0]) {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  const calls = serveConnector(answers);
  const onForwarded = vi.fn();
  const onChanged = vi.fn();
  const panel = (
    <AuthProvider>
      <PrivateAgentPanel run={{ ...run!, ...change }} part="reply" onChanged={onChanged} onForwarded={onForwarded} />
    </AuthProvider>
  );
  // A call without a body reads as {}, which is what the cancel at the service is compared with.
  const asked = (path: string) => calls.filter((call) => call.path === path).map(({ body }) => JSON.parse(body || '{}'));
  return { ...render(panel), panel, onForwarded, onChanged, asked, user: userEvent.setup() };
}

/**
 * A name given as a string has to match whole, so 转发 does not find 编辑后转发. A missing button throws.
 */
const press = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

test('a reply is changed and forwarded once, though its row is gone for a while and a first answer is lost', async () => {
  const forward = `${base}/90/forward`;
  const { asked, onForwarded, panel, rerender, user } = open({}, { [forward]: [refusal({ msg: '网关超时' }, 504), { code: 0 }] });
  await user.click(press('编辑后转发'));
  // No field is clicked first: typing works because the edit button moves the focus into the
  // textarea. The caret is at the start, so the words land before the reply.
  await user.keyboard('已核对：');
  await user.click(press('确认转发'));
  expect((await screen.findByRole('alert')).textContent).toBe('网关超时');

  // Takes the panel out of the tree and puts it back. The draft survives because it is not kept in
  // the component.
  rerender(<p>别的消息</p>);
  rerender(panel);
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('已核对：改成橙色');
  await user.click(press('确认转发'));
  await waitFor(() => expect(onForwarded).toHaveBeenCalledOnce());
  expect(screen.queryByRole('textbox')).toBeNull();

  await user.click(press('转发'));
  await waitFor(() => expect(asked(forward)).toHaveLength(3));
  // The retry equals the lost request, requestId included, so it is the same request once more.
  // The forward after the success is a new one and has to carry another id.
  const [lost, again, next] = asked(forward);
  expect(again).toEqual(lost);
  expect(next).toMatchObject({ content: '改成橙色' });
  expect(next.requestId).not.toBe(lost.requestId);
});

test('a reply that has arrived unheard is not joined by its changed form before its writer knows', async () => {
  const forward = `${base}/94/forward`;
  // The first forward was answered with 504, yet the conversation holds this message from user 7
  // with the same text: it did arrive.
  const said = { messageId: '1', senderUserId: '7', content: '改成橙色' };
  const { asked, onForwarded, user } = open(
    { id: '94', conversationId: '3' },
    {
      [forward]: [refusal({ msg: '网关超时' }, 504), { code: 0 }],
      '/app-api/vizid/app/im/conversation/3/messages/sync': [{ code: 0, data: { list: [said] } }],
    },
  );
  await user.click(press('转发'));
  await screen.findByText('网关超时');
  await user.click(press('编辑后转发'));
  await user.keyboard('已核对：');
  await user.click(press('确认转发'));
  await screen.findByText(/^修改前的内容已转发/);
  // Confirming found the earlier message, so onForwarded ran but no second request went out. The
  // edited text is sent when the user confirms again, now knowing that both will stand there.
  expect([asked(forward).length, onForwarded.mock.calls.length]).toEqual([1, 1]);
  await user.click(press('确认转发'));
  await waitFor(() => expect(asked(forward).map(({ content }) => content)).toEqual(['改成橙色', '已核对：改成橙色']));
});

test('a run that has not reached its model service leads to the network settings, and no other failure does', async () => {
  const asked = vi.fn(({ detail }) => {
    // The listener plays the settings dialog: it reports that it opened and then settles the
    // request that the button waits for.
    detail.opened();
    detail.resolve();
  });
  window.addEventListener(networkSettingsEvent, asked);
  onTestFinished(() => window.removeEventListener(networkSettingsEvent, asked));
  const [failed] = toPrivateRuns([{ id: 96, status: 'failed', reply: '模型服务网络失败', errorCode: 'CODEX_NETWORK_ERROR' }]);
  const { unmount, user } = open({ ...failed }, {});
  await user.click(press('网络设置'));
  expect(asked).toHaveBeenCalledOnce();
  unmount();
  // The same failed run with another error code, so the code alone decides whether the button is
  // there.
  open({ ...failed, errorCode: 'MODEL_UNAVAILABLE' }, {});
  expect(screen.queryByRole('button', { name: '网络设置' })).toBeNull();
});

test('whoever leaves the conversation at once is told that the reply was not forwarded', async () => {
  const { unmount } = open({ id: '95' }, { [`${base}/95/forward`]: [{ code: 403, msg: '你已不在会话中' }] });
  // Listening starts before the click, so the toast cannot be missed.
  const told = new Promise((resolve) => {
    onTestFinished(onToast(({ message }) => resolve(message)));
  });
  // fireEvent returns without waiting, so the panel is unmounted before the refusal arrives. No
  // alert in the panel can show it then, and it has to come as a toast.
  fireEvent.click(press('转发'));
  unmount();
  expect(await told).toContain('你已不在会话中');
});

test('what was changed of a reply stays when its button is pressed again, when the reply itself is forwarded, and in a new window', async () => {
  const { onForwarded, user, unmount } = open({ id: '93' }, { [`${base}/93/forward`]: [{ code: 0 }] });
  await user.click(press('编辑后转发'));
  await user.keyboard('已核对：');
  // The second press must keep the draft and not start again from the reply.
  await user.click(press('编辑后转发'));
  await user.click(press('转发'));
  await waitFor(() => expect(onForwarded).toHaveBeenCalledOnce());
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('已核对：改成橙色');

  unmount();
  // Stands for a new window: the module imported next has none of the old one's memory, so the
  // draft has to come from storage.
  vi.resetModules();
  const { replyControllerOf } = await import('./replyController.ts');
  expect(replyControllerOf({ ...run!, id: '93' }).getState().draft).toBe('已核对：改成橙色');
});

// A liveRunId sends the cancel to the connector, with the user, run and agent in the body. Without
// one it goes to the service, where the path names the run.
test.each([
  ['the connector', { liveRunId: 'r1' }, '/local/runs/cancel', { userId: '7', runId: 'r1', agentId: '5' }],
  ['the service', {}, `${base}/91/cancel`, {}],
])('a run is cancelled where it runs: at %s', async (_where, change, path, body) => {
  const { asked, onChanged, user } = open(
    { id: '91', status: 'running', reply: '', ...change },
    { [path]: [{ code: 0, cancelled: true }] },
  );
  expect(screen.queryByRole('button', { name: '转发' })).toBeNull();
  await user.click(press('取消调用'));
  await waitFor(() => expect(onChanged).toHaveBeenCalledOnce());
  expect(asked(path)).toEqual([body]);
});

test('a reply fetches no pictures from elsewhere', async () => {
  open({ id: '93', reply: '**趋势** ![图表](https://example.com/1.png?q=secret) ![](https://example.com/2.png)' }, {});
  const strong = await screen.findByText('趋势', { selector: 'strong' });
  // Each picture gives way to its alternative text, and one without such text to 图片: 图表 and 图片
  // remain after 趋势.
  expect([strong.parentElement?.textContent, document.querySelector('.tv-prose img')]).toEqual(['趋势 图表 图片', null]);
});

test('a reply is read out when it was waited for, and not whenever its conversation is opened', async () => {
  const { panel, rerender, unmount } = open({ status: 'running', reply: '' }, {});
  const isReadOut = () => screen.getByText('改成橙色').closest('[aria-live="polite"]') !== null;
  // The same tree with the finished run in it, so the rerender keeps the component's state, while
  // the later render starts afresh.
  const whole = cloneElement(panel, {}, cloneElement(panel.props.children, { run }));
  rerender(whole);
  await screen.findByText('改成橙色');
  expect(isReadOut()).toBe(true);
  unmount();
  render(whole);
  await screen.findByText('改成橙色');
  expect(isReadOut()).toBe(false);
});
