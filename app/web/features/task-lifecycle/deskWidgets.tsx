import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { TopbarPageActions } from '#web/shared/ui/TopbarPageActions.tsx';

/** What the desks of a task share on the screen. They take their texts in Chinese. */

interface DeskFrameProps {
  readonly label: string;
  readonly taskId: string;
  readonly seen: SeenRecord<unknown>;
  /** Something runs that a reading would disturb. */
  readonly busy: boolean;
  readonly texts: { readonly reading: string; readonly readAgain: string; readonly check?: string };
  /** The page's name in the element codes. */
  readonly track: string;
  readonly onRefresh: () => unknown;
  readonly children: ReactNode;
}

/** The way back, the button that reads again, and the page itself once there is something to show. */
export function DeskFrame({ label, taskId, seen, busy, texts, track, onRefresh, children }: DeskFrameProps) {
  const translate = useTranslate();
  const { data, isReading, readError } = seen;
  const check = translate(texts.check ?? '核对服务端状态');
  const readAgain = (
    <button className="tv-button" type="button" disabled={busy} data-track={`${track}.reload.2`} onClick={onRefresh}>
      {translate(texts.readAgain)}
    </button>
  );
  return (
    <section className="tv-stack" aria-label={translate(label)}>
      <PageBack to={`/tasks/${pathPart(taskId)}`} label="返回任务详情" />
      <TopbarPageActions>
        <button
          className="tv-button is-quiet"
          type="button"
          aria-label={check}
          title={check}
          aria-busy={isReading}
          disabled={busy}
          data-track={`${track}.reload`}
          onClick={onRefresh}
        >
          <RefreshCw className="tv-icon" aria-hidden />
          <span>{check}</span>
        </button>
      </TopbarPageActions>
      <Notice tone="error" text={readError}>
        {readAgain}
      </Notice>
      {data !== undefined ? children : !readError && <LoadingSkeleton variant="detail" text={texts.reading} />}
    </section>
  );
}

interface DeskSubjectProps {
  /** Translated, as are the title and the values. */
  readonly eyebrow: string;
  readonly title: string;
  /** What is expected. */
  readonly text: string;
  readonly figures: readonly { readonly label: string; readonly value: string }[];
}

/** What a desk is about, and how it stands. */
export function DeskSubject({ eyebrow, title, text, figures }: DeskSubjectProps) {
  const translate = useTranslate();
  return (
    <header className="tv-subject">
      <div>
        <small>{eyebrow}</small>
        <h2>{title}</h2>
        {text && <p>{text}</p>}
      </div>
      <dl className="tv-figures">
        {figures
          .filter(({ value }) => value)
          .map(({ label, value }) => (
            <div key={label}>
              <dt>{translate(label)}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
    </header>
  );
}
