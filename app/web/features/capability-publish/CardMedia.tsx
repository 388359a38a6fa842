import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type CapabilityDesk, uploadingText } from './capabilityDesk.ts';
import { CaseMediaField } from './media/CaseMediaField.tsx';
import { standingOf } from './review/reviewStanding.ts';

interface CardMediaProps {
  readonly desk: CapabilityDesk;
  /** `tv-panel` where it stands by itself. */
  readonly className?: string;
}

/** The case materials of the card that is being written. A card that is closed and has none says nothing of them. */
export function CardMedia({ desk, className }: CardMediaProps) {
  const { session, form, busy, phase } = useController(desk);
  const { cardEditable, workspaceEditable } = standingOf(session);
  const isOpen = cardEditable && workspaceEditable;
  if (!isOpen && form.media.length === 0) return null;
  return (
    <div className={className}>
      <CaseMediaField
        items={form.media}
        editable={isOpen && busy === '' && phase === 'ready'}
        uploading={busy === uploadingText}
        onAdd={desk.addMedia}
        onRemove={desk.removeMedia}
        onMove={desk.moveMedia}
      />
    </div>
  );
}
