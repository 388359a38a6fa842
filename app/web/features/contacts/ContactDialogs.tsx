import { type FormEvent, type ReactNode, type RefObject, useRef } from 'react';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { ContactButton, ContactList, ContactProblem, trackOf } from './contactParts.tsx';
import type { ContactsController } from './contactsController.ts';
import type { FriendOverview } from './friendOverview.ts';

interface ContactDialogsProps {
  readonly controller: ContactsController;
  readonly friends: LatestRead<FriendOverview>;
}

/** The dialog that is open. */
export function ContactDialogs({ controller, friends }: ContactDialogsProps) {
  const translate = useTranslate();
  const { dialog } = useController(controller);
  switch (dialog?.kind) {
    case 'friend':
      return (
        <TextDialog
          controller={controller}
          title={`${translate('添加')} ${dialog.person.name}`}
          label="验证消息"
          placeholder="介绍一下你自己（选填）"
          longest={200}
          optional
          keptAs={`friend-request:${dialog.person.key}`}
          track="textarea"
          submitText="发送申请"
          onSubmit={(message) => controller.requestFriend(dialog.person, message)}
        />
      );
    case 'create':
      return <CreateGroupDialog controller={controller} friends={friends} unconfirmed={dialog.unconfirmed ?? false} />;
    case 'join':
      return (
        <TextDialog
          controller={controller}
          title={translate('加入群聊')}
          label="群邀请码或邀请链接"
          placeholder="粘贴群邀请码或邀请链接"
          longest={2048}
          keptAs="group-invite"
          track="textarea.2"
          submitText="加入"
          onSubmit={controller.joinGroup}
        />
      );
    case 'rejectAll':
      return (
        <ConfirmDialog
          controller={controller}
          title="拒绝全部消息申请"
          text="确认拒绝全部待处理的陌生人消息申请？"
          onConfirm={controller.rejectAllRequests}
        />
      );
    case 'leave':
      return (
        <ConfirmDialog
          controller={controller}
          {...leaving[dialog.invitation.kind]}
          onConfirm={() => controller.processInvitation(dialog.invitation, 'leave')}
        />
      );
    default:
      return null;
  }
}

const leaving = {
  projects: {
    title: '退出项目',
    text: '退出后将失去项目及群聊访问权限，无法继续认领项目节点。邀请人可以再次邀请你加入。',
  },
  appointments: {
    title: '退出预约协作',
    text: '退出后将失去预约群聊及消息访问权限，邀请人可以再次邀请你加入。',
  },
};

interface TextDialogProps {
  readonly controller: ContactsController;
  readonly title: string;
  readonly label: string;
  readonly placeholder: string;
  readonly longest: number;
  readonly optional?: boolean;
  /** Under which name the text waits for its writer until it has been sent. */
  readonly keptAs: string;
  readonly track: string;
  readonly submitText: string;
  readonly onSubmit: (text: string) => Promise<unknown>;
}

function TextDialog({
  controller,
  title,
  label,
  placeholder,
  longest,
  optional = false,
  keptAs,
  track,
  submitText,
  onSubmit,
}: TextDialogProps) {
  const translate = useTranslate();
  const [text = '', setText, forget] = useKeptText(keptAs);
  const field = useRef<HTMLTextAreaElement>(null);
  return (
    <DialogForm
      controller={controller}
      title={title}
      first={field}
      submitText={submitText}
      disabled={!optional && !text.trim()}
      onSubmit={() => onSubmit(text).then(() => isSent(controller) && forget())}
    >
      <label className="tv-field">
        <span className="tv-label">{translate(label)}</span>
        <textarea
          ref={field}
          className="tv-input"
          maxLength={longest}
          placeholder={translate(placeholder)}
          value={text}
          data-track={trackOf(track)}
          onChange={({ target }) => setText(target.value)}
        />
      </label>
    </DialogForm>
  );
}

/** A dialog closes by itself once what was typed there has been taken. */
const isSent = (controller: ContactsController) => controller.getState().dialog === undefined;

const blankGroup: { readonly title: string; readonly chosen: readonly string[] } = { title: '', chosen: [] };

interface CreateGroupDialogProps extends ContactDialogsProps {
  readonly unconfirmed: boolean;
}

