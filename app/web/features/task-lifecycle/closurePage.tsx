import type { ReactNode } from 'react';
import type { RecordControllerState, ToldOutcome } from '#web/shared/commands/recordController.ts';
import { OutcomeNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { RecordRefresh } from '#web/shared/ui/RecordPage.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { TaskDetailState, TaskWorkflowNotice } from './closureWidgets.tsx';

/** What the pages that close a task's life have in common around their record. */

interface ClosureFrameProps {
  readonly state: RecordControllerState<unknown>;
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
  /** What was being written for something that cannot be read any more. */
  readonly unsent?: ReactNode;
  readonly children: ReactNode;
}

/** The way back, the button that reads again, and the page itself once there is something to show. */
export function ClosureFrame({ state, back, texts, track, onRefresh, unsent, children }: ClosureFrameProps) {
  const { data, isReading, readError, busy } = state;
  return (
    <div className="tv-stack">
      <PageBack {...back} />
      {data !== undefined && texts.refresh && (
        <RecordRefresh label={texts.refresh} isReading={isReading} disabled={busy !== ''} track={`${track}.load.2`} onPress={onRefresh} />
      )}
      {data !== undefined && children}
      {data === undefined && !readError && <TaskDetailState loading {...texts.reading} />}
      {data === undefined && readError && (
        <NotThere title={texts.unread} detail={readError} list={back.to} label={back.label} track={`${track}.Link`}>
          <RefreshButton label="重新读取" look="" isReading={isReading} track={`${track}.load`} onPress={onRefresh} />
        </NotThere>
      )}
      {data === undefined && readError && unsent}
    </div>
  );
}

interface ClosureNoticesProps {
  readonly state: RecordControllerState<unknown>;
  /** Another one than the last, where a form tells its own outcome. */
  readonly outcome?: ToldOutcome | undefined;
  /** Over what was done, and over what was not. */
  readonly titles: { readonly done: string; readonly undone: string };
}

/** What became of the last command, and why the page could not be read again. */
export const ClosureNotices = ({ state: { readError }, outcome, titles }: ClosureNoticesProps) => (
  <>
    <OutcomeNotice outcome={outcome} titles={titles} />
    <TaskWorkflowNotice title={titles.undone} copy={readError} />
  </>
);
