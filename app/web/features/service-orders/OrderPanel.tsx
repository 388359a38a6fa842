import type { ReactNode } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { FollowedNotice } from '#web/shared/ui/FollowedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

/** What the panels of an order share. */

export interface PanelState extends SeenRecord<unknown> {
  readonly busy?: string | undefined;
  readonly notice: string;
  readonly error: string;
  readonly moved?: 'unread' | 'unseen' | undefined;
}

interface OrderPanelProps<Data> {
  /** Where the page leads to when this is what comes next. */
  readonly id?: string;
  readonly name: string;
  /** What one should know before using it. */
  readonly note?: string;
  readonly desk: {
    getState(): SeenRecord<Data> & Pick<Partial<PanelState>, 'busy'>;
    subscribe(listener: () => void): () => void;
    refresh(): Promise<unknown>;
  };
  /** It stands on the whole order, and the page says why that cannot be read. */
  readonly isWhole?: boolean;
  readonly texts: { readonly reread: string; readonly reading: string };
  /** The panel's name in the element codes. */
  readonly track: string;
  readonly children: (data: Data) => ReactNode;
}

/** One matter of an order. What it shows stays while it is read again. */
export function OrderPanel<Data>({ id, name, note, desk, isWhole, texts, track, children }: OrderPanelProps<Data>) {
  const { data, isReading, readError, busy } = useController(desk);
  return (
    <section className="tv-panel" id={id} aria-label={name}>
      <header className="tv-panel-head">
        <h2>{name}</h2>
        <button
          className="tv-button is-link is-small"
          type="button"
          aria-busy={isReading}
          disabled={busy !== undefined}
          data-track={`${track}.refresh`}
          onClick={desk.refresh}
        >
          {texts.reread}
        </button>
        {note && <small>{note}</small>}
      </header>
      {!isWhole && <Notice tone="error" text={readError} />}
      {data === undefined ? !readError && <p role="status">{texts.reading}</p> : children(data)}
    </section>
  );
}

/** What became of the last action. */
export const PanelOutcome = ({ state: { notice, error } }: { readonly state: PanelState }) => (
  <>
    <FollowedNotice tone="success" text={notice} />
    <Notice tone="error" text={error} />
  </>
);

interface MovedNoticeProps {
  readonly state: PanelState;
  readonly texts: { readonly unread: string; readonly unseen: string; readonly adopt: string };
  readonly track: string;
  readonly onAdopt: () => void;
}

/** The order has moved on under what is being written. Nothing is sent until its writer has looked. */
export function MovedNotice({ state: { moved, busy }, texts, track, onAdopt }: MovedNoticeProps) {
  if (!moved) return null;
  return (
    <Notice tone="error" text={texts[moved]}>
      {moved === 'unseen' && (
        <button
          className="tv-button is-small"
          type="button"
          disabled={busy !== undefined}
          data-track={`${track}.adopt`}
          onClick={() => onAdopt()}
        >
          {texts.adopt}
        </button>
      )}
    </Notice>
  );
}
