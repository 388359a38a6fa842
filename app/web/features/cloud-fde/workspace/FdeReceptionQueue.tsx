import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import type { FdeReceptionQueueEntry } from '#web/features/cloud-fde/fdeRecords.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { firstCharacter } from '#web/shared/format/text.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';

const unsettled = '接待状态待核对，请刷新';

function createQueueController() {
  const controller = createRecordController({ read: fdeApi.getReceptionQueue, fallback: '接待队列读取失败' });
  return {
    ...controller,
    /** Gives the reception, once it is the user's. */
    claim: ({ conversationId, version }: FdeReceptionQueueEntry) =>
      controller.perform({
        name: conversationId,
        content: conversationId,
        // The same customer is received once, whatever became of the first answer.
        keepsId: 'always',
        send: (requestId) =>
          confirmWrite({
            send: () => fdeApi.claimReception(conversationId, version, requestId),
            readBack: () => fdeApi.getReception(conversationId),
            confirms: ({ isProvider }) => isProvider,
            mismatchText: unsettled,
          }),
        done: () => '',
        refused: unsettled,
      }),
  };
}

/** Customers whom nobody has received yet. Only certified providers see them. */
export function FdeReceptionQueue() {
  const [controller] = useState(createQueueController);
  const { data, readError, busy, outcome } = useController(controller);
  const navigate = useNavigate();
  const isShown = useIsMounted();
  useEffect(() => void controller.refresh(), [controller]);
  useAutoRefresh(controller.refresh, () => !controller.getState().busy);

  async function receive(customer: FdeReceptionQueueEntry) {
    const isReceived = await controller.claim(customer);
    // Somebody else may have received them, or the answer was lost.
    if (!isReceived) return void controller.refresh();
    if (isShown.current) void navigate(conversationPath(customer.conversationId));
  }

  return (
    <aside className="tv-panels">
      <Panel title="等待云 FDE 接待的客户" text="承接后直接进入客户原来的工作台会话，沟通并代为整理项目。">
        <Notice tone="error" text={outcome?.text || readError} />
        {data?.length === 0 && <p className="tv-muted">暂时没有等待接待的客户</p>}
        <ul className="tv-rows">
          {data?.map((customer, at) => (
            <li key={customer.conversationId} className="tv-row">
              <span className="tv-avatar" aria-hidden>
                {firstCharacter(customer.customerName)}
              </span>
              <div className="tv-row-main">
                <strong>{customer.customerName}</strong>
              </div>
              <div className="tv-row-end">
                <button
                  className={`tv-button is-small ${at === 0 ? 'is-primary' : ''}`}
                  type="button"
                  aria-label={`接待并进入原会话：${customer.customerName}`}
                  aria-busy={busy === customer.conversationId}
                  disabled={busy !== ''}
                  data-track="features/cloud-fde/FdeReceptionQueue.claim"
                  onClick={() => void receive(customer)}
                >
                  接待并进入原会话
                </button>
              </div>
            </li>
          ))}
        </ul>
      </Panel>
    </aside>
  );
}
