import { useParams } from 'react-router';
import { LifecycleFrame } from '#web/features/task-lifecycle/lifecycleWidgets.tsx';
import { deliveryStep } from '#web/features/task-lifecycle/overview/nextStep.ts';
import { canSubmitWholeDelivery, isWholeDecided } from '#web/features/task-lifecycle/taskRules.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { ConfirmedNotice, OpenCommandNotice } from '#web/shared/ui/commandNotices.tsx';
import { usePageController } from '#web/shared/ui/usePageController.ts';
import { ClosedDelivery, ReworkNotice } from './deliveryNotices.tsx';
import { WholeDeliveryBar, WholeDeliveryForm } from './WholeDeliveryForm.tsx';
import { WholeContent, WholeRecord } from './WholeRecord.tsx';
import { WholeTerms } from './WholeTerms.tsx';
import { WholeVersions } from './WholeVersions.tsx';
import { createWholeDeliveryController } from './wholeDeliveryController.ts';

const track = 'features/task-lifecycle/TaskWholeDelivery';

/** Where the provider of a task without nodes delivers it, version by version. Its publisher reads the same record. */
export default function TaskWholeDelivery() {
  const { taskId = '' } = useParams();
  const translate = useTranslate();
  const viewerId = useCurrentUserId() ?? '';
  const controller = usePageController(() => createWholeDeliveryController(taskId));
  const state = useController(controller);
  const { data, draft, held, busy, error, notice } = state;
  const isOpen = data !== undefined && canSubmitWholeDelivery(data, viewerId);
  return (
    <LifecycleFrame
      label="整单交付工作台"
      taskId={taskId}
      seen={state}
      hasForm={isOpen}
      busy={busy}
      texts={{ reading: '正在读取整单身份、交付版本与履约约定…', readAgain: '重新读取整单交付' }}
      track={track}
      onRefresh={controller.refresh}
      unsent={controller.unsent()?.content}
      onForgetUnsent={controller.forgetUnsent}
    >
      {data && draft && (
        <WholeRecord
          eyebrow={data.whole.viewerRole === 'provider' ? '整单承接方工作台' : '发布方只读交付记录'}
          data={data}
          fallback="按任务要求交付并等待发布方验收。"
          next={isOpen ? deliveryStep(data.whole.rejectReason !== '', data.terms.data?.whole) : undefined}
          track={track}
        >
          {notice && <ConfirmedNotice text={notice} />}
          {held && (
            <OpenCommandNotice
              label="本次提交结果待核对"
              error={error}
              copy="页面不会自动重发。请先核对正式记录，再决定重试还是放弃；放弃后内容仍保留。"
              busy={busy}
              actions={[
                { label: '核对正式交付结果', track: `${track}.reload.3`, act: controller.refresh },
                ...(controller.canResume()
                  ? [{ label: '按原内容重试（校验版本）', track: `${track}.button`, act: controller.resume }]
                  : []),
                {
                  label: data.version === held.payload.expectedSubmitVersion ? '已核对，放弃本次请求' : '已核对，采用服务端版本',
                  track: `${track}.button.2`,
                  act: () => controller.discard(held),
                },
              ]}
            >
              <p>{`${translate('原交付内容和基础版本')} V${held.payload.expectedSubmitVersion} ${translate('已保留。')}`}</p>
              {held.receipt && <p>{`${translate('已收到本次交付')} · V${held.receipt.submitNo}${translate('，仍需核对正式记录。')}`}</p>}
            </OpenCommandNotice>
          )}
          <ReworkNotice title="发布方返工意见" reason={data.whole.rejectReason} hint="核对意见后提交新版本；原版本的记录不会被覆盖。" />
          <div className="tv-columns">
            <div className="tv-panels">
              {isOpen ? (
                <WholeDeliveryForm controller={controller} data={data} draft={draft} />
              ) : (
                <ClosedDelivery
                  label="整单交付编辑"
                  title="交付说明只读"
                  task={data.task}
                  state={isWholeDecided(data.whole) ? 'decided' : data.whole.state}
                  reason={data.whole.viewerRole === 'publisher' && '发布方可查看交付记录，不能代替承接方提交。'}
                />
              )}
              {(data.version > 0 || !isOpen) && <WholeContent data={data} title="当前正式交付" />}
            </div>
            <aside className="tv-panels tv-side">
              <WholeVersions data={data} />
              <WholeTerms data={data} />
            </aside>
          </div>
        </WholeRecord>
      )}
      {isOpen && draft && <WholeDeliveryBar controller={controller} data={data} draft={draft} />}
    </LifecycleFrame>
  );
}
