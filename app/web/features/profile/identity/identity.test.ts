/*
 * Checks the rules of identity verification from the small functions up to the controller. The
 * first part feeds tables of numbers, names, return addresses, statuses and errors to plain
 * functions. The second part runs a controller against a served answer for the verification and
 * another for the reading after it, and looks at the resulting state and at the requests sent.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { RequestError } from '#web/shared/api/requestError.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createIdentityController } from './identityController.ts';
import { idCardValid, isValidRealName } from './identityNumber.ts';
import { safeIdentityReturn } from './identityReturn.ts';
import { canStartIdentityVerify, identityErrorText, toIdentityStatus } from './identityStatus.ts';

/**
 * Months count from 0, so this is noon on 31 December 2026. A birth on that day is accepted and
 * one on the next is not.
 */
const now = new Date(2026, 11, 31, 12);

/** A number with the given date of birth and the check character that belongs to it. */
function numberBornOn(date: string): string {
  const digits = `110105${date}002`;
  // Each place weighs 2 to the power of its distance from the end, and the whole leaves 1 when it is divided by 11.
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * 2 ** (17 - place), 0);
  // Chosen so that the weighted sum plus the check leaves 1 when divided by 11. For 19491231 the
  // sum leaves 2, and 12 - 2 = 10 is written as X. The second remainder turns 11 into 0 and 12
  // into 1.
  const check = (12 - (sum % 11)) % 11;
  return digits + (check === 10 ? 'X' : check);
}

// The numbers made by numberBornOn carry a fitting check character, so the refused ones among them
// fail by their date alone. 29 February exists in 2000 but not in 1900.
test.each([
  ['11010519491231002X', true],
  ['11010519491231002x', true],
  ['110105194912310020', false],
  ['11010519491231002A', false],
  ['1101051949123100X', false],
  ['11010519491231002X0', false],
  ['110105 9491231002X', false],
  ['11010519491231002X\n', false],
  [numberBornOn('20000229'), true],
  [numberBornOn('19000229'), false],
  [numberBornOn('20261231'), true],
  [numberBornOn('20270101'), false],
  [numberBornOn('18991231'), false],
  [numberBornOn('19900010'), false],
  [numberBornOn('19901310'), false],
  [numberBornOn('19900431'), false],
  [numberBornOn('19900400'), false],
])('the identity number %j: %s', (number, isValid) => {
  expect(idCardValid(number, now)).toBe(isValid);
});

test.each([
  [' 林沐 ', true],
  ['阿依·古丽', true],
  ['林', false],
  ['林'.repeat(17), false],
  ['Lin Mu', false],
  ['阿依.古丽', false],
])('the name %j: %s', (name, isValid) => {
  expect(isValidRealName(name)).toBe(isValid);
});

// Some of the refused addresses look local but would be read as another host: a URL parser drops
// the tab and takes a backslash for a slash. The one through /tasks/../login ends at the sign-in
// page once its dots are resolved.
test.each([
  ['/tasks/12?tab=a#x', '/tasks/12?tab=a#x'],
  ['/me/identityx', '/me/identityx'],
  ['/profile/identity', '/profile/identity'],
  ...['tasks/12', '//other.test/a', '/.//other.test/a', '/\t/other.test', '/a\\b', 12, undefined].map((value) => [value, '/profile']),
  ...['/login?from=a', '/register', '/me/identity/extra', '/tasks/../login'].map((value) => [value, '/profile']),
])('%j leads back to %s', (value, address) => {
  expect(safeIdentityReturn(value)).toBe(address);
});

/**
 * The changes are spread last, so a case can contradict the verified flag that was derived from
 * the status.
 */
const rowOf = (identityStatus: string, change: object = {}) => ({
  identityStatus,
  verified: identityStatus === 'verified',
  ageBand: 'adult',
  adult: true,
  providerConfigured: true,
  enforcementEnabled: true,
  ...change,
});

test('a status is whole, or it is none', () => {
  expect(toIdentityStatus(rowOf('verified', { more: 1 }))).toEqual({ ...rowOf('verified'), statusText: '已认证' });
  // The name toString is inherited by ordinary objects, so a careless lookup would find it among
  // the known statuses.
  for (const row of [null, rowOf('toString'), rowOf('pending', { verified: true }), rowOf('verified', { adult: 'true' })])
    expect(() => toIdentityStatus(row)).toThrow('实名状态未完整返回，请重新读取。');
});

test.each([
  [rowOf('unverified'), true],
  [rowOf('rejected'), true],
  [rowOf('rejected', { providerConfigured: false }), false],
  [rowOf('pending'), false],
  [rowOf('verified'), false],
])('%j may be verified: %s', (row, canStart) => {
  expect(canStartIdentityVerify(toIdentityStatus(row))).toBe(canStart);
});

