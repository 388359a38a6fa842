import { Fragment } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface AiPublishChoiceProps {
  readonly prompt: string;
  /** Of what the choices were made for. */
  readonly version: string;
  readonly choices: readonly PublishChoice[];
  /** `answers` stand below a bubble, in a `TalkMessage`. `roads` stand side by side, in a `tv-panel`. */
  readonly look?: 'answers' | 'roads';
  readonly disabled?: boolean;
}

export interface PublishChoice {
  readonly id: string;
  /** Of a road, what follows the colon explains it. */
  readonly label: string;
  /** The one that holds now. */
  readonly isChosen?: boolean;
  readonly select: () => unknown;
}

/** A question of the assistant's with its answers. */
export function AiPublishChoice({ prompt, version, choices, look = 'answers', disabled = false }: AiPublishChoiceProps) {
  const translate = useTranslate();
  const areRoads = look === 'roads';
  return (
    // With another version come other buttons: a press that began on the old ones ends nowhere.
    <Fragment key={version}>
      <p className={areRoads ? undefined : 'tv-bubble'}>{translate(prompt)}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame. */}
      <div className={areRoads ? 'tv-choice is-wide' : 'tv-buttons'} role="group" aria-label={translate(prompt)}>
        {choices.map(({ id, label, isChosen, select }) => (
          <button
            key={id}
            className={areRoads ? undefined : 'tv-button is-small is-soft'}
            type="button"
            aria-pressed={isChosen}
            disabled={disabled}
            data-track="features/ai-publish/AiPublishMessages.select"
            onClick={select}
          >
            {areRoads ? <Road label={translate(label)} /> : translate(label)}
          </button>
        ))}
      </div>
    </Fragment>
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
