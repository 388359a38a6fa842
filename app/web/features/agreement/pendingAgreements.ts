import { pickFlag, pickText, type Row, recordOrEmpty, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';

export type AgreementPolicy = ReturnType<typeof readPolicy>;

/** Those that everybody must have accepted. The others are agreed to where they matter. */
export const agreementTypes = ['user-service', 'privacy'];

/** What the user has yet to accept. Fails when the answer does not say so clearly. */
export function normalizeAgreementStatus(answer: unknown): AgreementPolicy[] {
  const { pendingTypes, policies } = recordOrEmpty(answer);
  if (!Array.isArray(pendingTypes) && !Array.isArray(policies)) throw new Error('Invalid agreement status');
  const pending = pendingAgreements(answer);
  if (pending.length < typesToAccept(answer).length) throw new Error('Pending agreement version missing');
  return pending;
}

/** The pending agreements of which a version is known. */
export function pendingAgreements(answer: unknown): AgreementPolicy[] {
  const policies = policiesOf(answer).map(readPolicy);
  return typesToAccept(answer).flatMap((type) => policies.find((policy) => policy.type === type && policy.version) ?? []);
}

/** Equal for the same agreements in the same versions, whatever their order. */
export const pendingAgreementSignature = (policies: readonly AgreementPolicy[]): string =>
  policies
    .map(({ type, version }) => `${type}@${version}`)
    .sort()
    .join('|');

/** The same for each attempt of one account, so that accepting twice counts once. */
export const reacceptRequestKey = (type: string, version: string, actor: string): string => `reaccept-${type}-${version}-${actor}`;

export function agreementGateTitle(pending: readonly AgreementPolicy[]): string {
  const [service, privacy] = agreementTypes.map((type) => pending.some((policy) => policy.type === type));
  if (service && privacy) return '用户服务协议与隐私政策已更新';
  return service ? '用户服务协议已更新' : '隐私政策已更新';
}

function typesToAccept(answer: unknown): string[] {
  const { pendingTypes } = recordOrEmpty(answer);
  const types = Array.isArray(pendingTypes)
    ? pendingTypes
    : policiesOf(answer)
        .filter((policy) => pickFlag(policy, 'needsAcceptance'))
        .map((policy) => policy.type);
  return [...new Set(types)].filter((type) => agreementTypes.includes(type));
}

const policiesOf = (answer: unknown) => rowsOf(recordOrEmpty(answer).policies);

const readPolicy = (row: Row) => ({
  ...textsOf(row, 'type', 'version', 'title'),
  changeSummary: pickText(row, 'changeSummary', 'summary'),
});
