import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';

/** Sizes in pixels. */
export const paneLimits = {
  list: { min: 240, max: 520 },
  details: { min: 220, max: 480 },
  chat: { min: 320 },
} as const;

export const composerLimits = { textMin: 48, messagesMin: 160, max: 520 } as const;

export interface PaneWidths {
  readonly list: number;
  readonly details: number;
}

export const clamp = (value: number, { min, max }: { readonly min: number; readonly max: number }): number =>
  Math.max(min, Math.min(max, value));

export const storedPaneWidths = storedRecord('local', 'telvaro-message-pane-widths-v1', (value): PaneWidths | undefined => {
  const { list, details } = recordOrEmpty(value);
  return isSize(list) && isSize(details) ? { list: clamp(list, paneLimits.list), details: clamp(details, paneLimits.details) } : undefined;
});

export const storedComposerHeight = storedRecord('local', 'telvaro-message-composer-height-v1', (value) =>
  isSize(value) && value > 0 ? Math.min(value, composerLimits.max) : undefined,
);

/** What the panes have to share, in pixels. */
export interface PaneRoom {
  readonly width: number;
  readonly gap: number;
  readonly chatMin: number;
  /** The details stand beside the chat, not over it. */
  readonly docked: boolean;
}

/** How wide the panes are and may be. The chat keeps its least width; what is missing then is taken from both others alike. */
export function fitPaneWidths(chosen: PaneWidths, { width, gap, chatMin, docked }: PaneRoom) {
  const { list: listLimits, details: detailsLimits } = paneLimits;
  const available = Math.max(0, width - chatMin - gap * (docked ? 2 : 1));
  let list = clamp(chosen.list, listLimits);
  let details = clamp(chosen.details, detailsLimits);
  if (docked) {
    const slack = list - listLimits.min + details - detailsLimits.min;
    const share = slack > 0 ? Math.min(1, Math.max(0, list + details - available) / slack) : 0;
    list -= (list - listLimits.min) * share;
    details -= (details - detailsLimits.min) * share;
  } else {
    list = Math.min(list, Math.max(listLimits.min, available));
  }
  return {
    list: { size: list, min: listLimits.min, max: clamp(available - (docked ? details : 0), listLimits) },
    details: { size: details, min: detailsLimits.min, max: clamp(available - list, detailsLimits) },
  };
}

const isSize = (value: unknown): value is number => Number.isFinite(value);

/**
 * How high the composer is and may be: `overhead` is what it needs beside its text, `available` the height that it
 * shares with the messages, `textHeight` what its text takes by default.
 */
export function composerHeight(chosen: number | undefined, overhead: number, available: number, textHeight = 0) {
  const { textMin, messagesMin, max: most } = composerLimits;
  const base = Math.max(0, overhead);
  const min = Math.ceil(base + textMin);
  const max = Math.max(min, Math.min(most, Math.floor(available - messagesMin)));
  return { min, max, height: clamp(chosen ?? Math.ceil(base + Math.max(textMin, textHeight)), { min, max }) };
}
