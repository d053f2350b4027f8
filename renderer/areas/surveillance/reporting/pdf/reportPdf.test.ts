/*
 * Fixes the layout of the PDF down to single bytes, together with the CSV reading that feeds it
 * and the file names it is saved under. The generated file is decoded to text and searched for its
 * drawing commands, so a change to any gap, font size or column width shows up here and needs new
 * numbers.
 */
import { describe, expect, test } from 'vitest';
import { parseCsvText } from './csvText';
import { buildReportPdf, pdfFileName } from './reportPdf';

const textOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes);
/**
 * What precedes the first content stream is dropped, leaving one piece per page in page order.
 */
const pagesOf = (file: string) => file.split('stream\nBT').slice(1);
/**
 * The dot ends the number, so that "Row 4." can't be found within "Row 48.".
 */
const rows = (count: number) => Array.from({ length: count }, (_, at) => [`Row ${at + 1}.`, '1']);

test('a small report has the bytes that every computer writes', () => {
  const [header = [], ...cells] = parseCsvText('Region,Cases\nNorth,12');
  const file = textOf(buildReportPdf('Surveillance Report', ['Rows: 1'], header, cells));
  expect(file).toHaveLength(799);
  // Offsets count from the file's start: the first object follows the 9 characters of the version
  // line.
  expect([1, 2, 3, 4, 5].map(at => file.indexOf(`${at} 0 obj`))).toEqual([9, 58, 115, 185, 311]);
  expect(file).toContain('/Length 255 >>');
  expect(file.endsWith('startxref\n617\n%%EOF')).toBe(true);
  // Each baseline is the last one less its gap: 792 − 26 = 766 after the title, then 15, 10, 15
  // and 12.
  expect(file.match(/50 (\d+) Tm/g)).toEqual([792, 766, 751, 741, 726, 714].map(y => `50 ${y} Tm`));
  // Two columns of the least width, 6, and the two spaces between them make 14 dashes.
  expect(file).toContain(`(Region  Cases ) Tj\n1 0 0 1 50 726 Tm\n(${'-'.repeat(14)}) Tj`);
});

test.each([
  [3, 48],
  [2, 49],
  [1, 51],
])('with %i lines below the title the first page holds %i rows, the others 57', (subtitles, first) => {
  // With three lines the first row stands at 684, and rows 13 apart fit down to 73, which makes
  // 48. The 58 further rows fill a page of 57 and put one on a third.
  const lines = Array.from({ length: subtitles }, () => 'line');
  const pages = pagesOf(textOf(buildReportPdf('T', lines, ['Name', 'Cases'], rows(first + 58))));
  expect(pages).toHaveLength(3);
  expect(pages[0]).toContain(`(Row ${first}.`);
  expect(pages[1]).toContain(`(Row ${first + 1}.`);
  expect(pages[2]).toContain(`(Row ${first + 58}.`);
});

test('brackets are kept, other alphabets become spaces, and long cells are cut', () => {
  const file = textOf(buildReportPdf('A (b) \\ – 😀', [], [], [['x'.repeat(40), 'Я']]));
  // The emoji is two UTF-16 units and so leaves two spaces.
  expect(file).toContain('(A \\(b\\) \\\\     ) Tj');
  expect(file).toContain(`(${'x'.repeat(30)}        ) Tj`);
  expect(textOf(buildReportPdf('', []))).toContain('() Tj');
});

test('names of places lose their marks and keep their letters, and the columns their width', () => {
  const places = ['Sāmoa', 'Fa‘asaleleaga'.normalize('NFD'), 'Ñandú'.normalize('NFD')];
  // The third cell has no header, so it falls back to the least width.
  const file = textOf(buildReportPdf('Fāgaloa, O’Reilly', [], ['Place', 'Cases'], [places]));
  expect(file).toContain("(Fagaloa, O'Reilly) Tj");
  expect(file).toContain("(Samoa   Fa'asaleleaga  Nandu ) Tj");
});

describe('the CSV', () => {
  test.each([
    [
      'a,b\r\nc,d\r',
      [
        ['a', 'b'],
        ['c', 'd'],
      ],
    ],
    ['"a ""b"", c",d', [['a "b", c', 'd']]],
    ['x"a,b"y,z', [['xa,by', 'z']]],
    [
      '"two\r\nlines",1\n\n,,\n2,',
      [
        ['two\nlines', '1'],
        ['2', ''],
      ],
    ],
    ['', []],
    [undefined, []],
  ])('%j', (text, expected) => {
    expect(parseCsvText(text)).toEqual(expected);
  });
});

test.each([
  ['Weekly NCD Summary (Q1)', 'weekly-ncd-summary-q1.pdf'],
  ['Sāmoa, weekly', 'samoa-weekly.pdf'],
  ['—', 'report.pdf'],
  ['', 'surveillance-report.pdf'],
])('%j is saved as %s', (name, file) => {
  expect(pdfFileName(name)).toBe(file);
});
