import { expect, test } from 'vitest';
import { type Anchor, anchorOf, isDrag, positionOf, readAnchor } from './bubbleRules';

const size = { width: 1440, height: 900 };

test.each<[string, string | null, Anchor]>([
  ['nothing stored', null, { right: 24, bottom: 24 }],
  ['something unreadable', '{right', { right: 24, bottom: 24 }],
  ['half a record', '{"right":40,"y":3}', { right: 24, bottom: 24 }],
  ['an anchor, as it is', '{"right":5,"bottom":5}', { right: 5, bottom: 5 }],
  ['the corner that earlier versions kept', '{"x":10,"y":10}', { right: 1372, bottom: 832 }],
])('%s', (_, stored, anchor) => {
  expect(readAnchor(stored, size)).toEqual(anchor);
});

test('the bubble stays inside the window, whatever its size, and goes with its corner', () => {
  expect(positionOf({ right: 5, bottom: 5 }, size)).toEqual({ x: 1372, y: 832 });
  expect(positionOf({ right: 24, bottom: 24 }, { width: 70, height: 60 })).toEqual({ x: 12, y: 12 });
  const dragged = anchorOf({ x: 700, y: 300 }, size);
  expect(positionOf(dragged, { width: 1300, height: 750 })).toEqual({ x: 560, y: 150 });
});

test('a trembling hand still clicks', () => {
  expect(isDrag({ x: 0, y: 0 }, { x: 3, y: 4 })).toBe(false);
  expect(isDrag({ x: 0, y: 0 }, { x: 0, y: 7 })).toBe(true);
});
