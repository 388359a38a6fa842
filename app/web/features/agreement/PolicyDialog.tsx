import { useRef } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { agreementApi } from './agreementApi.ts';
import { agreementTextToPlain } from './agreementText.ts';
import './agreements.css';

/** The current terms of one type, to read before agreeing to them. */
export function PolicyDialog({ type, onClose }: { readonly type: string; readonly onClose: () => void }) {
  const translate = useTranslate();
  const close = useRef<HTMLButtonElement>(null);
  const { data, isReading, error } = useLatestRead((signal) => agreementApi.latest(type, { signal }), [type], { fallback: '请稍后重试。' });
  const title = translate(isReading ? '正在加载协议' : error ? '协议读取失败' : data?.title || '平台协议');
  const text = error ? '请稍后重试。' : agreementTextToPlain(data?.content ?? '') || '暂无协议内容，请稍后重试。';
  return (
    <ModalDialog open className="is-wide" label={title} initialFocus={close} onCancel={onClose}>
      <header className="tv-dialog-head">
        <h2>{title}</h2>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <section className="tv-dialog-body" aria-label={title} tabIndex={0}>
        {!isReading && <p className="agreement-text">{translate(text)}</p>}
      </section>
      <footer className="tv-dialog-foot">
        <CommandButton ref={close} look="is-primary" text="关闭" track="features/agreement/PolicyDialog.onClose" onPress={onClose} />
      </footer>
    </ModalDialog>
  );
}
