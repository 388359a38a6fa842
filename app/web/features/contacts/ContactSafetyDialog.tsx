import { type FormEvent, useRef, useState } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import type { ContactPerson } from './contactRecords.ts';
import { blockedText, createContactSafety, reportedText } from './contactSafety.ts';
import { contactsApi } from './contactsApi.ts';

interface ContactSafetyDialogProps {
  readonly person: ContactPerson;
  readonly onClose: () => void;
  /** Takes what was done, in words. */
  readonly onChanged: (notice: string) => void;
}

const track = (point: string) => `features/contacts/ContactSafetyDialog.${point}`;

/** Blocks, unblocks and reports one person. */
export function ContactSafetyDialog({ person, onClose, onChanged }: ContactSafetyDialogProps) {
  const translate = useTranslate();
  const [safety] = useState(() => createContactSafety(person));
  const { blocked: changed, heldReport, busy, error } = useController(safety);
  const isShown = useIsMounted();
  const blocks = useLatestRead((signal) => contactsApi.blocks({ signal }), [], { fallback: '屏蔽状态读取失败，请关闭后重试' });
  const [confirming, setConfirming] = useState(false);
  const [description = '', setDescription, forget] = useKeptText(`report:${person.key}`);

  const known = changed ?? blocks.data?.some(({ key }) => key === person.key);
  const blocked = known ?? person.relation === 'blocked';
  const locked = busy || heldReport !== undefined;
  // Who leaves while a report has no answer finds its text here again, and files it under the same id.
  const mayLeave = !busy || heldReport !== undefined;

  // Whoever has closed the dialog was told already.
  const tell = (text: string) => onChanged(isShown.current ? text : '');
  const toggleBlocked = async () => {
    if (!(await safety.setBlocked(!blocked))) return;
    setConfirming(false);
    tell(blockedText(!blocked));
  };
  const report = async (event: FormEvent) => {
    event.preventDefault();
    if (!(await safety.report(description))) return;
    forget();
    tell(reportedText);
    if (isShown.current) onClose();
  };

  // The focus does not begin in the report: the way to block the person comes before it, once that is read.
  const closeButton = useRef<HTMLButtonElement>(null);
  const title = `${translate('管理')} ${person.name}`;
  return (
    <ModalDialog open label={title} busy={!mayLeave} initialFocus={closeButton} onCancel={onClose}>
      <form onSubmit={report}>
        <DialogHead
          closeButton={closeButton}
          title={title}
          closeLabel={translate('关闭好友管理')}
          track={track('onClose')}
          disabled={!mayLeave}
          onClose={onClose}
        >
          {blocked && translate('已屏蔽')}
        </DialogHead>
        <div className="tv-dialog-body">
          {blocks.isReading && <p role="status">{translate('正在读取屏蔽状态…')}</p>}
          {known !== undefined && (
            <div className="tv-buttons">
              <CommandButton
                text={blocked ? '解除屏蔽' : '加入黑名单'}
                disabled={locked}
                track={track('setConfirming')}
                onPress={() => setConfirming(true)}
              />
            </div>
          )}
          {confirming && (
            <div className="tv-well tv-stack">
              <p>{translate(blocked ? '解除后恢复接收对方消息。' : '屏蔽后不再收到对方消息，对方无感知。')}</p>
              <div className="tv-buttons is-end">
                <CommandButton
                  look="is-small"
                  text="暂不操作"
                  disabled={busy}
                  track={track('setConfirming.2')}
                  onPress={() => setConfirming(false)}
                />
                <CommandButton
                  look="is-small is-danger"
                  text={busy ? '处理中…' : blocked ? '确认解除屏蔽' : '确认屏蔽'}
                  disabled={locked}
                  track={track('block')}
                  onPress={toggleBlocked}
                />
              </div>
            </div>
          )}
          <label className="tv-field">
            <span className="tv-label">{translate('举报说明')}</span>
            <textarea
              className="tv-input"
              maxLength={2000}
              placeholder={translate('请说明具体情况（1至2000字）')}
              value={description}
              disabled={locked}
              data-track={track('textarea')}
              onChange={({ target }) => setDescription(target.value)}
            />
            <span className="tv-hint">{translate('请如实描述，提交后可在“举报记录”查看处理进展。')}</span>
          </label>
          <Notice tone="error" text={error || blocks.error} />
          <ProofDetails items={[{ label: '用户编号', value: person.key }]} track={track('proof')} />
        </div>
        <footer className="tv-dialog-foot">
          <CommandButton text="关闭" disabled={!mayLeave} track={track('onClose.2')} onPress={onClose} />
          <button
            className="tv-button is-danger is-primary"
            type="submit"
            disabled={busy || (!heldReport && !description.trim())}
            data-track={track('button')}
          >
            {translate(busy ? '处理中…' : heldReport ? '重试原举报' : '举报用户')}
          </button>
        </footer>
      </form>
    </ModalDialog>
  );
}
