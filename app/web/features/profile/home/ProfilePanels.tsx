/*
 * Draws the panels of the personal centre: lists of ways to other pages, the latest practice and
 * the theme with the language choice. Each one is drawn from its props and keeps no state of its
 * own. The account overview and the appearance come in from the caller, so loading and failure
 * show here through the values alone. Texts pass through the translate function at the place where
 * they are drawn.
 */
import { ChevronRight } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Link } from 'react-router';
import type { Appearance } from '#web/shared/appearance/appearance.ts';
import { findPalette } from '#web/shared/appearance/palettes.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LanguageSelect } from '#web/shared/i18n/LanguageSelect.tsx';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { AccountOverview } from './accountOverview.ts';
import type { ProfileEntry } from './profileMenuEntries.ts';

/**
 * The text is the untranslated wording, since MoreLink translates it itself. Handing in a
 * translated one would send it through translation twice.
 */
interface MoreLinkProps {
  readonly text: string;
  readonly to: string;
}

/** Leads from a panel to all that it shows a part of. */
export function MoreLink({ text, to }: MoreLinkProps) {
  const translate = useTranslate();
  return (
    <Link className="tv-button is-link is-small" to={to} data-track="pages/ProfileHome.Link.3">
      {translate(text)}
    </Link>
  );
}

/**
 * Takes whatever Panel takes besides the entries and hands it on unchanged. The title serves as
 * the React key, so no two entries of one list may share it.
 */
export function EntryPanel({ entries, ...panel }: ComponentProps<typeof Panel> & { readonly entries: readonly ProfileEntry[] }) {
  const translate = useTranslate();
  // Goes along as link state, so that the opened page can tell from where it was reached.
  const opener = useOpenerState();
  return (
    <Panel {...panel}>
      <div className="tv-entries">
        {entries.map(({ title, description, to, Icon }) => (
          <Link key={title} className="tv-row" to={to} state={opener} data-track="pages/ProfileHome.openEntry">
            <Icon className="tv-icon" aria-hidden />
            <span className="tv-row-main">
              <strong>{translate(title)}</strong>
              <small>{translate(description)}</small>
            </span>
            <span className="tv-row-end">
              <ChevronRight className="tv-icon is-small" aria-hidden />
            </span>
          </Link>
        ))}
      </div>
    </Panel>
  );
}

export function PracticePanel({ overview }: { readonly overview: AccountOverview | undefined }) {
  const translate = useTranslate();
  // An overview that is still undefined becomes an empty list without a failure. So the error
  // notice stays blank during the first reading.
  const { practice = [], isPartial = false } = overview ?? {};
  // Shown while the list is empty. The order matters: without an overview isPartial is false too,
  // and asking for it first would call an account empty that is still being read.
  const title = !overview ? '正在读取…' : isPartial ? '履历暂不可用' : '暂无实践记录';
  return (
    <Panel title="实践履历" text="记录你参与的协作与交付" aside={<MoreLink text="全部履历" to="/me/practice" />}>
      <Notice tone="error" text={isPartial ? translate('部分资料读取失败，请刷新重试') : ''} />
      {practice.length > 0 ? (
        <ul className="tv-rows">
          {practice.map(({ id, title, time }) => (
            <li key={id} className="tv-row">
              <span className="tv-row-main">{title}</span>
              <time className="tv-row-end">{time}</time>
            </li>
          ))}
        </ul>
      ) : (
        <div className="tv-empty">
          <h3>{translate(title)}</h3>
          <p>{translate('参与任务并完成交付后，在这里查看实践历程。')}</p>
          <Link className="tv-button" to="/tasks" data-track="pages/ProfileHome.Link.4">
            {translate('浏览任务')}
          </Link>
        </div>
      )}
    </Panel>
  );
}

export function ThemePanel({ appearance }: { readonly appearance: Appearance }) {
  const translate = useTranslate();
  // Name, id and colours all come from the palette that was found, so they agree with each other.
  // The colours serve as React keys, so a palette must not hold the same one twice.
  const { id, name, colors } = findPalette(appearance.id);
  return (
    <Panel title="界面主题" text="选择你喜欢的配色">
      <Link className="tv-row" to="/profile/themes" aria-label={translate('选择界面主题')} data-track="pages/ProfileHome.Link.5">
        <span className="tv-swatch">
          {colors.map((color) => (
            <i key={color} style={{ background: color }} />
          ))}
        </span>
        <span className="tv-row-main">
          <strong>{translate(name)}</strong>
          <small>{`${translate('当前主题 ·')} ${id}`}</small>
        </span>
        <span className="tv-row-end">
          <ChevronRight className="tv-icon is-small" aria-hidden />
        </span>
      </Link>
      <LanguageSelect isField />
    </Panel>
  );
}
