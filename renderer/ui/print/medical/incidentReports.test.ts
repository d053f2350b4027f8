/*
 * Checks what a filled-in report turns into when it is saved, and how a bill is added up, without
 * rendering anything.
 */
import { expect, test } from 'vitest';
import { casualtyReport, incidentReport, medicalBill } from './incidentReports';
import { billTotal, payloadOf } from './medicalDocument';

const about = { patient: { _id: 'p1' }, patientName: 'Mary Kila', signature: '', notes: '' };

test('a report belongs to its visit, not to a patient who stands in for one', () => {
  const values = { description: 'x'.repeat(250) };
  // The encounter here carries the patient's own id, so no encounterId may appear. The 250 letters
  // also show the summary being cut to 200.
  expect(payloadOf(incidentReport, { ...about, values, encounter: { _id: 'p1' } })).toEqual({
    title: 'Critical Incident Report — Mary Kila',
    summary: 'x'.repeat(200),
    formData: expect.objectContaining(values),
  });
  expect(
    payloadOf(casualtyReport, { ...about, values: { chiefComplaint: 'Burn' }, encounter: { _id: 'e1' } }),
  ).toMatchObject({ summary: 'Burn', encounterId: 'e1' });
});

test('a bill adds up what has a price', () => {
  const items = [
    { description: 'X-ray', quantity: '2', unitPrice: '10.05' },
    { description: 'Bed', quantity: '', unitPrice: '5' },
    { description: 'Later', quantity: '1', unitPrice: '' },
  ];
  // 2 × 10.05 is 20.10; the bed without a quantity counts once, for 5.00; the line without a price
  // adds nothing.
  expect(billTotal(items)).toBe('25.10');
  const report = payloadOf(medicalBill, { ...about, values: { items, grandTotal: billTotal(items) } });
  expect(report).toMatchObject({ summary: expect.stringMatching(/^Total: .*25\.10$/), formData: { items } });
});
