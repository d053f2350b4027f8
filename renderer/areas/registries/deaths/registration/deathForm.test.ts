/*
 * Checks the death form against a fixed clock: which fields `checkDeath` complains of, and what
 * `deathRecordOf` and `patientChangesOf` make of a form. Each test starts from `filled`, a form
 * without problems, and changes just the fields it is about.
 */
import { expect, test } from 'vitest';
import { checkDeath, type DeathForm, deathRecordOf, firstDeathForm, patientChangesOf } from './deathForm';

/**
 * Months count from zero, so this is 5 March 2026, 10:00. The default death at 20:50 lies on the
 * day before and is therefore past.
 */
const NOW = new Date(2026, 2, 5, 10, 0);
const filled = (fields: Partial<DeathForm> = {}): DeathForm => ({
  ...firstDeathForm(),
  dateOfDeath: '2026-03-04',
  timeOfDeath: '20:50',
  causeOfDeath: 'Septic shock',
  mannerOfDeath: 'Pending Investigation',
  pronouncingDoctor: { userId: 'u1', name: 'Daniel Okuk' },
  ...fields,
});

// The last column lists the problem keys in the order in which `checkDeath` sets them, so the
// cause stands before the doctor.
test.each([
  ['all that is needed', {}, []],
  ['a day to come', { dateOfDeath: '2026-03-06' }, ['dateOfDeath']],
  ['a time to come', { dateOfDeath: '2026-03-05', timeOfDeath: '11:00' }, ['timeOfDeath']],
  ['before the birth', { dateOfDeath: '1949-01-01' }, ['dateOfDeath']],
  ['no time', { timeOfDeath: '' }, ['timeOfDeath']],
  ['a time that nobody knows', { timeOfDeath: '', isTimeUnknown: true }, []],
  ['no manner', { mannerOfDeath: '' }, ['mannerOfDeath']],
  [
    'no doctor, no cause',
    { pronouncingDoctor: null, causeOfDeath: ' ' },
    ['causeOfDeath', 'pronouncingDoctor'],
  ],
])('%s', (_, fields, wrong) => {
  expect(Object.keys(checkDeath(filled(fields), { dateOfBirth: '1951-06-02', now: NOW }))).toEqual(wrong);
});

test('nurses may leave the manner to the doctor', () => {
  expect(checkDeath(filled({ mannerOfDeath: '' }), { isNurse: true, now: NOW })).toEqual({});
  // A blank manner has to be missing from the record, not sent as an empty text.
  expect(deathRecordOf(filled({ mannerOfDeath: '' }), 'p1')).not.toHaveProperty('mannerOfDeath');
});

test('sends the causes as one text, and only what was entered', () => {
  const form = filled({
    isTimeUnknown: true,
    causeSequence: ['Pneumonia', ' '],
    morgueBayId: 'b4',
    nextOfKin: [
      { name: '', relation: 'child', phone: '' },
      { name: 'Sione', relation: 'child', phone: '7214' },
    ],
  });
  // The unknown time becomes midnight although 20:50 is filled in, the blank cause is dropped, and
  // a relation without name or phone does not make a next of kin.
  expect(deathRecordOf(form, 'p1')).toEqual({
    deceasedId: 'p1',
    dateOfDeath: new Date(2026, 2, 4).toISOString(),
    placeOfDeath: 'Facility',
    causeOfDeath: 'Septic shock → Pneumonia',
    certifiedBy: 'u1',
    mannerOfDeath: 'Undetermined',
    morgueBayId: 'b4',
    nextOfKin: [{ name: 'Sione', relation: 'child', phone: '7214' }],
  });
  expect(patientChangesOf(form)).toEqual({ emergencyContactRelationship: 'child' });
});
