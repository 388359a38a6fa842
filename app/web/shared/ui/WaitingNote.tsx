import { useIsLate } from '#web/shared/async/useIsLate.ts';
import { raise } from './topDialog.ts';
import './ToastHost.css';

/** For a wait that ends sooner, the note would only flicker. */
const patienceMs = 100;

/** Says above the page what is under way for the user, who may go on meanwhile. */
export function WaitingNote({ text }: { readonly text: string }) {
  const isLate = useIsLate(patienceMs);
  if (!isLate) return null;
  return (
    <div ref={raise} popover="manual" className="tv-toast-stack is-waiting">
      <p className="tv-toast-item" role="status">
        <span className="tv-spinner" aria-hidden="true" />
        {text}
      </p>
    </div>
  );
}
