/*
 * Pins how `csvText` writes single values: text that could start a formula gains an apostrophe,
 * plain negative numbers do not, and quotes appear where needed.
 */
import { expect, test } from 'vitest';
import { csvText } from './csv';

test.each([
  ['=HYPERLINK("http://x")', `"'=HYPERLINK(""http://x"")"`],
  [' +cmd|calc', "' +cmd|calc"],
  ['-2+3', "'-2+3"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['-12.5', '-12.5'],
  [-4, '-4'],
  ['O-negative', 'O-negative'],
  ['Kila, Zoë', '"Kila, Zoë"'],
  [['left', 'right'], 'left; right'],
  [null, ''],
])('%j stands in the file as %s', (value, cell) => {
  expect(csvText([['Name'], [value]])).toBe(`Name\r\n${cell}`);
});
