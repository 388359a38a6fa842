import { useEffect, useEffectEvent } from 'react';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, code, isLocked } from '#web/features/billing/billingParts.tsx';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { TeamMembers } from './TeamMembers.tsx';

/** A team pays together, out of an account of its own. */
export function TeamView(props: BillingViewProps) {
  const { team, selectedAccount } = props.data.home;
  if (!team) return <NewTeam {...props} />;
  return (
    <div className="tv-panels">
      <Panel title="团队共享与权限">
        <div>
          <strong>{selectedAccount.name || '团队账户'}</strong>
          <p>
            {team.members.length}／3 席 · {billingLabel(selectedAccount.role)}
          </p>
        </div>
        <p className="tv-hint">套餐、窗口、并发和卡共享。普通成员只在管理员设置的额度内执行；不能购买、退款或确认FDE付款。</p>
        <ProofDetails
          items={[
            { label: '团队编号', value: team.id },
            ...team.members.map(({ userId, nickname }) => ({ label: `用户 #${userId}`, value: nickname })),
          ]}
          track={`${code}.proof`}
        />
      </Panel>
      <TeamMembers team={team} {...props} />
    </div>
  );
}

function NewTeam({ controller, state, showAccount }: BillingViewProps) {
  const { busy, confirmed } = state;
  const [typed = '', write] = useKeptText('team-name');
  const name = typed.trim();
  // It may have been found after a reload. The next press would make a second one.
  const dropMade = useEffectEvent(() => confirmed?.name === 'createTeam' && confirmed.fields?.name === name && write(''));
  useEffect(() => void (confirmed && dropMade()), [confirmed]);
  async function create() {
    const accountId = await controller.perform({ name: 'createTeam', fields: { name } });
    if (accountId) showAccount(accountId);
  }
  return (
    <div className="tv-panels">
      <Panel title="创建团队消费账户">
        <TextField title="团队名称" maxLength={60} disabled={busy} value={typed} track={`${code}.input.6`} onChange={write} />
        <div className="tv-formfoot">
          <p className="tv-hint">创建账户不会自动购买套餐或授予额度，团队套餐需由管理员另行确认。</p>
          <CommandButton
            look="is-primary"
            text="创建团队账户"
            disabled={isLocked(state) || name === ''}
            track={`${code}.command.2`}
            onPress={create}
          />
        </div>
      </Panel>
    </div>
  );
}
