import { MovedNotice, PanelFoot } from '#web/features/service-orders/OrderPanel.tsx';
import { serviceCaseKindLabels } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceCase } from '#web/features/service-orders/serviceOrderRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { longestReason, type OrderCasesController } from './orderCasesController.ts';

const track = 'features/catalog/ServiceOrderCasesPanel';

interface CaseFormProps {
  readonly controller: OrderCasesController;
  /** The case that the user is about to take back. */
  readonly withdrawn: ServiceCase | undefined;
  readonly mayOpen: boolean;
  readonly onEndWithdrawal: () => void;
}

export function CaseForm({ controller, withdrawn, mayOpen, onEndWithdrawal }: CaseFormProps) {
  if (withdrawn) {
    return (
      <>
        <header className="tv-panel-head">
          <h3>{`撤回${serviceCaseKindLabels[withdrawn.type]}`}</h3>
          <CommandButton look="is-link is-small" text="返回新申请" track={`${track}.endWithdrawal`} onPress={onEndWithdrawal} />
        </header>
        <ReasonForm controller={controller} name="withdraw" field="withdrawal" label="撤回原因" action="确认撤回申请" />
      </>
    );
  }
  if (!mayOpen) return <p className="tv-hint">当前账号或订单状态不满足此操作条件。</p>;
  return (
    <Disclosure title="发起争议" note="争议申请（平台裁决）">
      <ReasonForm controller={controller} name="open" field="reason" label="申请原因" action="提交申请" />
    </Disclosure>
  );
}

interface ReasonFormProps {
  readonly controller: OrderCasesController;
  readonly name: 'open' | 'withdraw';
  readonly field: 'reason' | 'withdrawal';
  readonly label: string;
  readonly action: string;
}

function ReasonForm({ controller, name, field, label, action }: ReasonFormProps) {
  const state = useController(controller);
  const { draft, busy } = state;
  return (
    <div className="tv-stack">
      <TextArea
        label={label}
        rows={3}
        longest={longestReason}
        placeholder="填写4–500字具体原因"
        disabled={busy !== undefined}
        value={draft[field]}
        track={`${track}.${field}`}
        onChange={(reason) => controller.edit({ [field]: reason })}
      />
      <MovedNotice state={state} track={track} onAdopt={() => controller.adopt()} />
      <PanelFoot controller={controller} name={name} text={action} track={track} />
    </div>
  );
}
