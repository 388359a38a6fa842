import type { ReactNode } from 'react';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface EndTaskSectionProps {
  readonly eyebrow: string;
  /** Names the section, and its button where that has no other name. */
  readonly title: string;
  readonly label?: string;
  readonly text: string;
  readonly isAllowed: boolean;
  /** Why it is not allowed. */
  readonly blockedText: string;
  readonly busy: boolean;
  readonly error?: string;
  readonly track: string;
  readonly onEnd: () => unknown;
  readonly children?: ReactNode;
}

/** Lets the publisher bring a task to an early end, or says why that cannot be done now. */
export function EndTaskSection({ eyebrow, title, label = title, text, error = '', children, ...end }: EndTaskSectionProps) {
  const translate = useTranslate();
  return (
    <section className="tv-panel" aria-label={translate(label)}>
      <TaskClosureHeading eyebrow={eyebrow} title={title} aside="不可恢复" />
      <p>{translate(text)}</p>
      {children}
      {end.isAllowed ? (
        <div className="tv-buttons">
          <CommandButton look="is-danger" text={title} busyText="处理中…" isBusy={end.busy} track={end.track} onPress={end.onEnd} />
        </div>
      ) : (
        <p className="tv-hint">{translate(end.blockedText)}</p>
      )}
      <Notice tone="error" text={translate(error)} />
    </section>
  );
}
