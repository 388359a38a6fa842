import { Download, FileText } from 'lucide-react';
import { createControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { safeDownloadName, shownFileName } from '#web/shared/files/attachments.ts';
import { saveBytes } from '#web/shared/files/saveBytes.ts';

type FileSaver = ReturnType<typeof createFileSaver>;

/** Saves one file after the other. `stop` drops the one that is on its way. */
export function createFileSaver() {
  const frame = createControllerFrame({ initial: { running: '', error: '' } });
  const { set } = frame;
  const perform = createOperations(frame.run, {
    setRunning: (isRunning) => !isRunning && set({ running: '' }),
    setError: (error) => set({ error }),
  });
  return {
    getState: frame.getState,
    subscribe: frame.subscribe,
    stop() {
      frame.stop();
      set({ running: '' });
    },
    save: (name: string, load: (signal: AbortSignal) => Promise<Blob>, fallback: string) =>
      perform(async (signal, alive) => {
        set({ running: name });
        const bytes = await load(signal);
        if (alive()) saveBytes(bytes, safeDownloadName(name));
      }, fallback),
  };
}

interface FileRowProps {
  readonly saver: FileSaver;
  readonly name: string;
  readonly detail?: string;
  /** What the button does, and what it says meanwhile. */
  readonly texts: { readonly save: string; readonly saving: string; readonly failed: string };
  readonly track: string;
  readonly load: (signal: AbortSignal) => Promise<Blob>;
}

/** A file of an order that only its two sides may read. */
export function FileRow({ saver, name, detail, texts, track, load }: FileRowProps) {
  const { running } = useController(saver);
  const isRunning = running === name;
  return (
    <li className="tv-row">
      <FileText className="tv-icon" aria-hidden />
      <div className="tv-row-main">
        <strong>{shownFileName(name)}</strong>
        {detail && <small>{detail}</small>}
      </div>
      <button
        className="tv-button is-small"
        type="button"
        aria-label={isRunning ? texts.saving : `${texts.save} ${shownFileName(name)}`}
        aria-busy={isRunning}
        disabled={running !== ''}
        data-track={track}
        onClick={() => saver.save(name, load, texts.failed)}
      >
        {isRunning ? <span className="tv-spinner" aria-hidden /> : <Download className="tv-icon is-small" aria-hidden />}
        {isRunning ? texts.saving : '下载'}
      </button>
    </li>
  );
}
