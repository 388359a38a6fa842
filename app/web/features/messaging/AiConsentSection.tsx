/*
 * Lists the consents by which an AI may read the user's messages, and revokes one in two presses.
 * The component only draws; `useConsents` holds the list, the consent that waits for confirmation
 * and the write that runs. The first press sets `confirming`, the second calls `revoke`, which
 * sends the write, checks it against the list of the service and then has the shown list read
 * again. Both steps name a consent by `consentKey`, never by its purpose alone.
 */
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { useWrites } from '#web/shared/commands/runOperation.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import type { AiConsentPurpose } from './aiConsent.ts';
import { imApi } from './imApi.ts';

/** For which purposes the user lets an AI read messages. Each can be taken back. */
export function AiConsentSection() {
  const translate = useTranslate();
  const { purposes, isReading, error, notice, confirming, setConfirming, revoking, refresh, revoke } = useConsents();

  return (
    <Panel
      title="AI 用途授权"
      text="撤回后该用途立即停止；再次使用对应 AI 功能时会重新征求同意。"
      aside={<RefreshButton isReading={isReading} track="features/messaging/AiConsentSection.load" onPress={refresh} />}
    >
      <Notice tone="error" text={error} />
      <Notice tone="success" text={notice} />
      {!purposes && isReading && <LoadingSkeleton variant="rows" count={2} text="正在读取 AI 用途授权" />}
      {purposes?.length === 0 && (
        <p className="tv-muted">{translate('暂无已授权的 AI 用途；使用工作助手等 AI 功能前会逐项征求你的同意。')}</p>
      )}
      {purposes && purposes.length > 0 && (
        <ul className="tv-rows">
          {purposes.map((purpose) => (
            <li key={consentKey(purpose)} className="tv-row">
              <Sparkles className="tv-icon" aria-hidden />
              <div className="tv-row-main">
                <strong>{purpose.label}</strong>
                <small>{translate(purpose.stateLabel)}</small>
              </div>
              <div className="tv-row-end">
                {confirming === consentKey(purpose) ? (
                  <>
                    <button
                      className="tv-button is-quiet is-small"
                      type="button"
                      disabled={revoking !== ''}
                      data-track="features/messaging/AiConsentSection.setConfirming"
                      onClick={() => setConfirming('')}
                    >
                      {translate('暂不')}
                    </button>
                    <CommandButton
                      look="is-danger is-small"
                      text="确认撤回"
                      busyText="撤回中…"
                      subject={purpose.label}
                      isBusy={revoking === consentKey(purpose)}
                      disabled={revoking !== ''}
                      track="features/messaging/AiConsentSection.revoke"
                      onPress={() => revoke(purpose)}
                    />
                  </>
                ) : (
                  <CommandButton
                    look="is-small"
                    text="撤回授权"
                    subject={purpose.label}
                    disabled={revoking !== ''}
                    track="features/messaging/AiConsentSection.setConfirming.2"
                    onPress={() => setConfirming(consentKey(purpose))}
                  />
                )}
              </div>
            </li>
          ))}
        </ul>
      )}
    </Panel>
  );
}

/** The same purpose may be granted in several conversations. */
const consentKey = ({ purposeCode, conversationId }: AiConsentPurpose) => `${purposeCode}:${conversationId}`;

/**
 * Joins a read and a write into one state for the section. Each has an error of its own; that of
 * the write is shown first when both are set.
 */
function useConsents() {
  // With `keepOld` the former list stays while it is read again, so the skeleton shows only when
  // there is no list to draw.
  const {
    data,
    isReading,
    error,
    refresh: readAgain,
  } = useLatestRead(imApi.getAiConsent, [], { fallback: 'AI 用途授权读取失败', keepOld: true });
  /** The consent whose revocation waits for a second word, and the one that is being revoked. */
  const [confirming, setConfirming] = useState('');
  // It is not emptied after a write, because it counts only while `busy` holds: `revoking` is
  // derived from both and is empty otherwise.
  const [pressed, setPressed] = useState('');
  const { busy, error: failure, write, setError } = useWrites();
  const [notice, setNotice] = useState('');

  // A failure of the write is not part of the read, so it is cleared here. Left standing, it would
  // hide what the new read has to say.
  function refresh() {
    setError('');
    readAgain();
  }

  // Revokes one consent. `confirming` is given up only on success, so after a failure the
  // confirming button is still there for another try.
  async function revoke(purpose: AiConsentPurpose) {
    const { purposeCode, label, scopeType, conversationId } = purpose;
    // The success of an earlier revocation would otherwise stay on screen beside the outcome of
    // this one.
    setNotice('');
    // Tells which row is busy. All other rows are disabled meanwhile, since they look only at
    // whether `revoking` is empty.
    setPressed(consentKey(purpose));
    await write(async () => {
      // When the answer is lost, the list read back decides whether the write took effect. If this
      // throws, none of the lines that announce success run.
      await confirmWrite({
        send: () => imApi.revokeAiConsent(purposeCode, scopeType, conversationId),
        readBack: imApi.getAiConsent,
        // Only this very consent has to be gone: for `assistant:30` a list that still holds
        // `assistant:31` is a confirmation.
        confirms: (held) => !held.some((one) => consentKey(one) === consentKey(purpose)),
        mismatchText: '撤回失败',
      });
      const said = `已撤回「${label}」授权`;
      setNotice(said);
      setConfirming('');
      return said;
    }, '撤回失败');
    // The list that was read for the confirmation does not reach `data`, so the shown one has to
    // be read anew.
    readAgain();
  }

  // After a failed read there is no list, rather than an empty one: an empty list would tell the
  // user that nothing is granted.
  const purposes = error ? undefined : data;
  return {
    purposes,
    isReading,
    error: failure || error,
    notice,
    confirming,
    setConfirming,
    revoking: busy ? pressed : '',
    refresh,
    revoke,
  };
}
