/*
 * Draws the parts that pages about an appointment share: the agreed terms of a service and the
 * line of steps. The terms panel turns its lists into columns and hands each to the list of ticks,
 * which can also be used alone. The stepper leaves the choice of steps to the progress rules and
 * only frames them. Both the panel and the stepper draw nothing when there is nothing to tell.
 */
import { Check, X } from 'lucide-react';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { StepList } from '#web/shared/ui/StepList.tsx';
import { type AppointmentCourse, appointmentProgressSteps } from './appointmentProgress.ts';
import { deliveryDaysText, revisionLimitText, type ServiceTerms } from './serviceTerms.ts';

/** What every page about an appointment shows the same way. */

interface ServiceTermsPanelProps {
  /**
   * Undefined renders no panel at all, so a page can pass its terms on before it has them.
   */
  readonly terms: ServiceTerms | undefined;
  readonly eyebrow: string;
  readonly title: string;
  /** Also tells how many revisions are used. */
  readonly withUsed?: boolean;
  readonly footnote?: string;
}

export function ServiceTermsPanel({ terms, eyebrow, title, withUsed, footnote }: ServiceTermsPanelProps) {
  const translate = useTranslate();
  if (!terms) return null;
  // Empty lists are dropped here, so no heading stands without items. When all four are empty, the
  // hint about the group chat takes their place.
  const lists = [
    { name: '交付物', items: terms.deliverables },
    { name: '验收标准', items: terms.acceptanceCriteria },
    { name: '需求方需提供', items: terms.buyerRequirements },
    { name: '不包含', items: terms.exclusions, isExcluded: true },
  ].filter(({ items }) => items.length > 0);
  return (
    <section className="tv-panel">
      <PanelHead eyebrow={eyebrow} title={title} aside={terms.isDefined ? '已约定交付物与验收标准' : '未约定交付物与验收标准'} />
      {terms.packageDesc && <p>{terms.packageDesc}</p>}
      <Facts
        items={[
          { label: '价格', value: moneyText(terms.price) },
          { label: '交付天数', value: deliveryDaysText(terms) },
          { label: '可修改次数', value: revisionLimitText(terms, withUsed) },
        ]}
      />
      <div className="tv-pair">
        {lists.map(({ name, items, isExcluded }) => (
          <div key={name}>
            <h4 className="tv-label">{translate(name)}</h4>
            <TermItems items={items} isExcluded={isExcluded} />
          </div>
        ))}
      </div>
      {lists.length === 0 && <p className="tv-hint">{translate('本单没有约定交付物与验收标准，验收以双方在预约群内的沟通记录为准。')}</p>}
      {footnote && <p className="tv-hint">{translate(footnote)}</p>}
    </section>
  );
}

export function TermItems({ items, isExcluded = false }: { readonly items: readonly string[]; readonly isExcluded?: boolean }) {
  const Mark = isExcluded ? X : Check;
  // The text of an item is also its React key, which has to be unique among siblings. The Set
  // therefore drops repeats and keeps the first order: a, b, a gives two rows, a and b.
  return (
    <ul className={`tv-ticks${isExcluded ? ' is-excluded' : ''}`}>
      {[...new Set(items)].map((item) => (
        <li key={item}>
          <Mark className="tv-icon is-small" aria-hidden />
          {item}
        </li>
      ))}
    </ul>
  );
}

export function AppointmentLifecycleStepper(course: AppointmentCourse) {
  const translate = useTranslate();
  // A state that this client does not know yields no steps, and then the whole frame is left out,
  // not just its content.
  const steps = appointmentProgressSteps(course);
  if (steps.length === 0) return null;
  return (
    <div className="tv-panels">
      <nav className="tv-panel" aria-label={translate('能力预约生命周期')}>
        <StepList steps={steps} />
      </nav>
    </div>
  );
}
