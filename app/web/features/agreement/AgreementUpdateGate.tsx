import { type ComponentProps, useId, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useKeyedText } from '#web/shared/i18n/keyedText.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import type { AgreementGate, AgreementGateState } from './agreementGate.ts';
import { agreementTextToPlain } from './agreementText.ts';
import { type AgreementPolicy, agreementGateTitleKey } from './pendingAgreements.ts';
import './agreements.css';

interface AgreementUpdateGateProps {
  readonly gate: AgreementGate;
  readonly state: AgreementGateState;
}

const agreementGateMessages = {
  changes: '本次变更',
  retry: '重新读取状态',
  unconfirmed: '同意结果尚未确认，请重新读取协议状态后继续。',
  statusFailed: '无法读取最新协议状态，本次未提交同意，请重新读取后重试。',
  versionMismatch: '协议全文版本已变化，请重新读取并阅读当前版本。',
  identityUnknown: '无法确认当前账号，请重新登录后再同意。',
};

export default function AgreementUpdateGate({ gate, state }: AgreementUpdateGateProps) {
  const translate = useTranslate();
  const text = useKeyedText();
  const heading = useRef<HTMLHeadingElement>(null);
  const introId = useId();
  const { pending, busy, reading, error, versionBlocked } = state;
  const waiting = Boolean(busy) || reading;
  const title = text(agreementGateTitleKey(pending));
  return (
    <ModalDialog
      open
      role="alertdialog"
      className="is-wide agreement-gate"
      label={title}
      describedBy={introId}
      initialFocus={heading}
      busy={waiting}
      onCancel={stay}
    >
      <header className="tv-dialog-head">
        <h2 ref={heading} tabIndex={-1}>
          {title}
        </h2>
        <p id={introId}>{text('agreement.gate.intro')}</p>
      </header>
      <div className="tv-dialog-body">
        {pending.map((policy) => (
          <PendingAgreement key={policy.type} policy={policy} gate={gate} state={state} />
        ))}
        <p className="tv-hint">{text('agreement.gate.sharingNote')}</p>
      </div>
      <footer className="tv-dialog-foot">
        {error && (
          <>
            <p className="tv-error" role="alert">
              {error === 'refreshed' || error === 'acceptFailed'
                ? text(`agreement.gate.${error}`)
                : translate(agreementGateMessages[error])}
            </p>
            <Action name="onRefresh" className="tv-button is-quiet" disabled={waiting} onClick={gate.refresh}>
              {translate(agreementGateMessages.retry)}
            </Action>
            <Action name="onDefer" className="tv-button is-quiet" disabled={waiting} onClick={gate.defer}>
              {text('agreement.gate.later')}
            </Action>
          </>
        )}
        <Action name="onDecline" className="tv-button" disabled={Boolean(busy)} onClick={gate.decline}>
          {text(busy === 'decline' ? 'agreement.gate.declining' : 'agreement.gate.decline')}
        </Action>
        <Action name="onAccept" className="tv-button is-primary" disabled={waiting || versionBlocked} onClick={gate.accept}>
          {busy === 'accept' && <span className="tv-spinner" aria-hidden="true" />}
          {text(busy === 'accept' ? 'agreement.gate.accepting' : 'agreement.gate.accept')}
        </Action>
      </footer>
    </ModalDialog>
  );
}

const Action = ({ name, ...button }: ComponentProps<'button'>) => (
  <button type="button" data-track={`features/agreement/AgreementUpdateGate.${name}`} {...button} />
);

/** Only an answer leads out of this dialog. */
const stay = () => undefined;

function PendingAgreement({ policy, gate, state }: AgreementUpdateGateProps & { readonly policy: AgreementPolicy }) {
  const translate = useTranslate();
  const text = useKeyedText();
  const { type, version, title, changeSummary } = policy;
  const isOpen = state.expanded[type] ?? false;
  return (
    <section className="agreement-policy">
      <header>
        <h3>{title || type}</h3>
        <small className="tv-muted">
          {text('agreement.gate.version')} {version}
        </small>
      </header>
      <div>
        <strong className="tv-label">{translate(agreementGateMessages.changes)}</strong>
        <p>{changeSummary || text('agreement.gate.changeFallback')}</p>
      </div>
      <Action
        name="onFull"
        className="tv-button is-link"
        aria-expanded={isOpen}
        disabled={Boolean(state.busy)}
        onClick={() => gate.toggleFull(type)}
      >
        {text(isOpen ? 'agreement.gate.hideFull' : 'agreement.gate.viewFull')}
      </Action>
      {isOpen && <FullText text={state.fullTexts[type]} />}
    </section>
  );
}

function FullText({ text: fullText }: { readonly text: AgreementGateState['fullTexts'][string] | undefined }) {
  const text = useKeyedText();
  if (fullText === 'loading') return <p role="status">{text('agreement.gate.loadingFull')}</p>;
  if (!fullText || fullText === 'failed') return <p role="alert">{text('agreement.gate.fullFailed')}</p>;
  return <p className="agreement-text">{agreementTextToPlain(fullText.content) || text('agreement.gate.fullEmpty')}</p>;
}
