import { expect, test } from 'vitest';
import { criticalValueOf } from '../services/criticalValue';
import { labOrderOf } from '../services/labOrder';
import { isDispatched, notifyLabel, toCriticalEntry, toDispatchRow } from './dispatchRules';

const critical = (sent: object) => toCriticalEntry(criticalValueOf({ ...sent }));
const row = (sent: object) => toDispatchRow(labOrderOf({ ...sent }));

test('a result that was sent says so, whatever else the server says of it', () => {
  const sent = row({ id: 'a', status: 'completed', dispatchedAt: '2026-12-30T08:00:00Z' });
  expect([isDispatched(sent), isDispatched(row({ id: 'b', status: 'completed' }))]).toEqual([true, false]);
});

test('nobody is named while it is not certain who it is, and no record is taken for a name', () => {
  const unknown = row({
    id: 'a',
    patientName: 'Mary Kila',
    patientIdentityResolved: false,
    doctor: { id: 'x' },
    externalOrderId: 'EDP-7',
  });
  expect(unknown).toMatchObject({ patientLabel: '', doctor: '', doctorNotifiable: false, rxId: 'EDP-7' });
});

test.each([
  [
    { id: '12345678-9', value: 0, unit: 'x' },
    'Result 12345678',
    '0 x',
    'Cannot notify — no clinician on request',
  ],
  [
    { id: 'a', request: { requestNumber: 'LAB-7' }, doctorId: 'd' },
    'LAB-7',
    '—',
    'Notify ordering clinician',
  ],
  [
    { id: 'a', patientMrn: 'MRN7', requestedById: 'd', requestedByName: 'Daniel Okuk', value: 6.8 },
    'MRN7',
    '6.8',
    'Notify Daniel Okuk',
  ],
])('critical value %#', (entry, reference, value, label) => {
  const shown = critical(entry);
  expect([shown.reference, shown.value, notifyLabel(shown)]).toEqual([reference, value, label]);
});

test('whoever rings the ward reads which one, and the bed', () => {
  expect(critical({ id: 'a', ward: 'Medical Ward', bedNumber: 'MW-02' }).place).toBe('Medical Ward · MW-02');
});

test('a critical value that was wrong is named beside what took its place', () => {
  const entry = { id: 'a', correctedFrom: 6.8, unit: 'mmol/L' };
  expect(critical({ ...entry, value: 4.1 })).toMatchObject({
    value: '4.1 mmol/L',
    correctedFrom: '6.8 mmol/L',
  });
  // Of a sample that could not be used nothing is left.
  expect(critical(entry)).toMatchObject({ value: '—', correctedFrom: '6.8 mmol/L' });
  expect(critical({ id: 'a', value: 6.8 }).correctedFrom).toBe('');
});

test.each([
  ['phone', 'Ward 3 was told'],
  ['in-person', 'Ward 3 was told'],
  ['message', 'Message sent to Ward 3'],
])('whoever was told by %s', (notifiedMethod, said) => {
  const told = { id: 'a', notifiedAt: '2026-12-30T08:00:00Z', notifiedTo: 'Ward 3', notifiedMethod };
  expect(critical(told).told).toContain(said);
});
