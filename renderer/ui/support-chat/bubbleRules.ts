export const BUBBLE_SIZE = 56;
export const EDGE_MARGIN = 12;
export const DRAG_THRESHOLD = 6;
export const BUBBLE_KEY = 'velto_support_chat_bubble_pos';

export interface Position {
  x: number;
  y: number;
}

/** Distance from the window's right and bottom edges: the bubble keeps it when the window is resized. */
export interface Anchor {
  right: number;
  bottom: number;
}

export interface WindowSize {
  width: number;
  height: number;
}

const DEFAULT_ANCHOR: Anchor = { right: 24, bottom: 24 };

const between = (value: number, room: number) =>
  Math.min(Math.max(EDGE_MARGIN, room - BUBBLE_SIZE - EDGE_MARGIN), Math.max(EDGE_MARGIN, value));

export const clampPosition = ({ x, y }: Position, { width, height }: WindowSize): Position => ({
  x: between(x, width),
  y: between(y, height),
});

export const positionOf = ({ right, bottom }: Anchor, size: WindowSize): Position =>
  clampPosition({ x: size.width - BUBBLE_SIZE - right, y: size.height - BUBBLE_SIZE - bottom }, size);

export const anchorOf = ({ x, y }: Position, { width, height }: WindowSize): Anchor => ({
  right: Math.max(EDGE_MARGIN, width - BUBBLE_SIZE - x),
  bottom: Math.max(EDGE_MARGIN, height - BUBBLE_SIZE - y),
});

const areNumbers = (...values: unknown[]) => values.every(Number.isFinite);

/** Reads what is stored, also the corner position that earlier versions kept. */
export function readAnchor(stored: string | null, size: WindowSize): Anchor {
  try {
    const { right, bottom, x, y } = JSON.parse(stored ?? '') as Anchor & Position;
    if (areNumbers(right, bottom)) return { right, bottom };
    if (areNumbers(x, y)) return anchorOf(clampPosition({ x, y }, size), size);
  } catch {
    // Nothing that could be read: the usual place.
  }
  return DEFAULT_ANCHOR;
}

export const isDrag = (from: Position, to: Position): boolean =>
  Math.hypot(to.x - from.x, to.y - from.y) > DRAG_THRESHOLD;
