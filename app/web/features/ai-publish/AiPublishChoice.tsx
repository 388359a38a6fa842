import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ignoringDoubleClicks } from '#web/shared/ui/ignoringDoubleClicks.ts';

interface AiPublishChoiceProps {
  readonly prompt: string;
  /** Of what the choices were made for. */
  readonly version: string;
  readonly choices: readonly PublishChoice[];
  /** `answers` stand below a bubble, in a `TalkMessage`. `roads` stand side by side, in a `tv-panel`. `decision` ends the `tv-panels` that it is about, in a `tv-panel tv-formfoot`. */
  readonly look?: keyof typeof looks;
  readonly disabled?: boolean;
  /** Other ways on, before the choices. */
  readonly children?: ReactNode;
}

export interface PublishChoice {
  readonly id: string;
  /** Of a road, what follows the colon explains it. */
  readonly label: string;
  /** The one that holds now. */
  readonly isChosen?: boolean;
  /** Of a decision, the one that leads on. */
  readonly isMain?: boolean;
  readonly select: () => unknown;
}

const looks = {
  answers: { prompt: 'tv-bubble', group: 'tv-buttons', button: 'tv-button is-small is-soft' },
  roads: { prompt: undefined, group: 'tv-choice is-wide', button: undefined },
  decision: { prompt: 'tv-hint', group: 'tv-buttons', button: 'tv-button' },
};

/** A question of the assistant's with its answers. In a talk one hears it as what was said, in a panel as what comes next. */
export function AiPublishChoice({ prompt, version, choices, look = 'answers', disabled = false, children }: AiPublishChoiceProps) {
  const translate = useTranslate();
  const classes = looks[look];
  return (
    <>
      <p className={classes.prompt} role={look === 'answers' ? undefined : 'status'}>
        {translate(prompt)}
      </p>
      {/* With another version come other buttons: a press that began on the old ones ends nowhere. */}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame. */}
      <div key={version} className={classes.group} role="group" aria-label={translate(prompt)}>
        {children}
        {choices.map(({ id, label, isChosen, isMain, select }) => (
          <button
            key={id}
            className={isMain ? `${classes.button} is-primary` : classes.button}
            type="button"
            aria-pressed={isChosen}
            disabled={disabled}
            data-track="features/ai-publish/AiPublishMessages.select"
            onClick={ignoringDoubleClicks(select)}
          >
            {look === 'roads' ? <Road label={translate(label)} /> : translate(label)}
          </button>
        ))}
      </div>
    </>
  );
}

function Road({ label }: { readonly label: string }) {
  const [, name = '', note] = /^([^：]*：?)(.*)$/s.exec(label) ?? [];
  return (
    <>
      <strong>{name}</strong>
      {note && <small>{note}</small>}
    </>
  );
}
