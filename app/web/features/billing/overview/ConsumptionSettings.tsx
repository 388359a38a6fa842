import { blankSettings, highestBudget, settingsFault } from '#web/features/billing/billingForms.ts';
import { type BillingViewProps, CommandResult, code, isLocked } from '#web/features/billing/billingParts.tsx';
import { confirmOverwrite } from '#web/shared/commands/confirmOverwrite.ts';
import { rebaseEdits } from '#web/shared/commands/mergeEdits.ts';
import { useKeptEdits } from '#web/shared/commands/useKeptEdits.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { KeptEdits } from '#web/shared/ui/KeptEdits.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';

const names = [
  ['autoPurchased', '自动续用'],
  ['jobLimit', '单任务上限'],
  ['dailyLimit', '每日上限'],
] as const;

/** What requests may spend for which nobody has confirmed a budget. */
export function ConsumptionSettings({ controller, state, data }: BillingViewProps) {
  const { canManage, selectedAccount, settings = blankSettings } = data.home;
  const { form, edits, edit } = useKeptEdits(`billing-settings:${selectedAccount.id}`, blankSettings, settings);
  const isFixed = isLocked(state) || !canManage;
  const fault = settingsFault(form);

  async function save() {
    // All is sent, but what was changed elsewhere meanwhile must not be undone unasked.
    await controller.refresh();
    const { data: newest = data, readError } = controller.getState();
    if (readError) return controller.showProblem(readError, 'saveSettings');
    const { typed, isDisputed } = rebaseEdits(edits, newest.home.settings ?? blankSettings);
    if (settingsFault(typed) || !(await confirmOverwrite(isDisputed))) return;
    const { autoPurchased, jobLimit, dailyLimit } = typed;
    const question = `确认${autoPurchased ? '开启' : '关闭'}购买积分自动续用？单任务最高${jobLimit}点，每日最高${dailyLimit}点。这些上限约束自动请求；本页单次明确确认的新预算可以更高。本次任务取消勾选仍禁止动用购买余额。`;
    if (!(await businessDialog.confirm(question))) return;
    await controller.perform({
      name: 'saveSettings',
      fields: { autoPurchased, jobLimit: Number(jobLimit), dailyLimit: Number(dailyLimit) },
    });
  }

  return (
    <Panel title="购买积分自动续用">
      <p className="tv-hint">
        默认关闭。账户限额控制没有单次明确预算授权的自动请求；本页每次预览确认是单次授权，可高于自动限额但不超系统上限，仍受团队成员限额约束。
      </p>
      <KeptEdits
        edits={state.busy ? {} : form}
        saved={settings}
        names={names}
        track={`${code}.dropEdits`}
        onForget={(left) => edit({ ...settings, ...left })}
      />
      <CheckField
        label="为没有单次明确授权的自动请求开启购买积分续用"
        name="开启购买积分自动续用"
        disabled={isFixed}
        checked={form.autoPurchased}
        track={`${code}.input`}
        onChange={(isOn) => edit({ autoPurchased: isOn })}
      />
      <div className="tv-pair">
        <TextField
          title="自动续用单任务上限"
          type="number"
          min={1}
          max={highestBudget}
          disabled={isFixed}
          value={form.jobLimit}
          error={fault === 'jobLimit' ? '单任务上限为1至10000点' : undefined}
          track={`${code}.input.2`}
          onChange={(typed) => edit({ jobLimit: typed })}
        />
        <TextField
          title="自动续用每日上限（UTC日）"
          aria-label="自动续用每日上限"
          type="number"
          min={1}
          disabled={isFixed}
          value={form.dailyLimit}
          error={fault === 'dailyLimit' ? '每日上限不能低于单任务上限' : undefined}
          track={`${code}.input.3`}
          onChange={(typed) => edit({ dailyLimit: typed })}
        />
      </div>
      <div className="tv-formfoot">
        {canManage ? <CommandResult state={state} name="saveSettings" /> : <p className="tv-hint">仅管理员可更改共享资金消费授权。</p>}
        <CommandButton text="保存消费授权" disabled={isFixed || fault !== undefined} track={`${code}.readUserId`} onPress={save} />
      </div>
    </Panel>
  );
}
