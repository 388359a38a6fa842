import type { HealthReport } from '#web/features/health/healthRecords.ts';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

const mostShown = 8;
const dayForm = new Intl.DateTimeFormat('zh-CN', { month: 'numeric', day: 'numeric' });

/** The scores of the latest reports, from the oldest to the newest. Two of them are no course yet. */
export function ScorePlot({ reports }: { readonly reports: readonly HealthReport[] }) {
  const translate = useTranslate();
  const shown = reports
    .flatMap(({ reportId, score, createTime }) => {
      const time = parseServiceTime(createTime);
      return score !== undefined && time ? { reportId, score, time } : [];
    })
    .toSorted((one, other) => one.time - other.time)
    .slice(-mostShown);
  if (shown.length < 3) return null;
  const points = pointsOf(shown.map(({ score }) => score));
  return (
    <figure className="tv-plot">
      <figcaption>{`${translate('综合分')} · 最近 ${shown.length} 次打卡`}</figcaption>
      <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden>
        <path className="tv-plot-grid" d="M0 0H100M0 50H100M0 100H100" />
        <path d={`M${points.join('L')}`} />
        <path className="tv-plot-dots" d={points.map((point) => `M${point}h0`).join('')} />
      </svg>
      <ol>
        {shown.map(({ reportId, score, time }) => (
          <li key={reportId}>
            <b>{score}</b>
            <time>{dayForm.format(time)}</time>
          </li>
        ))}
      </ol>
    </figure>
  );
}

/** Each in the middle of its column, on a scale that ends at the tens around them. */
function pointsOf(scores: readonly number[]): readonly string[] {
  const lowest = Math.floor((Math.min(...scores) - 5) / 10) * 10;
  const highest = Math.ceil((Math.max(...scores) + 5) / 10) * 10;
  return scores.map((score, at) => `${((at + 0.5) / scores.length) * 100} ${((highest - score) / (highest - lowest)) * 100}`);
}
