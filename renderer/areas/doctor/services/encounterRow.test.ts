/*
 * Pins down how rows of differing shape become one kind of row, how vitals are put into words and
 * how a period becomes the days of a census request.
 */
import { expect, test } from 'vitest';
import { formatVitalsBrief, normalizeDashboardPatient, periodToCensusParams } from './encounterRow';

// VEL-0001 is passed over as a number for people, which leaves p-1. In the second row both values
// are such numbers, in either case of letters, and `patientId` is preferred to the row's `id`.
test('the patient behind a row is found by their record, not by the number that people read', () => {
  const row = normalizeDashboardPatient({ patient: { _id: 'VEL-0001' }, patientId: 'p-1', id: 'visit-1' });
  expect(row).toMatchObject({ _id: 'p-1', patientUUID: 'p-1', id: 'visit-1' });
  // Only a number is known: it is better than the visit.
  expect(normalizeDashboardPatient({ patientId: 'vel-7', id: 'VEL-8' })._id).toBe('vel-7');
});

// `toMatchObject` compares only the fields named, so each pair shows one rule. An active stay
// becomes "Admitted" for IPD alone, and an empty date of death in the row doesn't hide the
// patient's own.
test.each([
  [
    { type: 'emergency_visit', id: 'v1' },
    { type: 'ED', emergencyVisitId: 'v1', edStatus: 'arrived' },
  ],
  [
    { type: 'inpatient', id: 'v1' },
    { type: 'OPD', emergencyVisitId: '', edStatus: '' },
  ],
  [
    { type: 'IPD', admission: { _id: 'a1' } },
    { type: 'IPD', admissionId: 'a1' },
  ],
  [{ type: 'IPD', status: 'active' }, { state: 'Admitted' }],
  [{ type: 'OPD', status: 'active' }, { state: 'active' }],
  [{ patient: { deceasedDate: '2026-01-02' } }, { isDeceased: true, deceasedDate: '2026-01-02' }],
  [{ deceasedDate: null, patient: { deceasedDate: '2026-01-02' } }, { isDeceased: true }],
  [{ pendingItems: 'labs' }, { pendingItems: ['labs'] }],
  [{}, { name: 'Unknown', patientId: 'N/A', age: 'N/A', condition: '', pendingItems: [] }],
])('%j is read as %j', (source, expected) => {
  expect(normalizeDashboardPatient(source)).toMatchObject(expected);
});

// The snapshot fills in only what the reading lacks: HR 72 is taken, 90/60 is not. A pulse of zero
// is still a value, and a per cent sign already there isn't doubled.
test.each([
  [' seen at 8 ', undefined, 'seen at 8'],
  [{ bp: '118/76', temp: 36.8 }, { hr: 72, bp: '90/60' }, 'BP 118/76 · HR 72 · Temp 36.8'],
  [{ spo2: '97%', hr: 0 }, undefined, 'HR 0 · SpO2 97%'],
  [null, null, '--'],
])('the vitals %j with the snapshot %j read %s', (vitals, snapshot, brief) => {
  expect(formatVitalsBrief(vitals, snapshot)).toBe(brief);
});

// The period names 10 March before 1 March, yet the earlier day must come out as the start.
test('a census asks for the days of its period, in the order in which they lie', () => {
  expect(periodToCensusParams('custom-2026-03-10_2026-03-01')).toEqual({
    recentDays: 36_500,
    startDate: '2026-03-01',
    endDate: '2026-03-10',
  });
  expect(periodToCensusParams('all')).toEqual({ recentDays: 36_500 });
});
