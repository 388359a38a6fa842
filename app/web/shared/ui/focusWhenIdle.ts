/** Gives the focus back after a failed action, unless the user has moved on in the meantime. */
export function focusWhenIdle(element: HTMLElement | null | undefined): void {
  requestAnimationFrame(() => {
    const idle = document.activeElement === document.body && document.visibilityState === 'visible';
    if (idle && element?.isConnected) element.focus({ preventScroll: true });
  });
}
