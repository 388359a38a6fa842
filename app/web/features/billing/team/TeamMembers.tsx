import { isMember } from '#web/features/billing/billingForms.ts';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { ActButton, BillingSection, type BillingViewProps, CommandResult, code, isLocked } from '#web/features/billing/billingParts.tsx';
import type { BillingHome } from '#web/features/billing/billingRecords.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { businessDialog } from '#web/shared/ui/dialogs/businessDialog.ts';

type Team = NonNullable<BillingHome['team']>;
type Member = Team['members'][number];
interface TeamMembersProps extends BillingViewProps {
  readonly team: Team;
}

export function TeamMembers({ team, ...props }: TeamMembersProps) {
  const { desk, state, data } = props;
  const { canManage } = data.home;

  async function remove({ userId, nickname }: Member) {
    const isMeant = await businessDialog.confirm(`移除 ${nickname || userId} 的团队使用权？共享资金与历史消费记录会保留。`);
    if (isMeant) await desk.perform({ name: 'removeMember', of: [team.id, userId] });
  }

  const columns = [
    {
      name: '成员',
      cell: ({ userId, nickname }: Member) => (
        <>
          {nickname || '成员'}
          <br />
          <small className="tv-muted">用户 #{userId}</small>
        </>
      ),
    },
    { name: '角色', cell: ({ role }: Member) => billingLabel(role) },
    { name: '每日消费上限（UTC日）', isNumber: true, cell: ({ dailyLimit }: Member) => `${pointsText(dailyLimit)} 点` },
    {
      name: '操作',
      cell: (member: Member) =>
        canManage && member.userId !== team.ownerUserId ? (
          <ActButton
            look="is-small is-danger"
            subject={member.nickname || member.userId}
            disabled={isLocked(state)}
            track="readUserId.3"
            act={() => remove(member)}
          >
            移除成员
          </ActButton>
        ) : (
          '—'
        ),
    },
  ];
  return (
    <BillingSection title="团队成员">
      <DataTable label="团队成员" columns={columns} rows={team.members} keyOf={({ userId }) => userId} empty="暂无成员。" />
      {canManage && <MemberForm team={team} {...props} />}
    </BillingSection>
  );
}

function MemberForm({ team, desk, state }: TeamMembersProps) {
  const { memberUserId, dailyLimit } = state.forms.team;
  const save = () => desk.perform({ name: 'setMember', of: [team.id], fields: { userId: memberUserId, dailyLimit: Number(dailyLimit) } });
  return (
    <>
      <div className="tv-pair">
        <label className="tv-field">
          <span className="tv-label">成员用户编号</span>
          <input
            className="tv-input"
            inputMode="numeric"
            autoComplete="off"
            value={memberUserId}
            data-track={`${code}.input.7`}
            onChange={({ target }) => desk.editTeam({ memberUserId: target.value })}
          />
        </label>
        <label className="tv-field">
          <span className="tv-label">成员每日积分上限（UTC日）</span>
          <input
            className="tv-input"
            type="number"
            min={0}
            step={1}
            aria-label="成员每日积分上限"
            value={dailyLimit}
            data-track={`${code}.input.8`}
            onChange={({ target }) => desk.editTeam({ dailyLimit: target.value })}
          />
        </label>
      </div>
      <div className="tv-formfoot">
        <p className="tv-hint">用户编号只含数字</p>
        <CommandResult state={state} name="setMember" />
        <ActButton look="is-primary" disabled={isLocked(state) || !isMember(state.forms.team)} track="command.3" act={save}>
          添加或更新成员
        </ActButton>
      </div>
    </>
  );
}
