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
