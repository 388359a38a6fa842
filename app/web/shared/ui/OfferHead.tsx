import type { ReactNode } from 'react';
import './offerHead.css';

interface OfferHeadProps {
  readonly eyebrow: string;
  readonly title: string;
  /** Its state, beside the title. */
  readonly standing?: ReactNode;
  readonly price: string;
  /** What the user gets for the price. */
  readonly unit: string;
  /** The button that takes the offer up. */
  readonly action: ReactNode;
  /** What it is about. It stands below, so that no length of it hides price and button. */
  readonly children?: ReactNode;
}

/** What somebody offers, at which price, and the button that takes it up: all in sight in every window. */
export const OfferHead = ({ eyebrow, title, standing, price, unit, action, children }: OfferHeadProps) => (
  <header className="tv-subject offer-head">
    <div>
      <small>{eyebrow}</small>
      <h2>{title}</h2>
      {standing}
    </div>
    <div className="offer-head-take">
      <p>
        <span className="tv-money is-large">{price}</span> {unit}
      </p>
      {action}
    </div>
    {children && <div className="offer-head-about">{children}</div>}
  </header>
);
