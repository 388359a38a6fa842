import { AiPublishProgressCard } from '#web/features/ai-publish/AiPublishProgressCard.tsx';
import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

const generationTexts: Readonly<Record<string, string>> = {
  queued: '已排队，等待后台生成',
  planning: '正在生成任务方案',
  decomposing: '正在拆分执行节点',
  completed: '方案与节点已生成，等待人工审核',
  failed: '生成失败，资料已保留',
  cancelled: '后台生成已取消',
};

/** How far the service has come with plan and nodes. */
export function GenerationProgress({ task: { state, publishGeneration } }: { readonly task: PublishTask }) {
  const translate = useTranslate();
  const { state: stage = '', errorMessage = '', attempt = '' } = publishGeneration ?? {};
  const isCurrent = state === 'pending_publish_review';
  const text = isCurrent ? (generationTexts[stage] ?? '生成状态待核对') : '历史生成记录；当前任务流程已变化，请核对审核记录。';
  const note = isCurrent
    ? errorMessage || '后台处理期间可以离开页面。审核通过前不会公开，当前任务仍处于待审流程。'
    : '原方案与节点保留，当前编辑权限以账号任务和审核记录为准。';
  return (
    <>
      {isCurrent && <AiPublishProgressCard state={stage} />}
      <p role="status">
        <strong>{translate(text)}</strong>
      </p>
      <p className="tv-hint">
        {translate(note)}
        {attempt && ` 生成尝试：${attempt}`}
      </p>
    </>
  );
}
