import { CircleAlert, Info } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { createPublishCommandJournal } from './publishCommands.ts';

type Generation = TaskDetail['publishGeneration'];

interface PublishGenerationStatusProps {
  readonly taskId: BusinessId;
  readonly initial: Generation;
  /** Plan and nodes are there: the page has something new to read. */
  readonly onCompleted: () => void;
}

const titles = new Map([
  ['queued', '已提交审核，等待后台生成'],
  ['planning', '正在生成任务方案'],
  ['decomposing', '正在拆分执行节点'],
  ['completed', '方案与节点已生成，等待人工审核'],
  ['failed', '生成失败，任务资料已保留'],
  ['cancelled', '后台生成已取消'],
]);
const workingStates: readonly unknown[] = ['queued', 'planning', 'decomposing'];

/** How far the background work on a task's plan and nodes has come, and the way to begin it again when it has failed. */
export function PublishGenerationStatus({ taskId, initial, onCompleted }: PublishGenerationStatusProps) {
  const translate = useTranslate();
  const [journal] = useState(() => createPublishCommandJournal(taskId));
  const [message, setMessage] = useState('');
  const [isRetrying, setRetrying] = useState(false);
  // What the page has read since counts for more.
  const [seen, setSeen] = useState({ initial, generation: initial });
  const generation = seen.initial === initial ? seen.generation : initial;
  const isWorking = workingStates.includes(generation?.state);

  const show = (next: Generation) => {
    if (!next) return;
    setSeen({ initial, generation: next });
    if (next.state === 'completed') onCompleted();
  };
  useRepeatedReading(taskId, isWorking, (next) => {
    setMessage(next ? '' : '暂时无法更新进度，请稍后刷新。');
    show(next);
  });

  async function retry() {
    setRetrying(true);
    const result = await journal.retryGeneration();
    setRetrying(false);
    if (!result) return;
    setMessage(result.status === 'done' ? '' : result.message);
    show(result.shown);
  }

  if (!generation) return null;
  const { state, errorMessage } = generation;
  const isFailed = state === 'failed';
  const Mark = isFailed ? CircleAlert : Info;
  const copy = isWorking
    ? '可以离开本页，后台会继续处理。生成完成后会自动更新方案和节点，审核通过前不会上架。'
    : errorMessage || '可在任务详情与节点拆分页查看生成结果。';
  return (
    <section className={`tv-notice ${isFailed ? 'is-error' : 'is-info'}`} aria-live="polite">
      {isWorking ? <span className="tv-spinner" aria-hidden /> : <Mark className="tv-icon" aria-hidden />}
      <div>
        <strong>{translate(titles.get(state) ?? '正在处理发布资料')}</strong>
        <p>{translate(copy)}</p>
        {message && <p role="alert">{translate(message)}</p>}
        {isFailed && (
          <div className="tv-buttons">
            <CommandButton
              text={isRetrying ? '正在提交…' : '重新生成'}
              disabled={isRetrying}
              track="features/task-publish/PublishGenerationStatus.retry"
              onPress={retry}
            />
          </div>
        )}
      </div>
    </section>
  );
}

const firstReadingMs = 3_000;
const nextReadingMs = 5_000;

/** Tells again and again how far the work has come, and nothing when that could not be read. */
function useRepeatedReading(taskId: BusinessId, isWorking: boolean, onRead: (generation: Generation) => void): void {
  const [readings, setReadings] = useState(0);
  const tell = useEffectEvent(onRead);
  useEffect(() => {
    if (!isWorking) return;
    const left = new AbortController();
    async function read() {
      const task = await taskPublishApi.getDetail(taskId, { signal: left.signal }).catch(() => undefined);
      if (left.signal.aborted) return;
      tell(task?.publishGeneration);
      setReadings(readings + 1);
    }
    const timer = setTimeout(read, readings === 0 ? firstReadingMs : nextReadingMs);
    return () => {
      clearTimeout(timer);
      left.abort();
    };
  }, [taskId, isWorking, readings]);
}