// The same code reads differently by operation: 429 has its own texts for a verification, and
// there the service's message tells a daily limit from mere haste.
test.each([
  ['verify', 401, '', '登录状态已失效，请重新登录后读取。'],
  ['read', 429, '', '实名状态读取失败，请检查网络后重新读取。'],
  ['verify', 429, '今日次数已用完', '今天的核验次数已达到限制，请稍后再试。'],
  ['verify', 429, '', '提交过于频繁，请稍后再试。'],
  ['verify', 500, '', '核验请求未确认，请先重新读取实名状态，不要重复提交。'],
] as const)('a failure to %s with %d %s', (operation, code, message, text) => {
  expect(identityErrorText(new RequestError(message, { code }), operation)).toBe(text);
});

// Applies to the tests above as well. It also brings back user 7 after a test that has changed the
// account.
beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const claim = { realName: ' 林沐 ', idCard: '11010519491231002x' };
/**
 * Builds the response anew at each call, because the body of a response can be read just once.
 */
const answerWith = (row: object) => () => json({ code: 0, data: row });
/**
 * Fails as fetch does when the connection breaks: nobody can tell whether the service has acted.
 */
const lost = () => Promise.reject(new TypeError('Failed to fetch'));

/** A controller whose user is not verified yet, before a service that answers a verification and the reading after it as told. */
async function openController(onVerify: () => Response | Promise<Response>, onReadBack: () => Response | Promise<Response>) {
  let isSent = false;
  const calls = serve(({ method }) => {
    if (method === 'GET') return isSent ? onReadBack() : answerWith(rowOf('unverified'))();
    // Set before the answer is made, so that a verification whose answer gets lost still counts as
    // sent.
    isSent = true;
    return onVerify();
  });
  const controller = createIdentityController();
  onTestFinished(controller.stop);
  await controller.read();
  return { controller, calls };
}

const passed = { error: '', notice: '认证已通过，最新状态读取已确认。' };

// In each case the final status is the one read afterwards, whatever the verification itself
// answered. A lost answer followed by a verified reading therefore counts as passed.
test.each([
  ['that passes', answerWith(rowOf('verified')), rowOf('verified'), passed],
  ['whose answer was lost, though it passed', lost, rowOf('verified'), passed],
  [
    'that the status does not confirm',
    answerWith(rowOf('verified')),
    rowOf('unverified'),
    { error: '提交结果与最新状态不一致，请重新读取后确认。', notice: '' },
  ],
  [
    'that is refused',
    () => json({ code: 400, msg: '核验未通过' }),
    rowOf('rejected'),
    { error: '实名核验未通过，请核对姓名和证件信息后重试。', notice: '' },
  ],
  ['that does not pass', answerWith(rowOf('rejected')), rowOf('rejected'), { error: '', notice: '核验尚未通过，请以当前实名状态为准。' }],
])('a verification %s', async (_name, onVerify, after, texts) => {
  const { controller } = await openController(onVerify, answerWith(after));
  await controller.verify(claim);
  expect(controller.getState()).toMatchObject({ ...texts, busy: '', status: { identityStatus: after.identityStatus } });
});

test('nothing is sent again before it is known what became of a verification', async () => {
  let isBack = false;
  const { controller, calls } = await openController(lost, () => (isBack ? answerWith(rowOf('verified'))() : lost()));
  await controller.verify(claim);
  // The earlier status is dropped, as it may no longer hold after a verification with an unknown
  // end.
  expect(controller.getState()).toMatchObject({ status: undefined, error: '核验后的状态尚未确认。请重新读取；确认前不要再次提交。' });
  await controller.verify(claim);
  // The second call sent nothing. Verifying stays closed until a reading succeeds.
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1);

  isBack = true;
  await controller.read();
  expect(controller.getState()).toMatchObject({ error: '', status: { verified: true } });
});

test('what was typed may be erased as soon as it was handed over; what cannot be right is not sent', async () => {
  const { controller, calls } = await openController(answerWith(rowOf('verified')), answerWith(rowOf('verified')));
  // The last character is 0 where X belongs, so the claim stops before any request.
  await controller.verify({ ...claim, idCard: '110105194912310020' });
  expect(controller.getState().error).toBe('请核对姓名与身份证号格式。');

  const typed = { ...claim };
  const verification = controller.verify(typed);
  // Runs before the promise is awaited, so verify must have taken its own copy by the time it
  // returns. IdentityForm erases its claim in the same way.
  typed.realName = typed.idCard = '';
  await verification;
  const bodies = calls.filter(({ method }) => method === 'POST').map(({ body }) => JSON.parse(body));
  // One request for two calls, with the blanks trimmed from the name and the x made a capital.
  expect(bodies).toEqual([{ realName: '林沐', idCard: '11010519491231002X' }]);
});

test('another account neither sees the outcome nor is asked for it', async () => {
  const { controller, calls } = await openController(
    () => {
      // The account changes while the request is under way, before its answer arrives.
      saveSignInSession({ accessToken: 'b', refreshToken: 's', userId: '8' });
      return answerWith(rowOf('verified'))();
    },
    answerWith(rowOf('verified')),
  );
  await controller.verify(claim);
  expect(controller.getState()).toMatchObject({ notice: '', status: { verified: false } });
  // No second GET: reading back now would ask for the status of user 8.
  expect(calls.map(({ method }) => method)).toEqual(['GET', 'POST']);
});
