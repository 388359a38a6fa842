import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

/** One element, which moves from the frame of a page to that of the next. So a call in it goes on. */
const slot = document.createElement('div');
slot.className = 'frame-slot';

/** Draws something between the top bar and the page, whichever page that is. */
export const drawInFrame = (piece: ReactNode): ReactNode => createPortal(piece, slot);

/** The place of that element in a page frame. */
export const FrameSlot = () => <div ref={takeSlot} className="frame-slot" />;

const takeSlot = (place: HTMLElement | null): void => place?.append(slot);
