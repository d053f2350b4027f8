/** Where the pointer is: rows that were switched off for the act still count as not pointed at right after it. */
const pointer = { x: -1, y: -1 };
for (const type of ['pointermove', 'pointerdown'] as const)
  globalThis.document?.addEventListener(
    type,
    ({ clientX: x, clientY: y }) => {
      Object.assign(pointer, { x, y });
    },
    { capture: true, passive: true },
  );

const rowsPointedAt = () =>
  document
    .elementsFromPoint(pointer.x, pointer.y)
    .map(each => each.closest('[data-rows]'))
    .find(rows => rows !== null);

/**
 * A message above the rows that somebody points at lies over the head of their list until the pointer is in no list below it: it would
 * push them down, and whoever tries again at the same place would do it to another patient. Returns its undo.
 */
export function lieOverRows(message: HTMLElement): (() => void) | undefined {
  const { style } = message;
  const takeRoom = () => {
    Object.assign(style, { position: '', zIndex: '', width: '' });
    window.removeEventListener('pointermove', look);
  };
  // The first patient must not lie under it.
  const isClearOf = (rows: Element | null | undefined) =>
    rows &&
    message.compareDocumentPosition(rows) === Node.DOCUMENT_POSITION_FOLLOWING &&
    message.getBoundingClientRect().bottom <= rows.getBoundingClientRect().top;
  function look({ target }: Event) {
    if (target instanceof Element && !message.contains(target) && !isClearOf(target.closest('[data-rows]')))
      takeRoom();
  }
  Object.assign(style, { width: `${message.offsetWidth}px`, position: 'absolute', zIndex: '4' });
  if (isClearOf(rowsPointedAt())) window.addEventListener('pointermove', look);
  else takeRoom();
  return takeRoom;
}
