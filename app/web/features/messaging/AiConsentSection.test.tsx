/*
 * Checks how consents are revoked, with the service replaced by prepared answers. One test looks
 * at which consent asks for confirmation, the other follows a single consent through a refused
 * write and then a lost answer.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { AiConsentSection } from './AiConsentSection.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));

test('of one purpose in two conversations only the chosen consent asks for a second word', async () => {
  const purpose = { purposeCode: 'assistant', granted: true, scopeType: 'conversation' };
  // The two differ in nothing but their conversation, so a key made of the purpose code alone
  // would take them for one.
  serve(() => json({ code: 0, data: { purposes: { 30: { ...purpose, conversationId: 30 }, 31: { ...purpose, conversationId: 31 } } } }));
  render(<AiConsentSection />);
  fireEvent.click((await screen.findAllByRole('button', { name: /^撤回授权/ }))[0]!);
  expect(screen.getAllByRole('button', { name: /^确认撤回/ })).toHaveLength(1);
});

test('a consent goes when it is revoked, though the answer is lost, and stays with the reason when that fails', async () => {
  const purpose = { purposeCode: 'assistant', label: '工作助手', granted: true, scopeType: 'conversation', conversationId: 30 };
  // What the writes get, in turn: a refusal with a reason, then a request that breaks off without
  // an answer.
  const answers = [() => json({ code: 500, msg: '系统繁忙' }), () => Promise.reject(new TypeError())];
  const calls = serve(({ method }) => {
    if (method === 'POST') return answers.shift()?.() ?? json({ code: 0 });
    // The list depends on the answers left. After the first write one is left and the consent is
    // still held; after the second none is, and the consent is gone. So only reading the list can
    // show that the second write took effect.
    return json({ code: 0, data: { purposes: answers.length > 0 ? { assistant: purpose } : {} } });
  });
  render(<AiConsentSection />);
  await press('撤回授权：工作助手');
  await press('确认撤回：工作助手');
  await screen.findByText('系统繁忙');
  await press('确认撤回：工作助手');
  await screen.findByText('已撤回「工作助手」授权');
  await screen.findByText(/暂无已授权的 AI 用途/);
  // The reason of the first failure must not stand beside the later success.
  expect(screen.queryByText('系统繁忙')).toBeNull();
  // The service gave the conversation as the number 30; it is sent back as a string.
  expect(JSON.parse(calls.find(({ method }) => method === 'POST')?.body ?? '')).toMatchObject({
    scopeType: 'conversation',
    conversationId: '30',
  });
});
