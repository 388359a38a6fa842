import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';

interface WorkflowDisclosureProps {
  readonly title: string;
  readonly startsOpen?: boolean;
  readonly children: ReactNode;
}

/** What is not needed at every look. It stays as its reader leaves it. */
export function WorkflowDisclosure({ title, startsOpen = false, children }: WorkflowDisclosureProps) {
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <details className="tv-more" open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>
        {title}
        <ChevronDown className="tv-icon" aria-hidden />
      </summary>
      {children}
    </details>
  );
}
