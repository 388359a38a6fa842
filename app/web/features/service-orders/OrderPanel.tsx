import type { ReactNode } from 'react';
import { type ControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import type { TwoSidedState } from '#web/shared/commands/twoSidedController.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

/** What the panels of an order share. */

type PanelState = Pick<TwoSidedState<unknown, unknown, string>, 'busy' | 'notice' | 'error' | 'moved'>;

interface OrderPanelProps<Data> {
  readonly name: string;
  /** What one should know before using it. */
  readonly note?: string;
  readonly controller: Pick<ControllerFrame<SeenRecord<Data>>, 'getState' | 'subscribe'>;
  /** It stands on the whole order, and the page says why that cannot be read. */
  readonly isWhole?: boolean;
  readonly readingText: string;
  readonly children: (data: Data) => ReactNode;
}

/** One matter of an order. What it shows stays while it is read again. */
export function OrderPanel<Data>({ name, note, controller, isWhole, readingText, children }: OrderPanelProps<Data>) {
  const { data, readError } = useController(controller);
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

/** What became of the last action. Its button may stand in the head of the page, out of sight of this. */
export const PanelOutcome = ({ state: { notice, error } }: { readonly state: PanelState }) => (
  <>
    <FocusedNotice tone="success" text={notice} />
    <FocusedNotice tone="error" text={error} />
  </>
);

interface PanelActionProps<Name extends string> {
  readonly controller: Pick<ControllerFrame<PanelState>, 'getState' | 'subscribe'> & {
    missing(name: Name): string;
    perform(name: Name): Promise<boolean>;
  };
  readonly name: Name;
  readonly text: string;
  readonly look?: string;
  readonly track: string;
}

/** The button of an action. While one runs all others wait, and so they do until everything is there and has been looked at. */
export function PanelAction<Name extends string>({ controller, name, text, look, track }: PanelActionProps<Name>) {
  const { busy, moved } = useController(controller);
  return (
    <CommandButton
      look={look}
      text={text}
      isBusy={busy === name}
      disabled={busy !== undefined || moved !== undefined || controller.missing(name) !== ''}
      track={`${track}.${name}`}
      onPress={() => controller.perform(name)}
    />
  );
}

/** The same under what is written for it, with what is still missing there. */
export const PanelFoot = <Name extends string>(action: PanelActionProps<Name>) => (
  <div className="tv-formfoot">
    <p className="tv-hint" role="status">
      {action.controller.missing(action.name)}
    </p>
    <PanelAction {...action} />
  </div>
);

const movedTexts = {
  unread: '版本冲突，请先刷新订单状态。',
  unseen: '订单或交付版本已变化，请核对后继续。',
  adopt: '已核对最新订单与交付版本',
};

interface MovedNoticeProps {
  readonly state: PanelState;
  readonly texts?: typeof movedTexts;
  readonly track: string;
  readonly onAdopt: () => void;
}

/** The order has moved on under what is being written. Nothing is sent until its writer has looked. */
export function MovedNotice({ state: { moved, busy }, texts = movedTexts, track, onAdopt }: MovedNoticeProps) {
  if (!moved) return null;
  return (
    <Notice tone="error" text={texts[moved]}>
      {moved === 'unseen' && (
        <CommandButton look="is-small" text={texts.adopt} disabled={busy !== undefined} track={`${track}.adopt`} onPress={onAdopt} />
      )}
    </Notice>
  );
}
