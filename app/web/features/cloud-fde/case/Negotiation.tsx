import { FdeButton } from '#web/features/cloud-fde/FdeButton.tsx';
import { FdeField } from '#web/features/cloud-fde/FdeField.tsx';
import { Folded } from '#web/features/cloud-fde/Folded.tsx';
import type { FdeCase } from '#web/features/cloud-fde/fdeRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type FdeCaseController, mayDo } from './fdeCaseController.ts';

/** The ways out, each with a reason. */
export function Negotiation({ controller, seen }: { readonly controller: FdeCaseController; readonly seen: FdeCase }) {
  const isReasonMissing = useController(controller).draft.reason.trim() === '';
  const button = { controller, look: 'is-small' };
  return (
    <Folded title="服务协商">
      <FdeField controller={controller} name="reason" title="说明问题或交接原因" rows={2} />
      {isReasonMissing && <p className="tv-hint">填写原因后才能提交</p>}
      <div className="tv-buttons">
        <FdeButton {...button} name="handoff" text="请求平台协调换人" disabled={isReasonMissing || !mayDo(seen, 'handoff')} />
        <FdeButton {...button} name="dispute" text="申请争议处理" disabled={isReasonMissing || !mayDo(seen, 'dispute')} />
        {mayDo(seen, 'cancel') && <FdeButton {...button} name="cancel" text="取消未开始的服务" disabled={isReasonMissing} />}
      </div>
    </Folded>
  );
}
