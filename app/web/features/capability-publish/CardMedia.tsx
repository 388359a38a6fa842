import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type CapabilityController, uploadingText } from './capabilityController.ts';
import { CaseMediaField } from './media/CaseMediaField.tsx';
import { standingOf } from './review/reviewStanding.ts';

interface CardMediaProps {
  readonly controller: CapabilityController;
  /** `tv-panel` where it stands by itself. */
  readonly className?: string;
}

/** The case materials of the card that is being written. A card that is closed and has none says nothing of them. */
export function CardMedia({ controller, className }: CardMediaProps) {
  const { session, form, busy, phase } = useController(controller);
  const { cardEditable, workspaceEditable } = standingOf(session);
  const isOpen = cardEditable && workspaceEditable;
  if (!isOpen && form.media.length === 0) return null;
  return (
    <div className={className}>
      <CaseMediaField
        items={form.media}
        editable={isOpen && busy === '' && phase === 'ready'}
        uploading={busy === uploadingText}
        onAdd={controller.addMedia}
        onRemove={controller.removeMedia}
        onMove={controller.moveMedia}
      />
    </div>
  );
}
