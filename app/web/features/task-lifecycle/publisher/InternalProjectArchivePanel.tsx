import { useEffect, useEffectEvent, useState } from 'react';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { UnsentWords } from '#web/shared/ui/commandNotices.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { completionBlockerText, createArchiveController } from './internalArchive.ts';

interface InternalProjectArchivePanelProps {
  readonly taskId: BusinessId;
  readonly archived: boolean;
  readonly onArchived: () => void;
}

const track = 'features/catalog/InternalProjectArchivePanel';

/** Lets its publisher complete and archive a private project. */
export function InternalProjectArchivePanel({ taskId, archived, onArchived }: InternalProjectArchivePanelProps) {
  const translate = useTranslate();
  const [note = '', setNote] = useKeptText(`completion:${taskId}`);
  const [controller] = useState(() => createArchiveController(taskId, archived));
  const { data: conditions, isReading, readError, busy: running, outcome } = useController(controller);
  const busy = running !== '';
  const isArchived = archived || conditions?.archived === true;
  // What could not be done in time was done all the same, or by somebody else.
  const error = readError || (isArchived || !outcome?.isError ? '' : outcome.text);
  const isStranded = conditions?.canComplete === false && !busy;

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was kept of the project is there once it is archived.
  useEffect(() => void controller.refresh(), [controller, archived]);
  const tellArchived = useEffectEvent(onArchived);
  const isNews = conditions?.archived === true && !archived;
  useEffect(() => {
    if (isNews) tellArchived();
  }, [isNews]);

  return (
    <section className="tv-panel" aria-label={translate('内部项目完成归档')} aria-busy={isReading || busy}>
      <h3>{translate(isArchived ? '项目已完成归档' : '完成归档')}</h3>
      <p>
        {translate(
          isArchived
            ? '项目内容已保存，可回看记录。新的工作请另建项目。'
            : '工作项全部验收、待办完成后，可以正式归档。归档后项目内容只读，不能重新开启。',
        )}
      </p>
      {isReading && !conditions && (
        <p className="tv-hint" role="status">
          {translate('正在核对完成条件…')}
        </p>
      )}
      {conditions?.archivedAt && <p className="tv-hint">{translate('归档时间：') + timeText(conditions.archivedAt)}</p>}
      {conditions?.completionNote && <p className="tv-lines">{conditions.completionNote}</p>}
      {!isArchived && conditions && conditions.blockers.length > 0 && (
        <ul>
          {conditions.blockers.map((code) => (
            <li key={code}>{translate(completionBlockerText(code))}</li>
          ))}
        </ul>
      )}
      {!isArchived && conditions?.canComplete && (
        <TextArea
          label={conditions.completionNoteRequired ? '完成说明（必填）' : '完成说明（选填）'}
          rows={3}
          longest={2_000}
          placeholder="记录项目完成情况"
          value={note}
          disabled={busy}
          track={`${track}.textarea`}
          onChange={setNote}
        />
      )}
      <UnsentWords written={isStranded ? [note] : []} record={conditions} track={track} onForget={() => setNote('')} />
      <Notice tone="error" text={translate(error)} />
      <div className="tv-buttons">
        {!busy && (error || (!isArchived && !conditions?.canComplete)) && (
          <CommandButton text="重新核对完成条件" disabled={isReading} track={`${track}.load`} onPress={controller.refresh} />
        )}
        {!isArchived && conditions?.canComplete && (
          <CommandButton
            look="is-primary"
            text="完成并归档"
            busyText="正在归档…"
            isBusy={busy}
            disabled={isReading}
            track={`${track}.complete`}
            onPress={() => controller.complete(note, () => setNote(''))}
          />
        )}
      </div>
    </section>
  );
}
