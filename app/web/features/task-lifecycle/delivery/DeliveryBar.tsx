import type { ReactNode } from 'react';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';

interface DeliveryBarProps {
  /** What is still missing; empty when nothing is. */
  readonly missing: string;
  readonly error: string;
  /** The button that sends the delivery. */
  readonly children: ReactNode;
}

/** Ends the page on which work is delivered, and stays in sight wherever one reads or writes on it. */
export function DeliveryBar({ missing, error, children }: DeliveryBarProps) {
  return (
    <div className="tv-actionbar is-kept">
      <StatusLine text={error ? '' : missing || '提交后等待发布方验收；待验收的版本不能覆盖。'} error={error} />
      {children}
    </div>
  );
}
