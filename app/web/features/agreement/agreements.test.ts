import { expect, test, vi } from 'vitest';
import { agreementGateOwner } from './agreementGateOwner.ts';
import { agreementTextToPlain } from './agreementText.ts';
import { normalizeAgreementStatus, pendingAgreementSignature } from './pendingAgreements.ts';

test.each([
  ['a heading and a quote', '## 一、**账号** ##\n> 请`妥善`保管__密码__', '一、账号\n请妥善保管密码'],
  ['a table', '| 项目 | 费用 |\n|:---|---:|\n| 发布任务 | | 免费 |', '项目\u3000费用\n发布任务\u3000免费'],
  [
    'an address in angle brackets',
    '## 联系\n<privacy@telvaro.com> 或 <https://telvaro.com/a>',
    '联系\n<privacy@telvaro.com> 或 <https://telvaro.com/a>',
  ],
  ['rules and comments', '甲\n***\n乙\n---\n丙\n<!-- 内部 -->\n丁', '甲\n\n乙\n\n丙\n丁'],
  ['line ends of three systems and many empty lines', '甲\r\n乙\r丙\n\n\n\n\n丁', '甲\n乙\n丙\n\n丁'],
  ['HTML', '<h1>政策</h1><p>收集<br/>手机号 &amp; 昵称</p><ul><li>一</li><li>二</li></ul>', '政策\n收集\n手机号 & 昵称\n一\n二'],
  [
    'a table in HTML',
    '<table><tr><th>项目</th> <th>费用</th></tr>\n<tr><td>发布</td>\n  <td>免费</td></tr></table>',
    '项目\u3000费用\n\n发布\u3000免费',
  ],
  ['Markdown with a tag in it', '## 一、账号<br>**妥善**保管<u>密码</u>', '一、账号\n妥善保管密码'],
  [
    'Markdown with a part in HTML',
    '# 标题\n\n<p align="center">居中</p>\n\n**重要**条款\n|甲|乙|\n|-|-|',
    '标题\n\n居中\n\n重要条款\n甲\u3000乙',
  ],
  ['nothing', '', ''],
])('%s is shown as plain text', (_name, content, plain) => {
  expect(agreementTextToPlain(content)).toBe(plain);
});

test('an agreement is read without running anything in it', () => {
  agreementTextToPlain('<p>x</p><img src="x" onerror="document.title=1"><script>document.title=1</script>');
  expect(document.title).toBe('');
});

const policy = (type: string, version: string, needsAcceptance = false) => ({ type, version, title: type, needsAcceptance });

test.each([
  ['types of its own', { pendingTypes: ['privacy', 'terms', 'privacy'], policies: [policy('privacy', '2')] }, 'privacy@2'],
  ['an empty list', { pendingTypes: [], policies: [policy('privacy', '2', true)] }, ''],
  ['only marks', { policies: [policy('privacy', '2', true), policy('user-service', '3')] }, 'privacy@2'],
  [
    'several rows of a type',
    { pendingTypes: ['privacy'], policies: [policy('privacy', ''), policy('privacy', '2'), policy('privacy', '1')] },
    'privacy@2',
  ],
  [
    'both',
    { pendingTypes: ['user-service', 'privacy'], policies: [policy('privacy', '2'), policy('user-service', '3')] },
    'privacy@2|user-service@3',
  ],
])('a status with %s', (_name, answer, signature) => {
  expect(pendingAgreementSignature(normalizeAgreementStatus(answer))).toBe(signature);
});

test.each([
  ['Invalid agreement status', 'maintenance'],
  ['Pending agreement version missing', { pendingTypes: ['privacy'], policies: [policy('privacy', ' ')] }],
])('%s', (fault, answer) => {
  expect(() => normalizeAgreementStatus(answer)).toThrow(fault);
});

test('of several gates the one that has waited longest is shown', () => {
  const heard = vi.fn();
  const unsubscribe = agreementGateOwner.subscribe(heard);
  const [first, second, third] = [{}, {}, {}];
  const release = [first, second, third].map(agreementGateOwner.acquire);
  expect([agreementGateOwner.current() === first, heard.mock.calls.length]).toEqual([true, 1]);
  release[2]?.();
  expect(heard).toHaveBeenCalledTimes(1);
  release[0]?.();
  expect([agreementGateOwner.current() === second, heard.mock.calls.length]).toEqual([true, 2]);
  release[1]?.();
  expect(agreementGateOwner.current()).toBeUndefined();
  unsubscribe();
});
