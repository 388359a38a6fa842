import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

/** One element, which each page's frame takes over from the one before. What plays in it plays on. */
const slot = document.createElement('div');
slot.className = 'frame-slot';

/** Draws something between the top bar and the page, whichever page that is. */
export const drawInFrame = (piece: ReactNode): ReactNode => createPortal(piece, slot);

/** Where it stands in a frame. */
export const FrameSlot = () => <div ref={takeSlot} className="frame-slot" />;

const takeSlot = (place: HTMLElement | null): void => place?.append(slot);
