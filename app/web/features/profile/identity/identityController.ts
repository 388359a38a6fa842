import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { type IdentityClaim, identityApi } from './identityApi.ts';
import { idCardValid, isValidRealName } from './identityNumber.ts';
import { canStartIdentityVerify, type IdentityStatus, identityErrorText } from './identityStatus.ts';

export interface IdentityControllerState {
  /** Absent until it has been read, and again while nobody knows what became of a verification. */
  readonly status?: IdentityStatus | undefined;
  readonly busy: 'read' | 'verify' | '';
  readonly error: string;
  readonly notice: string;
}

const passedText = '认证已通过，最新状态读取已确认。';

/** Verifies who the user is. Only a status that was read afterwards says whether that went well. */
export function createIdentityController() {
  const { getState, subscribe, set, run, stop } = createControllerFrame<IdentityControllerState>({
    initial: { busy: '', error: '', notice: '' },
  });
  let hasJustVerified = false;

  /** `perform` gives what is known afterwards. */
  const operate = (
    busy: 'read' | 'verify',
    perform: (signal: AbortSignal, alive: () => boolean) => Promise<Partial<IdentityControllerState>>,
  ) =>
    run(async (signal, alive) => {
      if (!alive()) return;
      set({ busy, error: '', notice: '' });
      const outcome = await perform(signal, alive);
      if (alive()) set({ ...outcome, busy: '' });
    });

  return {
    getState,
    subscribe,
    stop,

    read: () =>
      operate('read', async (signal) => {
        set({ status: undefined });
        try {
          const status = await identityApi.getStatus(signal);
          return { status, notice: status.verified && hasJustVerified ? passedText : '' };
        } catch (failure) {
          return { error: identityErrorText(failure, 'read') };
        }
      }),

    /** Copies what was typed at once: the caller erases it right after the call. */
    async verify({ realName, idCard }: IdentityClaim) {
      const { status: known, busy } = getState();
      if (busy || !canStartIdentityVerify(known)) return;
      const claim = { realName: realName.trim(), idCard: idCard.trim().toUpperCase() };
      if (!isValidRealName(claim.realName) || !idCardValid(claim.idCard)) return set({ error: '请核对姓名与身份证号格式。' });

      await operate('verify', async (signal, alive) => {
        // It is carried out though the page is left.
        const answer = await identityApi.verify(claim).catch((failure: unknown) => ({ failure }));
        claim.realName = claim.idCard = '';
        if (!alive()) return {};
        try {
          const status = await identityApi.getStatus(signal);
          hasJustVerified = status.verified;
          return { status, ...verdictOn(status, answer) };
        } catch {
          return { status: undefined, error: '核验后的状态尚未确认。请重新读取；确认前不要再次提交。' };
        }
      });
    },
  };
}

function verdictOn(status: IdentityStatus, answer: IdentityStatus | { readonly failure: unknown }): Partial<IdentityControllerState> {
  if (status.verified) return { notice: passedText };
  if ('failure' in answer) return { error: identityErrorText(answer.failure, 'verify') };
  if (answer.verified) return { error: '提交结果与最新状态不一致，请重新读取后确认。' };
  return { notice: '核验尚未通过，请以当前实名状态为准。' };
}
