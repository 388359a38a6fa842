import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { asRecord, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { useFocusOnceShown } from '#web/shared/ui/useFocusOnceShown.ts';
import type { DataExport } from './accountRightsApi.ts';
import { saveExport } from './dataExports.ts';
import { fieldName, fieldText } from './exportedFacts.ts';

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
          {translate(isCopy ? '数据副本' : '数据查阅')}
        </h2>
      </header>
      {kinds.length === 0 && <p className="tv-muted">{translate('所选范围内暂无数据。')}</p>}
      {kinds.map(([kind, content]) => (
        <ExportedKind key={kind} heading={headings.get(kind) ?? kind} content={content} />
      ))}
      <ProofDetails
        items={[
          { label: '申请号', value: requestId },
          { label: '交付回执', value: receiptHash },
        ]}
        track="pages/DataRightsPage.proof"
      />
      <div className="tv-buttons is-end">
        <CommandButton text="收起" track="pages/DataRightsPage.setView" onPress={onClose} />
        <CommandButton text="下载 JSON" track="pages/DataRightsPage.saveJson" onPress={() => saveExport(result)} />
      </div>
    </section>
  );
}

/** Written out only when it is opened: years of messages make a long table. */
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
      {isOpen && count > 0 && <ExportedRecords heading={heading} records={[content].flat()} />}
    </details>
  );
}

const mostShown = 200;

function ExportedRecords({ heading, records }: { readonly heading: string; readonly records: readonly unknown[] }) {
  const translate = useTranslate();
  const rows = records.slice(0, mostShown).map((record, at) => ({ key: String(at), fields: asRecord(record) ?? { value: record } }));
  const fields = [...new Set(rows.flatMap((row) => Object.keys(row.fields)))];
  const [first] = rows;
  if (first && rows.length === 1) {
    return <Facts items={fields.map((field) => ({ label: fieldName(field), value: fieldText(field, first.fields[field]) }))} />;
  }
  return (
    <>
      <DataTable
        isDense
        label={translate(heading)}
        columns={fields.map((field) => ({
          name: fieldName(field),
          cell: ({ fields }: { readonly fields: Row }) => fieldText(field, fields[field]),
        }))}
        rows={rows}
        keyOf={({ key }) => key}
        empty=""
      />
      {records.length > mostShown && <p className="tv-hint">{`这里显示前 ${mostShown} 条，全部内容在下载的 JSON 文件里。`}</p>}
    </>
  );
}
