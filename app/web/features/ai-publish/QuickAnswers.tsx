import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { DynamicChip } from './publishGuidance.ts';

interface QuickAnswersProps {
  readonly answers: readonly DynamicChip[];
  /** What can be sent as it is, and what the user goes on writing with. */
  readonly onPick: (words: string, immediate: boolean) => unknown;
  readonly disabled?: boolean;
  /** Nothing may be sent at once now. What the user goes on writing with can still be picked. */
  readonly onlyForComposer?: boolean;
  readonly track: string;
}

/** Words that need not be typed, below what the assistant has asked. */
export function QuickAnswers({ answers, onPick, disabled = false, onlyForComposer = false, track }: QuickAnswersProps) {
  return (
    <div className="tv-buttons">
      {answers.map(({ id, label, value, immediate }) => (
        <CommandButton
          key={id}
          look="is-small is-soft"
          text={label}
          disabled={disabled || (immediate && onlyForComposer)}
          track={track}
          onPress={() => onPick(value, immediate)}
        />
      ))}
    </div>
  );
}
