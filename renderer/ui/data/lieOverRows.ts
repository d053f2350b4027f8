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

const dialogOf = (element: Element) => element.closest('[role="dialog"]');

/** The rows under the pointer that would move with a message: those behind its dialog stay where they are. */
export const rowsPointedAt = (message: Element) =>
  document
    .elementsFromPoint(pointer.x, pointer.y)
    .map(each => each.closest('[data-rows]'))
    .find(rows => rows && dialogOf(rows) === dialogOf(message));

/** Whether it stands in the part of the page that people see, with nothing over it. */
export function isSeen(element: HTMLElement): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

const rooms = new WeakSet<Element>();

/** Where a message stood that has gone the rows below stay as they are, too, until the pointer has left them. */
function leaveRoom(message: HTMLElement, rows: Element): void {
  const { marginTop, marginBottom } = getComputedStyle(message);
  const room = document.createElement('div');
  const [width, height] = [message.offsetWidth, message.offsetHeight].map(size => `${size}px`);
  Object.assign(room.style, { width, height, flex: 'none', marginTop, marginBottom });
  rooms.add(room);
  message.before(room);
  // While they are switched off for the act, the pointer is in none of them.
  const look = ({ clientX: x, clientY: y }: PointerEvent) => {
    const { left, right, top, bottom } = rows.getBoundingClientRect();
    if (x >= left && x <= right && y >= top && y <= bottom) return;
    room.remove();
    window.removeEventListener('pointermove', look);
  };
  window.addEventListener('pointermove', look);
}

/**
 * A message above the rows that somebody points at lies over what stands above them until the pointer is in no list below it: it would
 * push them down, and whoever tries again at the same place would do it to another patient. Returns its undo.
 */
export function lieOverRows(message: HTMLElement): () => void {
  const { style } = message;
  const takeRoom = () => {
    Object.assign(style, { position: '', zIndex: '', width: '', translate: '' });
    window.removeEventListener('pointermove', look);
  };
  const isAbove = (rows: Element | null | undefined) =>
    rows && message.compareDocumentPosition(rows) === Node.DOCUMENT_POSITION_FOLLOWING;
  /** How far it would lie over the first patient. */
  const overlap = (rows: Element) =>
    message.getBoundingClientRect().bottom - rows.getBoundingClientRect().top;
  function look({ target }: Event) {
    if (!(target instanceof Element) || message.contains(target)) return;
    const rows = target.closest('[data-rows]');
    if (!rows || !isAbove(rows) || overlap(rows) > 0) takeRoom();
  }
  // In its place it may have pushed them from under the pointer already.
  Object.assign(style, { width: `${message.offsetWidth}px`, position: 'absolute', zIndex: '4' });
  const rows = rowsPointedAt(message);
  if (rows) style.translate = `0 ${-Math.max(0, Math.ceil(overlap(rows)))}px`;
  if (isAbove(rows) && isSeen(message)) window.addEventListener('pointermove', look);
  else {
    takeRoom();
    const former = message.previousElementSibling;
    if (former && rooms.has(former) && message.closest('[data-rows]')) former.remove();
  }
  return () => {
    const pointedAt = rowsPointedAt(message);
    // It may stand in a row itself, and push the next ones.
    const pushes = pointedAt && (isAbove(pointedAt) || pointedAt.contains(message));
    if (pushes && !style.position) leaveRoom(message, pointedAt);
    takeRoom();
  };
}
