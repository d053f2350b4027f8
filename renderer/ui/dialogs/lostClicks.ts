/** What people press: an icon inside may be drawn anew at any time. */
const PRESSED = 'button, a, label, tr, [role]';

let first: Element | undefined;

/**
 * The second press of a double click was meant for what the first one has closed or moved, not for what stands in its
 * place. Fields are let through: a label presses its own with the same click.
 */
function stopLostClick(event: MouseEvent): void {
  const { target, detail } = event;
  if (!(target instanceof Element) || target instanceof HTMLInputElement) return;
  const pressed = target.closest(PRESSED) ?? target;
  if (detail === 1) first = pressed;
  if (detail < 2 || !first || pressed === first) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** For the whole page, once. */
export const stopLostClicks = (): void => window.addEventListener('click', stopLostClick, { capture: true });
