/*
 * Draws a floating button that can be pressed or dragged, and remembers where it was left. Two
 * forms of its place are kept: the anchor, which is stored, and the position in pixels, worked out
 * from the anchor for the present window size. A press begins a drag record in a ref, moves update
 * only the position, and the release turns that position into a new anchor.
 */
import { IconMessageCircle } from '@tabler/icons-react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import {
  anchorOf,
  BUBBLE_KEY,
  clampPosition,
  isDrag,
  type Position,
  positionOf,
  readAnchor,
} from './bubbleRules';

interface Drag {
  pointer: number;
  from: Position;
  start: Position;
  moved: boolean;
}

const windowSize = () => ({ width: window.innerWidth, height: window.innerHeight });
const placeOf = ({ clientX: x, clientY: y }: PointerEvent): Position => ({ x, y });

function storedAnchor() {
  try {
    return readAnchor(localStorage.getItem(BUBBLE_KEY), windowSize());
  } catch {
    return readAnchor(null, windowSize());
  }
}

/** The round button that opens the chat; people drag it away from what it covers. */
export function SupportBubble({ ready, onOpen }: { ready: boolean; onOpen: () => void }) {
  const [anchor, setAnchor] = useState(storedAnchor);
  const [position, setPosition] = useState(() => positionOf(anchor, windowSize()));
  const [dragging, setDragging] = useState(false);
  const drag = useRef<Drag | null>(null);
  /** The browser sends a click after every drag. */
  const dragged = useRef(false);

  useEffect(() => {
    // The anchor stays as it is when the window changes; only the pixels are worked out anew.
    const follow = () => setPosition(positionOf(anchor, windowSize()));
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, [anchor]);

  const begin = (event: PointerEvent<HTMLButtonElement>) => {
    if (event.button > 0) return;
    // A cancelled drag may bring no click that clears this, and the next press must not be
    // swallowed for it.
    dragged.current = false;
    // Moves keep coming to the button even when the pointer runs ahead of it.
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { pointer: event.pointerId, from: placeOf(event), start: position, moved: false };
  };
  const move = (event: PointerEvent) => {
    const now = drag.current;
    // A second finger has another pointer id and neither moves nor ends the drag.
    if (now?.pointer !== event.pointerId) return;
    const at = placeOf(event);
    // Once it counts as a drag it stays one, even when the pointer comes back to where it began.
    if (!now.moved && !isDrag(now.from, at)) return;
    now.moved = true;
    setDragging(true);
    // The button keeps its distance to the pointer: from 900, 600, pressed at 920, 620 and now at
    // 880, 650, it goes to 860, 630.
    const wanted = { x: now.start.x + at.x - now.from.x, y: now.start.y + at.y - now.from.y };
    setPosition(clampPosition(wanted, windowSize()));
  };
  const end = (event: PointerEvent) => {
    const now = drag.current;
    if (now?.pointer !== event.pointerId) return;
    drag.current = null;
    setDragging(false);
    // Set before the click arrives, which reads it to tell a drag from a press.
    dragged.current = now.moved;
    if (!now.moved) return;
    const kept = anchorOf(position, windowSize());
    setAnchor(kept);
    try {
      localStorage.setItem(BUBBLE_KEY, JSON.stringify(kept));
    } catch {
      // It then returns to its old place at the next start.
    }
  };

  return (
    <button
      type="button"
      className="support-bubble"
      aria-label="Open support chat"
      title="Open support chat"
      // It can be dragged while the chat still loads, but not opened.
      aria-disabled={!ready}
      data-dragging={dragging || undefined}
      style={{ left: position.x, top: position.y }}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onClick={() => {
        if (!dragged.current) onOpen();
        dragged.current = false;
      }}
    >
      <IconMessageCircle size={26} aria-hidden="true" />
    </button>
  );
}
