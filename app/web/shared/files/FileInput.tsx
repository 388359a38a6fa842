import type { ComponentProps } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface FileInputProps extends Pick<ComponentProps<'input'>, 'ref' | 'accept' | 'disabled'> {
  readonly label: string;
  readonly track: string;
  readonly onPick: (files: readonly File[]) => unknown;
}

/** Picks files. It is hidden: a button beside it opens it by `ref.current?.click()`. */
export function FileInput({ label, track, onPick, ...input }: FileInputProps) {
  const translate = useTranslate();
  return (
    <input
      {...input}
      type="file"
      hidden
      multiple
      aria-label={translate(label)}
      data-track={track}
      onChange={({ target }) => {
        const files = [...(target.files ?? [])];
        // Otherwise picking the same file again would fire no change event.
        target.value = '';
        if (files.length > 0) onPick(files);
      }}
    />
  );
}
