/*
 * Covers the way from a patient as sent to a patient as found: normalizeAssignedPatientRow brings
 * differing shapes to one row, and filterAssigned and assignedCount work on such rows. The filter
 * test normalizes its patients first, so it relies on both steps.
 */
import { expect, test } from 'vitest';
import { today } from '#core/kit/dates';
import { normalizeAssignedPatientRow } from '../../services/assignedPatient';
import { assignedCount, filterAssigned, NO_FILTERS } from './assignedRules';

test('one patient reads alike from each kind of list', () => {
  const row = {
    id: 'p1',
    name: 'Mary Kila',
    veltoId: 'VEL-1',
    type: 'IPD',
    ward: 'Medical Ward',
    condition: 'stable',
    careRole: '',
  };
  // The same patient under two sets of field names: a full name or two halves, a ward as an object
  // or as plain text, and a type in small or capital letters.
  for (const sent of [
    {
      patientId: 'p1',
      patientName: 'Mary Kila',
      mrn: 'VEL-1',
      encounterType: 'ipd',
      ward: { name: 'Medical Ward' },
      condition: 'stable',
    },
    {
      _id: 'p1',
      firstName: 'Mary',
      lastName: 'Kila',
      veltoId: 'VEL-1',
      type: 'IPD',
      wardName: 'Medical Ward',
      clinicalStatus: 'stable',
    },
  ])
    expect(normalizeAssignedPatientRow(sent)).toMatchObject(row);
  expect(normalizeAssignedPatientRow({ type: 'none' })).toMatchObject({
    name: 'Unknown',
    type: '--',
    veltoId: '--',
  });
});

test('filters leave who fits all of them; a period leaves out whoever has no date', () => {
  // The first date is made from the current day, so that the period "today" fits whenever the test
  // runs.
  const patients = [
    { _id: 'a', name: 'Mary Kila', type: 'IPD', condition: 'Critical', assignedAt: `${today()}T00:30:00` },
    { _id: 'b', name: 'Tom Aihi', type: 'OPD', condition: 'stable', mrn: 'VEL-77' },
    { _id: 'c', name: 'Rose Bina', type: 'NICU', assignedAt: '2019-03-01' },
    { _id: 'd', name: 'Ana Kila', condition: 'stable', criticalFindings: ['Potassium 7.4 mmol/L'] },
  ].map(normalizeAssignedPatientRow);
  const ids = (filters: object) =>
    filterAssigned(patients, { ...NO_FILTERS, ...filters }).map(each => each.id);
  expect(ids({ search: 'vel-77' })).toEqual(['b']);
  // "Critical" matches whatever its capitals, and "d" is found by the open finding although its
  // condition says stable. That is why "d" is missing under stable below.
  expect(ids({ condition: 'critical' })).toEqual(['a', 'd']);
  expect(ids({ condition: 'stable' })).toEqual(['b']);
  expect(ids({ period: 'today' })).toEqual(['a']);
  // Months count from 0 in this code, so 2 is March.
  expect(ids({ period: 'month-2-2019' })).toEqual(['c']);
  expect(assignedCount(1, 3, { ...NO_FILTERS, type: 'IPD' })).toBe('1 of 3 patients · view-only');
  expect(assignedCount(1, 1, NO_FILTERS)).toBe('1 patient · view-only');
});
