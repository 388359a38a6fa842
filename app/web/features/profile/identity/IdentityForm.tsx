/*
 * Draws the form for name and identity number and hands a complete claim to its parent. The parent
 * owns the typed entries: each change goes up through onType as a new record and comes back as a
 * prop. The table of fields holds what differs between the two inputs, and the same validity
 * checks decide the shown faults, the count of what is missing and whether submitting is possible.
 */
import type { FormEvent, KeyboardEvent, ReactNode } from 'react';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusFault } from '#web/shared/ui/focusWhenIdle.ts';
import { TextField } from '#web/shared/ui/TextField.tsx';
import type { IdentityClaim } from './identityApi.ts';
import { idCardValid, isValidRealName } from './identityNumber.ts';

const fields = {
  realName: {
    label: '真实姓名',
    length: 16,
    // Kept exactly as typed. Blanks around a name do not make it invalid.
    read: (typed: string) => typed,
    placeholder: '与身份证一致',
    isValid: isValidRealName,
    fault: '请填写与身份证一致的中文姓名（2–16 个字）。',
    track: 'pages/IdentityVerifyPage.input',
  },
  idCard: {
    label: '身份证号',
    /** With the blanks of one that was copied. */
    length: 30,
    // Blanks go before the cut to 18 characters. A copied "110105 19491231 002x" has 20 characters
    // and becomes "11010519491231002X"; cutting first would lose its end.
    read: (typed: string) => typed.replace(/\s/g, '').toUpperCase().slice(0, 18),
    placeholder: '18 位身份证号',
    // Hands on the text alone, because idCardValid also accepts a date as its second argument.
    isValid: (text: string) => idCardValid(text),
    fault: '身份证号格式、出生日期或校验位不正确，请核对。',
    track: 'pages/IdentityVerifyPage.input.2',
  },
} as const;

type FieldName = keyof typeof fields;

interface Entry {
  readonly text: string;
  /** The user takes it for finished: now its faults are shown. */
  readonly isLeft: boolean;
}

/**
 * Follows the keys of the table, so a further field there must also get an entry in nothingTyped.
 */
export type TypedIdentity = Readonly<Record<FieldName, Entry>>;

const emptyEntry: Entry = { text: '', isLeft: false };
/**
 * Both names share one object. That works because entries are replaced by copies, not changed in
 * place.
 */
export const nothingTyped: TypedIdentity = { realName: emptyEntry, idCard: emptyEntry };

interface IdentityFormProps {
  readonly typed: TypedIdentity;
  readonly isVerifying: boolean;
  /** The service can check nobody at the moment. */
  readonly isClosed: boolean;
  readonly onType: (typed: TypedIdentity) => void;
  readonly onSubmit: (claim: IdentityClaim) => void;
  /** Stands before the submit button. */
  readonly children: ReactNode;
}

export function IdentityForm({ typed, isVerifying, isClosed, onType, onSubmit, children }: IdentityFormProps) {
  const isDisabled = isVerifying || isClosed;
  const { realName, idCard } = typed;
  // Counts fields that are not valid, from 0 to 2, so a wrong entry counts like an empty one. A
  // good name with 17 digits gives 1.
  const missing = Number(!fields.realName.isValid(realName.text)) + Number(!fields.idCard.isValid(idCard.text));
  const canSubmit = !isDisabled && missing === 0;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!canSubmit) return;
    // A new object, so that erasing it afterwards leaves the typed entries alone. The receiver
    // must copy what it needs before onSubmit returns.
    const claim = { realName: realName.text, idCard: idCard.text };
    onSubmit(claim);
    // Whoever still holds it has no use for it.
    claim.realName = claim.idCard = '';
  };
  const field = (name: FieldName) => (
    <IdentityField name={name} entry={typed[name]} disabled={isDisabled} onChange={(entry) => onType({ ...typed, [name]: entry })} />
  );
  /** Enter submits only what is complete. Whoever presses it before wants to know what is missing. */
  const tellFaults = ({ key, nativeEvent, target, currentTarget }: KeyboardEvent<HTMLFormElement>) => {
    // Enter that confirms a word in an input method is left alone, and so is Enter on a button. A
    // complete form goes on to the ordinary submit.
    if (key !== 'Enter' || nativeEvent.isComposing || !(target instanceof HTMLInputElement) || canSubmit) return;
    // Both entries change in one call. Two calls would each start from the same typed record, and
    // the second would undo the first.
    onType({ realName: { ...realName, isLeft: true }, idCard: { ...idCard, isLeft: true } });
    focusFault(currentTarget);
  };
  return (
    <form className="tv-panels" onSubmit={submit} onKeyDown={tellFaults} noValidate>
      <div className="tv-panel">
        {field('realName')}
        {field('idCard')}
        <div className="tv-formfoot">
          <p className="tv-hint">{!isDisabled && missing > 0 && `还有 ${missing} 项待填写`}</p>
          {children}
          <CommandButton
            look="is-primary"
            text="提交认证"
            busyText="正在核验…"
            isBusy={isVerifying}
            disabled={!canSubmit}
            track="pages/IdentityVerifyPage.button.4"
          />
        </div>
      </div>
    </form>
  );
}

interface IdentityFieldProps {
  readonly name: FieldName;
  readonly entry: Entry;
  readonly disabled: boolean;
  readonly onChange: (entry: Entry) => void;
}

/**
 * A fault needs both a left field and an invalid text. Typing keeps isLeft, so the fault goes as
 * soon as the text is right and returns at once if it is spoilt again.
 */
function IdentityField({ name, entry, disabled, onChange }: IdentityFieldProps) {
  const { label, length, read, placeholder, isValid, fault, track } = fields[name];
  return (
    <TextField
      title={label}
      required
      maxLength={length}
      autoComplete="off"
      spellCheck={false}
      placeholder={placeholder}
      value={entry.text}
      disabled={disabled}
      error={entry.isLeft && !isValid(entry.text) ? fault : undefined}
      track={track}
      onChange={(typed) => onChange({ ...entry, text: read(typed) })}
      // Sending locks the field that has the focus, which is no leaving.
      onBlur={({ target }) => target.disabled || onChange({ ...entry, isLeft: true })}
    />
  );
}
