import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';

interface FoldedProps {
  readonly title: string;
  readonly isOpen?: boolean;
  readonly children: ReactNode;
}

/** What is not needed now. */
export const Folded = ({ title, isOpen = false, children }: FoldedProps) => (
  <details className="tv-more" open={isOpen}>
    <summary>
      <strong>{title}</strong>
      <ChevronDown className="tv-icon is-small" aria-hidden />
    </summary>
    <div className="tv-stack">{children}</div>
  </details>
);
