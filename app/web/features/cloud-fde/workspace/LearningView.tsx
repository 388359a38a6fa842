import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { labelOf, recordKinds } from './fdeLabels.ts';

/** Questions and explanations out of the user's cases, to look up again. */
export function LearningView() {
  const { data, error } = useLatestRead(fdeApi.getLearning, [], { fallback: '读取失败，请重试', keepOld: true });
  return (
    <div className="tv-panels">
      <section className="tv-panel">
        <header className="tv-panel-head">
          <h2>我保存的提问和解释</h2>
        </header>
        {error && (
          <p className="tv-error" role="alert">
            {error}
          </p>
        )}
        {data?.length === 0 && <p className="tv-muted">还没有收藏，可在服务记录中保存提问示范或解释。</p>}
        <ul className="tv-rows">
          {data?.map(({ id, kind, content }) => (
            <li key={id} className="fde-learning">
              <span className="tv-tag">{labelOf(recordKinds, kind)}</span>
              <RichText text={content} />
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
}
