import { useState } from 'react';
import type { AgencyApplication, AgencyProvince } from '#web/features/agency/agencyApi.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { toMainlandMobile } from '#web/shared/format/mainlandMobile.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { UnsentWords } from '#web/shared/ui/commandNotices.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { focusFault } from '#web/shared/ui/focusWhenIdle.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { type ApplicationForm, faultsOf, restoreForm, subjectLabels } from './applicationForm.ts';

interface ApplicationFieldsProps {
  readonly provinces: readonly AgencyProvince[];
  /** The account's own number. */
  readonly mobile: string;
  readonly isSending: boolean;
  readonly isReading: boolean;
  readonly error: string;
  readonly onEdit: () => void;
  readonly onSubmit: (form: ApplicationForm, onTaken: () => void) => unknown;
}

const track = 'pages/AgencyApplyPage';
const keptAs = 'agency-application';
const longestIntro = 500;
/** Whoever leaves one of the others empty may still come back to it. */
const missedWhenEmpty: readonly string[] = ['provinceCode', 'companyName'];

export function ApplicationFields({ provinces, mobile, isSending, isReading, error, onEdit, onSubmit }: ApplicationFieldsProps) {
  const translate = useTranslate();
  const [kept, keep, forget] = useKeptText(keptAs);
  const form = restoreForm(kept, mobile);
  const faults = faultsOf(form, provinces);
  /** The fields which the user takes for finished: now their faults are shown. */
  const [left, setLeft] = useState<readonly string[]>([]);

  const edit = (change: Partial<ApplicationForm>) => {
    keep(JSON.stringify({ ...form, ...change }));
    const edited = 'subjectType' in change ? ['companyName'] : Object.keys(change);
    setLeft(left.filter((field) => !edited.includes(field)));
    onEdit();
  };
  const errorOf = (name: keyof ApplicationForm) => (left.includes(name) ? faults.get(name) : undefined);
  const leave = (name: keyof ApplicationForm) => {
    if (form[name] || missedWhenEmpty.includes(name)) setLeft([...left, name]);
  };
  const fieldOf = (name: keyof ApplicationForm, clean = (text: string): string => text) => ({
    disabled: isSending,
    value: form[name],
    error: errorOf(name),
    onChange: (typed: string) => edit({ [name]: clean(typed) }),
    onBlur: () => leave(name),
  });

  return (
    <form
      className="tv-panels"
      noValidate
      onSubmit={(event) => event.preventDefault()}
      onKeyDown={({ key, nativeEvent, target, currentTarget }) => {
        if (key !== 'Enter' || nativeEvent.isComposing || !(target instanceof HTMLInputElement)) return;
        // Whoever presses Enter before all is filled in wants to know what is missing.
        setLeft([...faults.keys()]);
        focusFault(currentTarget);
        onSubmit(form, forget);
      }}
    >
      <div className="tv-panel">
        <TextField
          title="联系人姓名"
          required
          maxLength={32}
          placeholder="总部联系时称呼的人"
          track={`${track}.input`}
          {...fieldOf('contactName')}
        />
        <TextField
          title="联系电话"
          required
          inputMode="numeric"
          placeholder="11 位手机号"
          track={`${track}.input.2`}
          {...fieldOf('contactPhone', toMainlandMobile)}
        />
        <FormField title="意向省份" required error={errorOf('provinceCode')}>
          <select
            className="tv-select"
            disabled={isSending}
            value={form.provinceCode}
            aria-invalid={errorOf('provinceCode') !== undefined}
            data-track={`${track}.select`}
            onChange={({ target }) => edit({ provinceCode: target.value })}
            onBlur={() => leave('provinceCode')}
          >
            <option value="">{translate('请选择省份')}</option>
            {provinces.map(({ code, name }) => (
              <option key={code} value={code}>
                {name}
              </option>
            ))}
          </select>
        </FormField>
        <SubjectChoice chosen={form.subjectType} disabled={isSending} onChoose={(subjectType) => edit({ subjectType })} />
        {form.subjectType === 'company' && (
          <TextField
            title="企业名称"
            required
            maxLength={128}
            placeholder="与营业执照一致"
            track={`${track}.input.3`}
            {...fieldOf('companyName')}
          />
        )}
        <TextField
          title="微信号（选填）"
          maxLength={64}
          placeholder="方便总部加你微信沟通"
          track={`${track}.input.4`}
          {...fieldOf('wechat', (text) => text.trim())}
        />
        <TextArea
          label="资源与优势说明（选填）"
          rows={5}
          longest={longestIntro}
          placeholder="本地团队、线下服务能力、行业资源等"
          disabled={isSending}
          value={form.intro}
          track={`${track}.textarea`}
          onChange={(intro) => edit({ intro })}
        />
        <Notice tone="error" text={translate(error)} />
        <div className="tv-formfoot">
          <p className="tv-hint">{faults.size > 0 && `还有 ${faults.size} 项待填写`}</p>
          <CommandButton
            look="is-primary"
            text="提交申请"
            busyText="正在提交…"
            isBusy={isSending}
            disabled={isReading || faults.size > 0}
            track={`${track}.button`}
            onPress={() => onSubmit(form, forget)}
          />
        </div>
      </div>
    </form>
  );
}

interface UnsentApplicationProps {
  /** The one that another window has sent. */
  readonly application: AgencyApplication;
  readonly mobile: string;
}

/** What was being written when another window applied. A phone number that nobody has touched is that of the account. */
export function UnsentApplication({ application, mobile }: UnsentApplicationProps) {
  const [kept, keep] = useKeptText(keptAs);
  const { contactName, contactPhone, companyName, wechat, intro } = restoreForm(kept, mobile);
  const written = [contactName, contactPhone, companyName, wechat, intro];
  return <UnsentWords written={written} record={[application, mobile]} track={track} onForget={() => keep('')} />;
}

interface SubjectChoiceProps {
  readonly chosen: ApplicationForm['subjectType'];
  readonly disabled: boolean;
  readonly onChoose: (subjectType: ApplicationForm['subjectType']) => void;
}

function SubjectChoice({ chosen, disabled, onChoose }: SubjectChoiceProps) {
  const translate = useTranslate();
  return (
    <FormField title="主体类型" isGroup>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is no flex container in every browser. */}
      <div className="tv-choice" role="group" aria-label={translate('主体类型')}>
        {(['personal', 'company'] as const).map((subjectType) => (
          <button
            key={subjectType}
            type="button"
            disabled={disabled}
            aria-pressed={chosen === subjectType}
            data-track={`${track}.setSubjectType`}
            onClick={() => onChoose(subjectType)}
          >
            {translate(subjectLabels[subjectType])}
          </button>
        ))}
      </div>
    </FormField>
  );
}
