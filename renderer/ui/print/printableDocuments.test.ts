import { expect, test } from 'vitest';
import { buildPrintableDocumentHtml } from './printableDocuments';

test('a vaccination card prints what the record says as text, and "--" for what it lacks', () => {
  const html = buildPrintableDocumentHtml('vaccination_card', {
    data: {
      content: {
        patient: { firstName: 'Ana', lastName: '<b>Kila</b>', dateOfBirth: '2024-03-05T00:00:00.000Z' },
        immunizations: [
          {
            vaccineName: 'BCG & co',
            doseNumber: 1,
            administeredBy: { name: 'Rose', role: 'Senior Nurse' },
          },
        ],
      },
    },
  });
  expect(html).toContain('Ana &lt;b&gt;Kila&lt;/b&gt;');
  expect(html).toContain('March 5, 2024');
  expect(html).toContain('BCG &amp; co');
  expect(html).toContain('#dcfce7');
  expect(html).toContain('Card No: <b>--</b>');
  expect(buildPrintableDocumentHtml('vaccination_card', {})).toContain('No immunization records available');
});
