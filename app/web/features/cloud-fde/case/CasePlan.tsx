import { Link } from 'react-router';
import { FdeButton } from '#web/features/cloud-fde/FdeButton.tsx';
import { FdeField } from '#web/features/cloud-fde/FdeField.tsx';
import { Folded } from '#web/features/cloud-fde/Folded.tsx';
import type { FdeCase, FdeQuote } from '#web/features/cloud-fde/fdeRecords.ts';
import { FdeFundingAccountSelect } from '#web/features/cloud-fde/money/FdeSettlementPanel.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { UnsentDraft } from '#web/shared/ui/commandNotices.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { type FdeCaseController, mayDo } from './fdeCaseController.ts';

interface CasePlanProps {
  readonly controller: FdeCaseController;
  readonly seen: FdeCase;
  readonly quote: FdeQuote;
}

/** What the provider will do and what it costs, for the client to confirm. */
export function CasePlan({ controller, seen, quote }: CasePlanProps) {
  const { servicePoints, executionPoints, budgetCap } = quote;
  const total = servicePoints + executionPoints;
  return (
    <Panel title="当前服务方案" heading="h3">
      <p>
        {`服务 ${pointsText(servicePoints)} + 执行 ${pointsText(executionPoints)} = ${pointsText(total)} 积分，上限 ${pointsText(budgetCap)}。`}
        {`已确认预算预留：${pointsText(seen.reservedPoints)} 积分`}
      </p>
      <p className="tv-lines">{quote.plan}</p>
      <Facts
        items={[
          { label: '验收', value: quote.acceptance || '—' },
          { label: '教学', value: quote.includedTeaching || '—' },
          { label: '回访', value: quote.followupPlan || '—' },
        ]}
      />
      {mayDo(seen, 'confirm') && <PlanConfirmation controller={controller} />}
    </Panel>
  );
}

function PlanConfirmation({ controller }: { readonly controller: FdeCaseController }) {
  const { draft, busy } = useController(controller);
  const { fundingAccountId } = draft;
  // A team pays with points of its own.
  const shop = fundingAccountId ? `/billing?view=plans&accountId=${fundingAccountId}` : '/cloud-fde?view=earnings';
  return (
    <>
      <FdeFundingAccountSelect
        value={fundingAccountId}
        disabled={busy !== undefined}
        onChange={(accountId) => controller.edit({ fundingAccountId: accountId })}
      />
      <div className="tv-buttons is-end">
        <Link className="tv-button is-link" to={shop} data-track="features/cloud-fde/CasePlan.Link">
          购买消费积分
        </Link>
        <FdeButton controller={controller} name="confirm" text="确认方案并预留预算" look="is-primary" />
      </div>
    </>
  );
}

/** For the provider. It is open while the client waits for a plan. */
export const PlanForm = ({ controller, isNext }: { readonly controller: FdeCaseController; readonly isNext: boolean }) => (
  <Folded title="提出或调整服务方案" isOpen={isNext}>
    <p className="tv-hint">调整后暂停执行，等待用户重新确认预算。首期独立 AI 执行费为零，正常工具成本包含在服务报价内。</p>
    <FdeField controller={controller} name="plan" title="处理方案" rows={2} />
    <FdeField controller={controller} name="acceptance" title="可验证的验收标准" rows={2} />
    <FdeField controller={controller} name="includedTeaching" title="包含的提问指导与结果解释" rows={2} />
    <FdeField controller={controller} name="followupPlan" title="实际试用、回访范围和节点" rows={2} />
    <div className="tv-pair">
      <FdeField controller={controller} name="servicePoints" title="服务积分" type="number" />
      <FdeField controller={controller} name="budgetCap" title="积分预算上限" type="number" />
    </div>
    <div className="tv-buttons is-end">
      <FdeButton controller={controller} name="quote" text="提交方案给用户确认" look={isNext ? 'is-primary' : ''} />
    </div>
  </Folded>
);

/** What the provider was writing when the case went on without it. */
export const UnsentPlan = ({ controller }: { readonly controller: FdeCaseController }) => (
  <UnsentDraft
    controller={controller}
    fields={['plan', 'acceptance', 'includedTeaching', 'followupPlan']}
    track="features/cloud-fde/CasePlan"
  />
);
