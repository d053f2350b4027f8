import { expect, test } from 'vitest';
import { type Extent, pageBreaks } from './pageBreaks';

const rows = (count: number, height: number): Extent[] =>
  Array.from({ length: count }, (_, row) => ({ top: row * height, bottom: (row + 1) * height }));

test.each<[string, number, Extent[], number[], number[]]>([
  ['a document that fits', 100, rows(10, 10), [], []],
  ['rows that end exactly with the page', 200, rows(20, 10), [], [100]],
  ['rows that do not', 210, rows(7, 30), [], [90, 180]],
  [
    'a picture that a moved cut would meet',
    200,
    [
      { top: 95, bottom: 120 },
      { top: 80, bottom: 97 },
    ],
    [],
    [80, 180],
  ],
  ['a picture higher than a page', 250, [{ top: 0, bottom: 250 }], [], [100, 200]],
  ['breaks that are asked for', 150, rows(15, 10), [40], [40, 140]],
])('%s', (_, height, whole, forced, expected) => {
  expect(pageBreaks(height, 100, whole, forced)).toEqual(expected);
});

test('pages after the first have less room: column headings stand there again, and a frame closes', () => {
  const repeated = { lead: (start: number) => (start < 250 ? 20 : 5), tail: 5 };
  expect(pageBreaks(300, 100, rows(30, 10), [], repeated)).toEqual([90, 160, 230]);
  // What fits without the foot ends the document.
  expect(pageBreaks(100, 100, rows(10, 10), [], repeated)).toEqual([]);
});
