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
  readonly name: string;
  /** What one should know before using it. */
  readonly note?: string;
  readonly desk: {
    getState(): SeenRecord<Data>;
    subscribe(listener: () => void): () => void;
  };
  /** It stands on the whole order, and the page says why that cannot be read. */
  readonly isWhole?: boolean;
  readonly readingText: string;
  readonly children: (data: Data) => ReactNode;
}

/** One matter of an order. What it shows stays while it is read again. */
export function OrderPanel<Data>({ name, note, desk, isWhole, readingText, children }: OrderPanelProps<Data>) {
  const { data, readError } = useController(desk);
  return (
    <section className="tv-panel" aria-label={name}>
      <header className="tv-panel-head">
        <h2>{name}</h2>
        {note && <small>{note}</small>}
      </header>
      {!isWhole && <Notice tone="error" text={readError} />}
      {data === undefined ? !readError && <p role="status">{readingText}</p> : children(data)}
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
