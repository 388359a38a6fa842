import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { labelOf, recordKinds } from './fdeLabels.ts';

/** Questions and explanations out of the user's cases, to look up again. */
export function LearningView() {
  const { data, isReading, error, refresh } = useLatestRead(fdeApi.getLearning, [], { fallback: '读取失败，请重试', keepOld: true });
  useOnceOnline(error !== '', refresh);
  return (
    <div className="tv-panels">
      <Panel title="我保存的提问和解释">
        <Notice tone="error" text={error}>
          <CommandButton
            look="is-small"
            text="重新读取"
            disabled={isReading}
            track="features/cloud-fde/LearningView.reload"
            onPress={refresh}
          />
        </Notice>
        {!data && isReading && <LoadingSkeleton variant="rows" count={2} />}
        {data?.length === 0 && <p className="tv-muted">还没有收藏，可在服务记录中保存提问示范或解释。</p>}
        <ul className="tv-rows">
          {data?.map(({ id, kind, content }) => (
            <li key={id} className="fde-learning">
              <span className="tv-tag">{labelOf(recordKinds, kind)}</span>
              <RichText text={content} />
            </li>
          ))}
        </ul>
      </Panel>
    </div>
  );
}
