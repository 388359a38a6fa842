import { useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from './Notice.tsx';

interface KeptEditsProps<Fields extends object> {
  /** What the user has changed of the record, as `useKeptFields` keeps it. */
  readonly edits: Partial<Fields>;
  readonly saved: Fields;
  /** The fields, as the page calls them. */
  readonly names: readonly (readonly [name: keyof Fields, text: string])[];
  readonly track: string;
  /** Gets the edits that stay: those of this visit. */
  readonly onForget: (left: Partial<Fields>) => void;
}

/** Names the fields that were changed at an earlier visit and never saved. Otherwise the next save would publish them unseen. */
export function KeptEdits<Fields extends object>({ edits, saved, names, track, onForget }: KeptEditsProps<Fields>) {
  const translate = useTranslate();
  const [kept] = useState(edits);
  const found = names.filter(([name]) => name in kept && edits[name] === kept[name] && edits[name] !== saved[name]);
  const list = found.map(([, text]) => translate(text)).join('、');
  const drop = () => {
    const left = { ...edits };
    for (const [name] of found) delete left[name];
    onForget(left);
  };
  return (
    <Notice tone="warning" text={list && `${translate('上次修改后没有保存：')}${list}`}>
      <button className="tv-button is-small" type="button" data-track={track} onClick={drop}>
        {translate('放弃这些修改')}
      </button>
    </Notice>
  );
}
