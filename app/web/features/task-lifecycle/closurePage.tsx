import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import type { CommandOutcome, RecordDeskState } from '#web/shared/commands/recordDesk.ts';
import { OutcomeNotice } from '#web/shared/ui/FollowedNotice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { TopbarPageActions } from '#web/shared/ui/TopbarPageActions.tsx';
import { TaskDetailState, TaskResponsibilityStrip, TaskWorkflowNotice } from './closureWidgets.tsx';

/** What the pages that close a task's life have in common on the screen, from the way back down to the notices. */

interface ClosureFrameProps {
  readonly state: RecordDeskState<unknown>;
  readonly back: { readonly to: string; readonly label: string };
  readonly texts: {
    readonly reading: { readonly title: string; readonly copy: string };
    /** Over the reason why there is nothing to show. */
    readonly unread: string;
    /** Names the button that reads again, where there is one. */
    readonly refresh?: string;
  };
  /** The page's name in the element codes. */
  readonly track: string;
  readonly onRefresh: () => unknown;
  readonly children: ReactNode;
}

/** The way back, the button that reads again, and the page itself once there is something to show. */
export function ClosureFrame({ state, back, texts, track, onRefresh, children }: ClosureFrameProps) {
  const { data, isReading, readError, busy } = state;
  return (
    <div className="tv-stack">
      <PageBack {...back} />
      {data !== undefined && texts.refresh && (
        <TopbarPageActions>
          <button
            className="tv-button is-quiet"
            type="button"
            aria-label={texts.refresh}
            title={texts.refresh}
            aria-busy={isReading}
            disabled={busy !== ''}
            data-track={`${track}.load.2`}
            onClick={onRefresh}
          >
            <RefreshCw className="tv-icon" aria-hidden />
            <span>{texts.refresh}</span>
          </button>
        </TopbarPageActions>
      )}
      {data !== undefined && children}
      {data === undefined && !readError && <TaskDetailState loading {...texts.reading} />}
      {data === undefined && readError && (
        <TaskDetailState
          error
          title={texts.unread}
          copy={readError}
          action={
            <button className="tv-button" type="button" aria-busy={isReading} data-track={`${track}.load`} onClick={onRefresh}>
              重新读取
            </button>
          }
        />
      )}
    </div>
  );
}

export type Tone = 'success' | 'warning' | 'danger';

interface ClosureSubjectProps {
  readonly eyebrow: string;
  readonly title: string;
  readonly text: string;
  /** How it stands. */
  readonly mark: { readonly text: string; readonly tone: Tone };
}

export function ClosureSubject({ eyebrow, title, text, mark }: ClosureSubjectProps) {
  return (
    <header className="tv-subject">
      <div>
        <small>{eyebrow}</small>
        <h2>{title}</h2>
        <p>{text}</p>
      </div>
      <strong className={`tv-status is-${mark.tone === 'danger' ? 'error' : mark.tone}`}>{mark.text}</strong>
    </header>
  );
}

/** Who has to act, and where the money is. */
export const ClosureResponsibilities = (strip: Parameters<typeof TaskResponsibilityStrip>[0]) => (
  <div className="tv-panels">
    <div className="tv-panel">
      <TaskResponsibilityStrip {...strip} />
    </div>
  </div>
);

interface ClosureNoticesProps {
  readonly state: RecordDeskState<unknown>;
  /** Another one than the last, where a form tells its own outcome. */
  readonly outcome?: CommandOutcome | undefined;
  /** Over what was done, and over what was not. */
  readonly titles: { readonly done: string; readonly undone: string };
}

/** What became of the last command, and why the page could not be read again. */
export const ClosureNotices = ({ state: { readError }, outcome, titles }: ClosureNoticesProps) => (
  <>
    <OutcomeNotice outcome={outcome} titles={titles} />
    {readError && <TaskWorkflowNotice error title={titles.undone} copy={readError} />}
  </>
);
