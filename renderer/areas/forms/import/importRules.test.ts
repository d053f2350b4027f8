/*
 * Checks which files are recognised, by MIME type or by extension, and which are refused when
 * pages are added. The files are plain objects with the three fields the rules read.
 */
import { expect, test } from 'vitest';
import { addPages, kindOf } from './importRules';

const file = (name: string, type = '', size = 1) => ({ name, type, size }) as File;

test.each([
  ['scan.HEIC', '', 'heic'],
  ['page', 'image/png', 'image'],
  ['form.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'word'],
  ['form.doc', 'application/msword', undefined],
  ['notes.txt', '', 'text'],
])('%s (%s) is taken as %s', (name, type, kind) => {
  expect(kindOf(file(name, type))?.kind).toBe(kind);
});

test('too large, too many and unreadable files are named, and the others stay', () => {
  // The limit itself, 10,485,760 bytes, still passes; one byte more is refused.
  const full = addPages([], [file('a.pdf', '', 10_485_760), file('b.pdf', '', 10_485_761)]);
  expect(full.pages).toHaveLength(1);
  expect(full.problem).toBe('“b.pdf” is larger than 10 MB.');
  const eight = Array.from({ length: 8 }, (_, n) => file(`${n}.pdf`));
  // Eight and four make twelve, cut to ten, and that message replaces the one about x.exe.
  const more = addPages(eight, [...eight.slice(0, 4), file('x.exe')]);
  expect(more.pages).toHaveLength(10);
  expect(more.problem).toBe('Up to 10 files at a time.');
});
