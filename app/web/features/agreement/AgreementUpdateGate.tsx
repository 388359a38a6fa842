import { type ComponentProps, useId, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import type { AgreementGate, AgreementGateState } from './agreementGate.ts';
import { agreementTextToPlain } from './agreementText.ts';
import { type AgreementPolicy, agreementGateTitle } from './pendingAgreements.ts';
import './agreements.css';

interface AgreementUpdateGateProps {
  readonly gate: AgreementGate;
  readonly state: AgreementGateState;
}

const agreementGateMessages = {
  changes: '本次变更',
  retry: '重新读取状态',
  refreshed: '协议内容已有更新，请阅读后重新确认。',
  acceptFailed: '同意未能提交，请稍后重试。',
  unconfirmed: '同意结果尚未确认，请重新读取协议状态后继续。',
  statusFailed: '无法读取最新协议状态，本次未提交同意，请重新读取后重试。',
  versionMismatch: '协议全文版本已变化，请重新读取并阅读当前版本。',
  identityUnknown: '无法确认当前账号，请重新登录后再同意。',
};

export default function AgreementUpdateGate({ gate, state }: AgreementUpdateGateProps) {
  const translate = useTranslate();
  const heading = useRef<HTMLHeadingElement>(null);
  const introId = useId();
  const { pending, busy, reading, error, versionBlocked } = state;
  const waiting = Boolean(busy) || reading;
  const title = translate(agreementGateTitle(pending));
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
        <p id={introId}>{translate('为继续为你提供服务，请阅读以下变更并同意新版本。不同意将退出登录。')}</p>
      </header>
      <div className="tv-dialog-body">
        {pending.map((policy) => (
          <PendingAgreement key={policy.type} policy={policy} gate={gate} state={state} />
        ))}
        <p className="tv-hint">
          {translate('是否向区域代理商共享你的信息，会另行单独征求你的同意；同意本次更新不代表同意共享，不同意共享也不影响使用。')}
        </p>
      </div>
      <footer className="tv-dialog-foot tv-unasked">
        {error && (
          <>
            <p className="tv-error" role="alert">
              {translate(agreementGateMessages[error])}
            </p>
            <Action name="onRefresh" className="tv-button is-quiet" disabled={waiting} onClick={gate.refresh}>
              {translate(agreementGateMessages.retry)}
            </Action>
            <Action name="onDefer" className="tv-button is-quiet" disabled={waiting} onClick={gate.defer}>
              {translate('稍后再说')}
            </Action>
          </>
        )}
        <Action name="onDecline" className="tv-button" disabled={Boolean(busy)} onClick={gate.decline}>
          {translate('不同意并退出登录')}
        </Action>
        <Action name="onAccept" className="tv-button is-primary" disabled={waiting || versionBlocked} onClick={gate.accept}>
          {busy === 'accept' && <span className="tv-spinner" aria-hidden="true" />}
          {translate(busy === 'accept' ? '正在提交' : '同意并继续')}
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
  const { type, version, title, changeSummary } = policy;
  const isOpen = state.expanded[type] ?? false;
  return (
    <section className="agreement-policy">
      <header>
        <h3>{title || type}</h3>
        <small className="tv-muted">
          {translate('版本')} {version}
        </small>
      </header>
      <div>
        <strong className="tv-label">{translate(agreementGateMessages.changes)}</strong>
        <p>{changeSummary || translate('本次更新未附变更说明，请查看全文了解详情。')}</p>
      </div>
      <Action
        name="onFull"
        className="tv-button is-link"
        aria-expanded={isOpen}
        disabled={Boolean(state.busy)}
        onClick={() => gate.toggleFull(type)}
      >
        {translate(isOpen ? '收起全文' : '查看全文')}
      </Action>
      {isOpen && <FullText text={state.fullTexts[type]} />}
    </section>
  );
}

function FullText({ text: fullText }: { readonly text: AgreementGateState['fullTexts'][string] | undefined }) {
  const translate = useTranslate();
  if (fullText === 'loading') return <p role="status">{translate('正在加载全文')}</p>;
  if (!fullText || fullText === 'failed') return <p role="alert">{translate('全文读取失败，请稍后重试。')}</p>;
  return <p className="agreement-text">{agreementTextToPlain(fullText.content) || translate('暂无协议正文。')}</p>;
}
