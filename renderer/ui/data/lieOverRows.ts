/**
 * A message above the rows that somebody points at lies over the head of their list until the pointer is elsewhere: it would push
 * them down, and whoever tries again at the same place would do it to another patient. Returns its undo.
 */
export function lieOverRows(message: HTMLElement): (() => void) | undefined {
  const rows = document.querySelector('[data-rows]:hover');
  if (!rows || message.compareDocumentPosition(rows) !== Node.DOCUMENT_POSITION_FOLLOWING) return undefined;
  const { style } = message;
  const takeRoom = () => {
    Object.assign(style, { position: '', zIndex: '', width: '' });
    window.removeEventListener('pointermove', look);
  };
  function look({ target }: Event) {
    if (target instanceof Node && !rows!.contains(target) && !message.contains(target)) takeRoom();
  }
  Object.assign(style, { width: `${message.offsetWidth}px`, position: 'absolute', zIndex: '4' });
  window.addEventListener('pointermove', look);
  // The first patient must not lie under it.
  if (message.getBoundingClientRect().bottom > rows.getBoundingClientRect().top) takeRoom();
  return takeRoom;
}
