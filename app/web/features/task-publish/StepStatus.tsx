import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** What became of the last step, beside the buttons: there it is seen, and nothing moves when it comes and goes. */
export function StepStatus({ text, error = '' }: { readonly text: string; readonly error?: string }) {
  const translate = useTranslate();
  return (
    <div>
      <p className="tv-hint" role="status">
        {!error && translate(text)}
      </p>
      {error && (
        <p className="tv-error" role="alert">
          {translate(error)}
        </p>
      )}
    </div>
  );
}
