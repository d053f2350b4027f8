import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { expect, test } from 'vitest';
import { letter } from './letter';
import { labelsPdf, printedPdf } from './printedPdf';

async function textOf(file: Uint8Array): Promise<string> {
  const document = await getDocument({ data: new Uint8Array(file), verbosity: 0 }).promise;
  const { items } = await (await document.getPage(1)).getTextContent();
  return items.map(item => ('str' in item ? item.str : '')).join(' ');
}

const NAME = 'ʻOkusitino Māhina-Ñuñez Tōfā';

test.each([
  ['a letter', () => letter('Summary', [[NAME, ['eGFR ≥ 60,\tK⁺ 4']]])],
  [
    'a list',
    () =>
      printedPdf({
        from: 'Kitchen',
        title: 'Trays',
        parts: [{ columns: [['Name', 1]], rows: [[NAME], ['eGFR ≥ 60,\tK⁺ 4']] }],
      }),
  ],
  ['a label', () => labelsPdf([{ head: 'CW-1', large: 'Lunch', lines: [NAME, 'eGFR ≥ 60,\tK⁺ 4'] }])],
])('%s prints a name with every sign that it has', async (_, make) => {
  const text = await textOf(await make());
  expect(text).toContain(NAME);
  expect(text).toContain('eGFR ≥ 60, K⁺ 4');
});
