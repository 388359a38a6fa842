import { useRef, useState } from 'react';
import { HealthHeading } from '#web/features/health/HealthUi.tsx';
import { OpenWriteNotice } from '#web/features/health/OpenWriteNotice.tsx';
import { ReadFailure } from '#web/features/health/ReadFailure.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { enabledContacts } from './alertRules.ts';
import { ContactEditor } from './ContactEditor.tsx';
import { ContactRow } from './ContactRow.tsx';
import { type ContactForm, formOf, newContact } from './contactForm.ts';
import { allSwitchedOff, NoContacts } from './NoContacts.tsx';
import { ReachLogs } from './ReachLogs.tsx';
import { useContactList } from './useContactList.ts';

const track = 'pages/HealthEmergencyContactsPage';

/** The people who are told when the user's watch calls for help. */
export default function HealthEmergencyContactsPage() {
  const translate = useTranslate();
  const list = useContactList();
  const { isBusy, isSave, isOpen, error, notice } = list;
  const { data: contacts, isReading, isOutdated } = list.reading;
  const [form, setForm] = useState<ContactForm>();
  const opener = useRef<HTMLElement>(null);
  const isLocked = list.isLocked || isReading;
  const isOfForm = form !== undefined && isSave;
  const isNobodyTold = contacts !== undefined && contacts.length > 0 && enabledContacts(contacts).length === 0;

  const openForm = (next: ContactForm) => {
    opener.current = document.activeElement as HTMLElement | null;
    list.clearMessages();
    setForm(next);
  };
  const closeFormAfter = async (act: Promise<boolean>) => {
    const isDone = await act;
    if (isDone) setForm(undefined);
    return isDone;
  };
  return (
    <div className="tv-stack">
      <HealthHeading
        eyebrow="身心健康 · 紧急处置"
        description="手环触发心跳暂停或 SOS 时，平台按优先级给启用中的联系人发短信；联系人也是平台用户的，同时收到站内通知。名单只保存在你的账号下。"
      >
        <RefreshButton isReading={isReading || isBusy} track={`${track}.load`} onPress={list.refresh} />
      </HealthHeading>
      {!error && <ReadFailure read={list.reading} track={`${track}.load.2`} />}
      <div className="tv-panels">
        <Panel
          title="联系人名单"
          text="优先级数字越小越先收到短信；停用的联系人不会收到提醒。平台不会代拨电话。"
          aside={
            <CommandButton
              look={contacts?.length === 0 ? 'is-primary' : ''}
              text="添加联系人"
              disabled={isLocked || !contacts || form !== undefined}
              track={`${track}.setError`}
              onPress={() => contacts && openForm(newContact(contacts))}
            />
          }
        >
          {isOpen ? (
            <OpenWriteNotice reason={error} isBusy={isBusy || isReading} track={track} onCheck={() => closeFormAfter(list.startAnew())} />
          ) : (
            <FocusedNotice tone="error" text={translate(isOfForm ? '' : error)} />
          )}
          <FocusedNotice tone="success" text={translate(notice)} />
          {form && contacts && (
            <ContactEditor
              key={form.id}
              start={form}
              contacts={contacts}
              isSaving={isBusy && isOfForm}
              isBusy={isBusy}
              isLocked={isLocked}
              refusal={isOfForm && !isOpen ? error : ''}
              onSave={(edits) => closeFormAfter(list.save(edits))}
              onClose={() => {
                setForm(undefined);
                focusWhenIdle(opener.current);
              }}
            />
          )}
          {!contacts && <p className="tv-hint">{translate(isReading ? '正在读取联系人' : '名单读取成功后才能添加或修改联系人。')}</p>}
          {contacts?.length === 0 && !isOutdated && !isOpen && !form && <NoContacts />}
          <Notice
            tone="warning"
            title={translate(allSwitchedOff.title)}
            text={isNobodyTold && !isOutdated && !isOpen ? translate(allSwitchedOff.text) : ''}
          />
          <ul className="tv-rows">
            {contacts?.map((contact) => (
              <ContactRow
                key={contact.id}
                contact={contact}
                isLocked={isLocked}
                onEdit={() => openForm(formOf(contact))}
                onRemove={async () => {
                  const isRemoved = await list.remove(contact);
                  if (isRemoved) setForm((open) => (open?.id === contact.id ? undefined : open));
                }}
              />
            ))}
          </ul>
        </Panel>
        <ReachLogs {...list.logs} />
      </div>
      <p className="tv-hint">{translate('请保持联系人电话准确，并在信息变更后及时更新。')}</p>
    </div>
  );
}
