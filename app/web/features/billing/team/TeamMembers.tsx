import { blankMember, isMember } from '#web/features/billing/billingForms.ts';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, CommandResult, code, isLocked } from '#web/features/billing/billingParts.tsx';
import type { BillingHome } from '#web/features/billing/billingRecords.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';

type Team = NonNullable<BillingHome['team']>;
type Member = Team['members'][number];
interface TeamMembersProps extends BillingViewProps {
  readonly team: Team;
}

export function TeamMembers({ team, ...props }: TeamMembersProps) {
  const { controller, state, data } = props;
  const { canManage } = data.home;

  async function remove({ userId, nickname }: Member) {
    const isMeant = await businessDialog.confirm(`移除 ${nickname || userId} 的团队使用权？共享资金与历史消费记录会保留。`);
    if (isMeant) await controller.perform({ name: 'removeMember', of: [team.id, userId] });
  }

  const columns = [
    {
      name: '成员',
      cell: ({ userId, nickname }: Member) => nickname || `用户 #${userId}`,
    },
    { name: '角色', cell: ({ role }: Member) => billingLabel(role) },
    { name: '每日消费上限（UTC日）', isNumber: true, cell: ({ dailyLimit }: Member) => `${pointsText(dailyLimit)} 点` },
    {
      name: '操作',
      cell: (member: Member) =>
        canManage && member.userId !== team.ownerUserId ? (
          <CommandButton
            look="is-small is-danger"
            text="移除成员"
            subject={member.nickname || member.userId}
            disabled={isLocked(state)}
            track={`${code}.readUserId.3`}
            onPress={() => remove(member)}
          />
        ) : (
          '—'
        ),
    },
  ];
  return (
    <Panel title="团队成员">
      <DataTable label="团队成员" columns={columns} rows={team.members} keyOf={({ userId }) => userId} empty="暂无成员。" />
      {canManage && <MemberForm team={team} {...props} />}
    </Panel>
  );
}

function MemberForm({ team, controller, state }: TeamMembersProps) {
  const [typed, write, forget] = useKeptFields(`billing-member:${team.id}`, fieldsLike(blankMember));
  const member = { ...blankMember, ...typed };
  const { memberUserId, dailyLimit } = member;
  async function save() {
    const fields = { userId: memberUserId, dailyLimit: Number(dailyLimit) };
    if (await controller.perform({ name: 'setMember', of: [team.id], fields })) forget();
  }
  return (
    <>
      <div className="tv-pair">
        <TextField
          title="成员用户编号"
          inputMode="numeric"
          autoComplete="off"
          value={memberUserId}
          track={`${code}.input.7`}
          onChange={(typed) => write({ ...member, memberUserId: typed })}
        />
        <TextField
          title="成员每日积分上限（UTC日）"
          aria-label="成员每日积分上限"
          type="number"
          min={0}
          step={1}
          value={dailyLimit}
          track={`${code}.input.8`}
          onChange={(typed) => write({ ...member, dailyLimit: typed })}
        />
      </div>
      <div className="tv-formfoot">
        <p className="tv-hint">用户编号只含数字</p>
        <CommandResult state={state} name="setMember" />
        <CommandButton text="添加或更新成员" disabled={isLocked(state) || !isMember(member)} track={`${code}.command.3`} onPress={save} />
      </div>
    </>
  );
}
