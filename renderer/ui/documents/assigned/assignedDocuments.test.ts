import { describe, expect, test } from 'vitest';
import { readCsvRows, withoutBlankRows, writeCsvRows } from '#core/kit/csvRows';
import { readDocuments } from './assignedDocumentRules';
import { validDocumentId } from './assignedDocuments';
import { withCell } from './csvGridRules';

describe('the table read from a scan', () => {
  test.each([
    ['a,"b, c",d', [['a', 'b, c', 'd']]],
    ['"say ""hi""",x', [['say "hi"', 'x']]],
    ['a"b,c"d,e', [['ab,cd', 'e']]],
    ['a\r\nb\nc\r', [['a'], ['b'], ['c']]],
    ['"two\nlines",x\n', [['two\nlines', 'x']]],
    ['a,b\n,,\n', [['a', 'b'], ['', '', '']]], // biome-ignore format: one case a line
    ['""', [['']]],
    ['', []],
  ])('%j', (text, rows) => {
    expect(readCsvRows(text)).toEqual(rows);
  });

  test('comes back from the server as it was written', () => {
    const rows = [
      ['Name', 'Note'],
      ['Tamba, Grace', 'said "later"\nthen left'],
      ['', ''],
      ['=1+1', ' x '],
    ];
    expect(readCsvRows(writeCsvRows(rows))).toEqual(rows);
    expect(withoutBlankRows(rows)).toHaveLength(3);
  });

  test('grows where a cell beyond a short row is filled', () => {
    expect(withCell([['a', 'b', 'c'], ['1']], 1, 2, 'x')).toEqual([
      ['a', 'b', 'c'],
      ['1', '', 'x'],
    ]);
    expect(withCell([], 1, 0, 'x')).toEqual([[], ['x']]);
  });
});

describe('the documents in an answer', () => {
  const scan = { _id: 'd1', name: 'Scan', access: 'uploaded' };

  test.each([
    [{ data: { items: [scan] } }],
    [{ data: { documents: { data: [scan] } } }],
    [{ assignments: [scan] }],
    [[scan]],
  ])('are found in %j', answer => {
    expect(readDocuments(answer, false).map(document => document.id)).toEqual(['d1']);
  });

  test('are known by the document, never by the assignment that holds it', () => {
    const rows = [
      { _id: 'assignment', access: 'assigned', document: scan },
      { _id: 'assignment', documentId: 'd2', document: { name: 'Scan' } },
      { _id: 'assignment', document: { name: 'Scan' } },
    ];
    expect(readDocuments(rows, false).map(document => document.id)).toEqual(['d1', 'd2', '']);
  });

  test('at the front desk are only those assigned to the person', () => {
    const rows = [{ id: '1', access: 'Assigned ' }, { id: '2', access: 'uploaded' }, { id: '3' }];
    expect(readDocuments(rows, true).map(document => document.id)).toEqual(['1']);
  });
});

test('an identifier lost on its way asks the server nothing', () => {
  expect(validDocumentId(' 42 ')).toBe('42');
  for (const lost of [undefined, '  ', 'undefined', ' null ']) expect(() => validDocumentId(lost)).toThrow();
});
