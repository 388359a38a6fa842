import { useEffect, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { NodeEditor, PlanEditor } from './partEditors.ts';

interface AccountComparisonProps {
  readonly panel: PlanEditor | NodeEditor;
  /** Shown until the account was read. */
  readonly reading: string;
  /** How what is written here stands to what the account holds. */
  readonly summary: string;
  /** Without an outcome the same reading has another name. */
  readonly readText: string;
  readonly settleText: string;
  readonly adoptText: string;
  readonly mayAdopt: boolean;
  readonly isAdoptLocked: boolean;
  readonly track: string;
}

/** What the account holds of the plan or of the nodes, beside what is written here, and the ways to bring both together. */
export function AccountComparison({ panel, summary, track, ...props }: AccountComparisonProps) {
  const translate = useTranslate();
  const { phase, busy, active, error, notice } = panel;
  const errorPlace = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // What failed may have been begun at the end of the page.
    if (error) errorPlace.current?.scrollIntoView({ block: 'nearest' });
  }, [error]);
  return (
    <>
      <div className="tv-formfoot">
        <p className="tv-hint" role="status">
          {active ? summary : phase === 'loading' && translate(props.reading)}
        </p>
        <div className="tv-buttons">
          {props.mayAdopt && (
            <CommandButton
              look="is-small"
              text={props.adoptText}
              disabled={busy || props.isAdoptLocked}
              track={`${track}.button.2`}
              onPress={() => void panel.adopt()}
            />
          )}
          <CommandButton
            look={phase === 'unknown' ? 'is-small' : 'is-quiet is-small'}
            text={phase === 'unknown' ? props.settleText : props.readText}
            disabled={busy}
            track={`${track}.button`}
            onPress={() => void panel.read()}
          />
        </div>
      </div>
      <Notice tone="success" text={translate(notice)} />
      {error && (
        <div ref={errorPlace}>
          <Notice tone={phase === 'unknown' || phase === 'conflict' ? 'warning' : 'error'} text={translate(error)} />
        </div>
      )}
    </>
  );
}
