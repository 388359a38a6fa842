import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface CheckFieldProps {
  readonly label: string;
  /** The name for screen readers, where the label alone does not tell what it is. */
  readonly name?: string;
  /** Looks like a switch, for what is on or off. */
  readonly isSwitch?: boolean;
  readonly checked: boolean;
  readonly disabled?: boolean;
  readonly track: string;
  readonly onChange: (checked: boolean) => void;
}

/** Yes or no, for a form that is sent as a whole. */
export function CheckField({ label, name = '', isSwitch, checked, disabled, track, onChange }: CheckFieldProps) {
  const translate = useTranslate();
  return (
    <label className="tv-check">
      <input
        className={isSwitch ? 'tv-switch' : undefined}
        type="checkbox"
        role={isSwitch ? 'switch' : undefined}
        aria-label={translate(name) || undefined}
        checked={checked}
        disabled={disabled}
        data-track={track}
        onChange={({ target }) => onChange(target.checked)}
      />
      <span>{translate(label)}</span>
    </label>
  );
}

/** What is chosen of a list of boxes, in the order in which it was ticked. */
export const withChoice = (chosen: readonly string[], choice: string, isChosen: boolean): readonly string[] => [
  ...chosen.filter((other) => other !== choice),
  ...(isChosen ? [choice] : []),
];
