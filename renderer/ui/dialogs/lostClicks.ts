/** What people press: an icon inside may be drawn anew at any time. */
const PRESSED = 'button, a, label, [role]';

let first: Element | undefined;

/** The second press of a double click was meant for what the first one has closed, not for what stands behind it. */
function stopLostClick(event: MouseEvent): void {
  if (event.detail > 1 && first && !first.isConnected) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (event.detail === 1 && event.target instanceof Element) {
    first = event.target.closest(PRESSED) ?? event.target;
  }
}

/** For the whole page, once. */
export const stopLostClicks = (): void => window.addEventListener('click', stopLostClick, { capture: true });
