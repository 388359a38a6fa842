import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useFocusOnceShown } from '#web/shared/ui/useFocusOnceShown.ts';
import type { DataExport } from './accountRightsApi.ts';
import { saveExport } from './dataExports.ts';
import './ExportResult.css';

const headings = new Map([
  ['account', '账号信息'],
  ['profile', '个人资料'],
  ['identityAgeVerification', '实名与年龄核验状态'],
  ['friendRelationships', '好友关系'],
  ['conversationMemberships', '会话成员身份'],
  ['authoredMessageEvents', '我发出的消息事件'],
  ['callParticipations', '通话参与记录'],
  ['privacySettings', '隐私设置'],
  ['pushPreferences', '推送偏好'],
  ['conversationPreferences', '会话偏好与草稿'],
  ['savedMessages', '收藏的消息'],
  ['hiddenMessages', '隐藏的消息'],
  ['aiPurposeConsentEvents', 'AI 用途授权记录'],
  ['dataRightsRequests', '数据权利申请记录'],
  ['agreementReceipts', '协议签署回执'],
]);

interface ExportResultProps {
  readonly isCopy: boolean;
  readonly result: DataExport;
  readonly onClose: () => void;
}

/** What the platform holds about the user, kind by kind. */
export function ExportResult({ isCopy, result, onClose }: ExportResultProps) {
  const translate = useTranslate();
  const { requestId, receiptHash, payload } = result;
  const kinds = Object.entries(recordOrEmpty(payload.data));
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h2 ref={useFocusOnceShown<HTMLHeadingElement>()} tabIndex={-1}>
          {`${translate(isCopy ? '数据副本' : '数据查阅')} · ${translate('申请号')} ${requestId}`}
        </h2>
        <p>{`${translate('交付回执')} ${receiptHash.slice(0, 16)}…`}</p>
      </header>
      {kinds.length === 0 && <p className="tv-muted">{translate('所选范围内暂无数据。')}</p>}
      {kinds.map(([kind, content]) => (
        <ExportedKind key={kind} heading={headings.get(kind) ?? kind} content={content} />
      ))}
      <div className="tv-buttons is-end">
        <button className="tv-button" type="button" data-track="pages/DataRightsPage.setView" onClick={onClose}>
          {translate('收起')}
        </button>
        <button className="tv-button" type="button" data-track="pages/DataRightsPage.saveJson" onClick={() => saveExport(result)}>
          {translate('下载 JSON')}
        </button>
      </div>
    </section>
  );
}

/** Written out only when it is opened: years of messages make a long text. */
function ExportedKind({ heading, content }: { readonly heading: string; readonly content: unknown }) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  const count = Array.isArray(content) ? content.length : Number(Boolean(content));
  return (
    <details className="tv-more" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>
        <strong>{translate(heading)}</strong>
        <small>{`${count} ${translate('条')}`}</small>
        <ChevronDown className="tv-icon is-small" aria-hidden />
      </summary>
      {isOpen && (
        <div className="tv-prose data-export">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
          <pre tabIndex={0}>
            <code>{JSON.stringify(content, null, 2)}</code>
          </pre>
        </div>
      )}
    </details>
  );
}
