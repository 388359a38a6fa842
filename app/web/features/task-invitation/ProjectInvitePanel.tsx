import { useEffect, useState } from 'react';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import { invitableFriends, type ProjectPeople, projectInviteStatusLabel } from './projectInvite.ts';
import { createProjectInviteController } from './projectInviteController.ts';

interface ProjectInvitePanelProps {
  readonly taskId: BusinessId;
}

const track = 'features/task-invitation/ProjectInvitePanel';

/** Lets the publisher of a private project invite friends into it. */
export const ProjectInvitePanel = (props: ProjectInvitePanelProps) => <Panel key={`${useCurrentUserId()}:${props.taskId}`} {...props} />;

function Panel({ taskId }: ProjectInvitePanelProps) {
  const translate = useTranslate();
  const [controller] = useState(() => createProjectInviteController(taskId));
  const { data, held, busy, isReading, error, readError, notice } = useController(controller);
  const [chosen, choose] = useState<readonly BusinessId[]>([]);
  useEffect(() => void controller.refresh(), [controller]);
  useOnceOnline(readError !== '', () => void controller.refresh());

  const friends = data ? invitableFriends(data) : [];
  // Whoever is no friend any more, or was invited meanwhile, cannot be chosen either.
  const selected = chosen.filter((id) => friends.some(({ key }) => key === id));
  const isLocked = busy || held !== undefined || readError !== '';
  const toggle = (id: BusinessId) => choose(selected.includes(id) ? selected.filter((one) => one !== id) : [...selected, id]);
  const inviteText = selected.length > 0 ? `邀请 ${selected.length} 位好友` : '邀请好友参与';
  const invite = async () => (await controller.invite(selected)) && choose([]);
  return (
    <section className="tv-panel" aria-label={translate('项目成员邀请')}>
      <TaskClosureHeading eyebrow="内部项目成员" title="项目成员邀请" aside="接受后才进名单" />
      <p className="tv-hint">{translate('从好友中选择参与者。对方在消息「联系人 → 项目邀请」接受后，才加入项目并获得成员权限。')}</p>
      <Notice tone="error" text={translate(error || readError)}>
        {held && (
          <CommandButton
            look="is-small"
            text="已核对，放弃本次请求"
            disabled={busy}
            track={`${track}.discard`}
            onPress={() => controller.discard(held)}
          />
        )}
      </Notice>
      <Notice tone="success" text={translate(notice)} />
      {!data && !readError && <LoadingSkeleton variant="rows" count={2} text="正在核对好友与邀请进展…" />}
      {friends.length > 0 && (
        <fieldset className="tv-rows tv-checks" aria-label={translate('可邀请的好友')} disabled={isLocked}>
          {friends.map(({ key, name, avatar }) => (
            <label key={key} className="tv-check">
              <input type="checkbox" checked={selected.includes(key)} data-track={`${track}.setSelection`} onChange={() => toggle(key)} />
              <UserAvatar src={avatar} name={name} className="is-small" />
              <span className="tv-cut">{name}</span>
            </label>
          ))}
        </fieldset>
      )}
      {data && friends.length === 0 && (
        <p className="tv-hint">
          {translate(data.friends.length > 0 ? '好友都已加入或收到邀请。' : '还没有可邀请的好友，请先在消息「联系人」中添加好友。')}
        </p>
      )}
      <div className="tv-buttons">
        <CommandButton
          look="is-primary"
          text={inviteText}
          busyText={inviteText}
          isBusy={busy}
          disabled={isLocked || selected.length === 0}
          track={`${track}.invite`}
          onPress={invite}
        />
        <RefreshButton label="刷新好友与邀请进展" look="" isReading={isReading} track={`${track}.button`} onPress={controller.refresh} />
      </div>
      {data && <Progress people={data} />}
    </section>
  );
}

function Progress({ people: { friends, invitations } }: { readonly people: ProjectPeople }) {
  const translate = useTranslate();
  const nameOf = (id: BusinessId) => friends.find(({ key }) => key === id)?.name ?? `用户 ${id}`;
  return (
    <>
      <TaskClosureHeading title="本项目的邀请进展" aside={`共 ${invitations.length} 条`} />
      {invitations.length === 0 && <p className="tv-hint">{translate('尚未发出邀请。接受后的成员才会出现在项目名单中。')}</p>}
      {invitations.length > 0 && (
        <ul className="tv-rows">
          {invitations.map(({ id, inviteeUserId, inviteeName, inviteRound, inviteStatus, createTime, respondedAt }) => (
            <li key={id} className="tv-row">
              <div className="tv-row-main">
                <strong>{inviteeName || nameOf(inviteeUserId)}</strong>
                <small>
                  {`第 ${inviteRound} 轮 · 邀请于 ${createTime ? timeText(createTime) : translate('时间待确认')}`}
                  {respondedAt && <WholeDates text={` · 应答于 ${timeText(respondedAt)}`} />}
                </small>
              </div>
              <span className={`tv-tag ${tones.get(inviteStatus) ?? ''}`} data-status={inviteStatus}>
                {translate(projectInviteStatusLabel(inviteStatus))}
              </span>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

const tones = new Map([
  ['pending', 'is-info'],
  ['accepted', 'is-success'],
]);
