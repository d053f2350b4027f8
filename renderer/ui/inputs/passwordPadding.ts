import type { CSSProperties } from 'react';

const BUTTON_ROOM = 40;

/** The box's style with room for the show button at its right end, whatever padding the caller gave. */
export function roomForButton({ padding, ...style }: CSSProperties = {}): CSSProperties {
  const right = typeof style.paddingRight === 'number' ? style.paddingRight : 0;
  const paddingRight = Math.max(right, BUTTON_ROOM);
  if (padding === undefined) return { ...style, paddingRight };
  const sides = typeof padding === 'number' ? [padding] : padding.trim().split(/\s+/);
  const [top, horizontal = top, bottom = top, left = horizontal] = sides;
  return { paddingTop: top, paddingBottom: bottom, paddingLeft: left, ...style, paddingRight };
}
