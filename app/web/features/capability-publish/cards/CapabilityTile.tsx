import { ArrowRight } from 'lucide-react';
import {
  type CapabilityCard,
  capabilityManageFlags,
  capabilityNote,
  capabilityTermsMissing,
} from '#web/features/capability-publish/capabilityCard.ts';
import { clampText, moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { cardCommand, type ManageActionKey, manageActions } from './cardController.ts';

interface CapabilityTileProps {
  readonly card: CapabilityCard;
  /** The name of what runs, with whichever card. */
  readonly busy: string;
  readonly onOpen: () => void;
  readonly onManage: (key: ManageActionKey) => void;
}

const standingTones = new Map([
  ['已发布', 'is-success'],
  ['审核通过 · 待发布', 'is-warning'],
  ['人工审核中', 'is-info'],
  ['审核驳回', 'is-error'],
]);

const track = 'pages/CapabilitiesPage';

/** One of the user's own cards, with what can be done with it now. */
export function CapabilityTile({ card, busy, onOpen, onManage }: CapabilityTileProps) {
  const translate = useTranslate();
  const { id, name, standing, answerMinutes, rejectReason } = card;
  const isOpening = busy === cardCommand('open', id);
  const note = capabilityNote(card);
  return (
    <article className="tv-card is-open capability-card" aria-busy={busy.endsWith(` ${id}`)}>
      <header>
        <span className={`tv-tag ${standingTones.get(standing) ?? ''}`}>{translate(standing)}</span>
        <h2>
          <button
            type="button"
            className="capability-card-title"
            title={translate('打开这张能力卡的编辑会话')}
            disabled={busy !== '' || !id}
            data-track={`${track}.openCard`}
            onClick={onOpen}
          >
            {name}
          </button>
        </h2>
      </header>
      <p className="tv-clamp">{clampText(card.description, '服务端未返回能力描述。')}</p>
      <Facts
        items={[
          { label: '参考价格', value: moneyText(card.price, '价格面议') },
          { label: '响应 SLA', value: answerMinutes ? `${answerMinutes} 分钟` : '未设置' },
          { label: '质量分', value: card.quality || '—' },
        ]}
      />
      {rejectReason && <p className="tv-error">{`驳回原因：${rejectReason}`}</p>}
      {note && <p className="tv-hint">{translate(note)}</p>}
      {id && capabilityTermsMissing(card) && (
        <p className="tv-error">
          {translate('补充服务条款后买家才能预约。这张卡还没有通过审核的服务条款，买家暂时不能下单。')}
          <ManageButton look="is-link" text="补充服务条款" act="revise" card={card} busy={busy} onPress={onManage} />
        </p>
      )}
      <footer>
        {isOpening ? (
          <span>
            <i className="tv-spinner" aria-hidden />
            {translate('正在打开编辑会话…')}
          </span>
        ) : (
          <span>
            {translate('打开编辑会话')}
            <ArrowRight className="tv-icon is-small" aria-hidden />
          </span>
        )}
        {id && <ManageButtons card={card} busy={busy} onPress={onManage} />}
      </footer>
    </article>
  );
}

interface ManageProps {
  readonly card: CapabilityCard;
  readonly busy: string;
  readonly onPress: (key: ManageActionKey) => void;
}

function ManageButtons(manage: ManageProps) {
  const { card } = manage;
  const flags = capabilityManageFlags(card);
  const offered = (Object.keys(manageActions) as ManageActionKey[]).filter((key) => flags[manageActions[key].offeredBy]);
  if (offered.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would ask for a form.
    <div className="tv-buttons" role="group" aria-label={`${card.name} 管理动作`}>
      {offered.map((key) => (
        <ManageButton
          key={key}
          look={'isDanger' in manageActions[key] ? 'is-danger' : ''}
          text={manageActions[key].label}
          act={key}
          {...manage}
        />
      ))}
    </div>
  );
}

interface ManageButtonProps extends ManageProps {
  readonly look: string;
  readonly text: string;
  readonly act: ManageActionKey;
}

const ManageButton = ({ look, text, act, card, busy, onPress }: ManageButtonProps) => (
  <CommandButton
    look={`is-small ${look}`}
    text={text}
    busyText={text}
    isBusy={busy === cardCommand(act, card.id)}
    disabled={busy !== ''}
    track={`${track}.${act}`}
    onPress={() => onPress(act)}
  />
);
