import { Users } from 'lucide-react';
import type { FdeHandoff } from '#web/features/cloud-fde/fdeRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { WorkspaceController } from './workspaceController.ts';

/** Cases that are to change hands, for which all three sides have to agree. */
export const HandoffNotices = ({ controller }: { readonly controller: WorkspaceController }) =>
  useController(controller).data?.handoffs.map((handoff) => <HandoffNotice key={handoff.id} controller={controller} handoff={handoff} />);

const standing = (accepted: boolean) => (accepted ? '已确认' : '待确认');

function HandoffNotice({ controller, handoff }: { readonly controller: WorkspaceController; readonly handoff: FdeHandoff }) {
  const { busy } = useController(controller);
  const { title, reason, ownerAccepted, currentAccepted, incomingAccepted } = handoff;
  return (
    <div className="tv-notice is-warning" role="status">
      <Users className="tv-icon" aria-hidden />
      <div>
        <strong>待确认的负责人交接</strong>
        <p>{`${title} · ${reason}`}</p>
        <p>
          本次交接不改变原预算；最终服务收益由完成验收的接任负责人获得。需委托人、原负责人和接任者分别确认后，才建立新任务群并转交责任。
        </p>
        <p>{`委托人：${standing(ownerAccepted)} · 原负责人：${standing(currentAccepted)} · 接任者：${standing(incomingAccepted)}`}</p>
      </div>
      <CommandButton
        look="is-small"
        text="确认我的交接意见"
        subject={title}
        disabled={busy !== undefined}
        track="features/cloud-fde/HandoffNotices.confirm"
        onPress={() => void controller.confirmHandoff(handoff)}
      />
    </div>
  );
}
