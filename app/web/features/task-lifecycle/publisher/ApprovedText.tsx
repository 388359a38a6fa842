import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { textLimits } from './approvedRules.ts';

interface ApprovedTextProps {
  /** Which of the texts that may still be changed. */
  readonly text: keyof typeof textLimits;
  readonly label: string;
  /** For whoever does not see where the field stands. */
  readonly name?: string;
  /** Without them it is a single line. */
  readonly rows?: number | undefined;
  readonly value: string;
  readonly disabled: boolean;
  readonly track: string;
  readonly onChange: (text: string) => void;
}

/** A text of an approved task, which its publisher may change within its limit. */
export function ApprovedText({ text, label, name = label, rows, ...field }: ApprovedTextProps) {
  const translate = useTranslate();
  return rows ? (
    <TextArea label={label} name={name} rows={rows} longest={textLimits[text]} {...field} />
  ) : (
    <TextField title={label} aria-label={translate(name)} maxLength={textLimits[text]} {...field} />
  );
}
