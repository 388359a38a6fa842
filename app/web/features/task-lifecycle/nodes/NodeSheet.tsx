import type { ReactNode } from 'react';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import './NodeSheet.css';

interface NodeSheetProps {
  readonly position: number;
  readonly title: string;
  /** Who or what does the work, and how far it is. */
  readonly subtitle: string;
  readonly output: string;
  /** Missing where no money is involved. */
  readonly amount: string | undefined;
  readonly timeRequirement: string;
  /** The nodes that come first. */
  readonly dependsOn: string;
  readonly actions?: ReactNode;
  readonly children?: ReactNode;
}

/** What the buttons of a node are about: their names are alike for all nodes. */
export const nodeTitleId = (position: number): string => `task-node-${position}`;

/** One node of a task, planned or published. */
export function NodeSheet({ position, title, subtitle, output, amount, timeRequirement, ...rest }: NodeSheetProps) {
  const translate = useTranslate();
  const facts = [
    ...(amount === undefined ? [] : [{ label: '节点金额', value: moneyText(amount) }]),
    { label: '时间要求', value: timeRequirement || translate('未设置') },
  ];
  return (
    <article className="tv-panel task-node">
      <b>{position}</b>
      <div>
        <h4 id={nodeTitleId(position)}>{title || `节点 ${position}`}</h4>
        <small>{subtitle}</small>
        <p>{output}</p>
        <Facts items={facts} look="is-inline" />
        {rest.dependsOn && <p className="tv-hint">{translate('前置节点：') + rest.dependsOn}</p>}
        {rest.children}
      </div>
      {rest.actions && <div className="task-node-actions">{rest.actions}</div>}
    </article>
  );
}