function CreateGroupDialog({ controller, friends: { data, isReading, error, refresh }, unconfirmed }: CreateGroupDialogProps) {
  const translate = useTranslate();
  const [{ title = '', chosen = [] } = {}, write, forget] = useKeptFields('new-group', fieldsLike(blankGroup));
  const field = useRef<HTMLInputElement>(null);
  const candidates = data?.friends.filter(({ accountClosed }) => !accountClosed);
  // Nobody could untick whoever is no friend any more.
  const members = chosen.filter((key) => candidates?.some((friend) => friend.key === key));
  const choose = (keys: readonly string[]) => write({ title, chosen: keys });
  const create = () => controller.createGroup(title, members).then(() => isSent(controller) && forget());
  const isComplete = title.trim() !== '' && members.length > 0 && !isReading && !error;

  return (
    <DialogForm
      controller={controller}
      title={translate('创建群聊')}
      first={field}
      submitText={unconfirmed ? '确认创建结果' : '创建并进入'}
      disabled={!unconfirmed && !isComplete}
      onSubmit={() => (unconfirmed ? controller.checkGroups() : create())}
    >
      <label className="tv-field">
        <span className="tv-label">{translate('群名称')}</span>
        <input
          ref={field}
          className="tv-input"
          maxLength={50}
          value={title}
          data-track={trackOf('input.3')}
          onChange={({ target }) => write({ title: target.value, chosen })}
        />
      </label>
      <fieldset className="tv-field">
        <legend className="tv-label">{`${translate('选择好友')}（已选 ${members.length} 人）`}</legend>
        <ContactList
          items={candidates}
          isReading={isReading}
          error={error}
          onRetry={refresh}
          retryTrack="reloadOverview.2"
          reading="正在读取好友…"
          empty="暂无可邀请的好友，请先添加好友"
        >
          {({ key, name, avatar }) => (
            <li key={key}>
              <label className="tv-check">
                <input
                  type="checkbox"
                  checked={members.includes(key)}
                  data-track={trackOf('input.4')}
                  onChange={({ target }) => choose(target.checked ? [...members, key] : members.filter((other) => other !== key))}
                />
                <UserAvatar src={avatar} name={name} className="is-small" />
                <span className="tv-cut">{name}</span>
              </label>
            </li>
          )}
        </ContactList>
      </fieldset>
    </DialogForm>
  );
}

interface ConfirmDialogProps {
  readonly controller: ContactsController;
  readonly title: string;
  readonly text: string;
  readonly onConfirm: () => void;
}

function ConfirmDialog({ controller, title, text, onConfirm }: ConfirmDialogProps) {
  const translate = useTranslate();
  return (
    <DialogForm controller={controller} title={translate(title)} submitText="确认" look="is-danger" onSubmit={onConfirm}>
      <p>{translate(text)}</p>
    </DialogForm>
  );
}

interface DialogFormProps {
  readonly controller: ContactsController;
  readonly title: string;
  /** Gets the focus. */
  readonly first?: RefObject<HTMLElement | null>;
  readonly submitText: string;
  readonly look?: string;
  readonly disabled?: boolean;
  readonly onSubmit: () => void;
  readonly children: ReactNode;
}

function DialogForm({ controller, title, first, submitText, look = '', disabled = false, onSubmit, children }: DialogFormProps) {
  const translate = useTranslate();
  const { busy, dialogError } = useController(controller);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit();
  };
  return (
    <ModalDialog
      open
      label={title}
      initialFocus={first}
      busy={busy}
      onCancel={controller.closeDialog}
      className={`tv-contact-modal ${look}`}
    >
      <form onSubmit={submit}>
        <DialogHead
          title={title}
          closeLabel={translate('关闭联系人对话框')}
          track={trackOf('setModal.2')}
          disabled={busy}
          onClose={controller.closeDialog}
        />
        <fieldset className="tv-dialog-body" disabled={busy}>
          {children}
          {dialogError && <ContactProblem text={dialogError} />}
        </fieldset>
        <footer className="tv-dialog-foot">
          <ContactButton text="取消" track="setModal.3" disabled={busy} onClick={controller.closeDialog} />
          <ContactButton
            text={busy ? '处理中…' : submitText}
            track="button.2"
            look={`is-primary ${look}`}
            type="submit"
            disabled={busy || disabled}
          />
        </footer>
      </form>
    </ModalDialog>
  );
}
