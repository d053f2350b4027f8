/*
 * Pins down the rules of the newborn unit with plain records and a fixed clock: who is too old for
 * it, when vitals fall due and how that is worded, and which stay belongs to a registered birth.
 * Stays go through `nicuAdmissionOf` before the rules see them, so its handling of missing,
 * textual and differently named fields is tested along with them. Cases that depend on time hand
 * in the same `now`, which keeps their results independent of the day on which they run.
 */
import { expect, test } from 'vitest';
import { babyMark } from '#core/display/babies';
import { nicuAdmissionOf } from './nicuAdmission';
import {
  findActiveNicuAdmissionForBirth,
  formatNicuDuration,
  isPastNicuAge,
  nicuAdmissionBlocker,
  nicuVitalsDue,
  nicuVitalsDueText,
} from './nicuRules';

/**
 * Months count from 0, so this is noon on 1 June 2026, local time.
 */
const now = new Date(2026, 5, 1, 12).getTime();
const minutesAgo = (minutes: number) => new Date(now - minutes * 60_000).toISOString();
const daysAgo = (days: number) => minutesAgo(days * 24 * 60);

// Born at 37 weeks is not premature, so the limit stays at 28 days. Born at 30 weeks, 90 days make
// 30 + 12.9 = 42.9 weeks, and 100 days make 44.3, which is past 44. 0 weeks counts as unknown.
test.each([
  [28, undefined, false],
  [29, undefined, true],
  [29, 37, true],
  [90, 30, false],
  [100, 30, true],
  [29, 0, true],
])('at %i days, born at %s weeks, a child is too old: %s', (days, weeks, tooOld) => {
  expect(isPastNicuAge(daysAgo(days), weeks, now)).toBe(tooOld);
});

test('nobody comes into a unit that does not exist, and a unit that could not be looked up blocks nobody', () => {
  expect(nicuAdmissionBlocker({ hasNicuWard: false }, daysAgo(1), 40, now)).toMatch(/^No NICU ward/);
  expect(nicuAdmissionBlocker(undefined, daysAgo(1), 40, now)).toBeUndefined();
});

// 3100 g gives three hours, so 180 - 160 leaves 20 min; '2400' is read as a number and gives two,
// so 120 - 160 is 40 min late. 0 weeks doesn't raise the risk: 180 - 121 leaves 59.
test.each([
  [{ admissionReason: 'jaundice', admissionWeightGrams: 3100 }, 160, 'Vitals due in 20 min'],
  [{ admissionReason: 'jaundice', admissionWeightGrams: '2400' }, 160, 'Vitals overdue 40 min'],
  [{ gestationalAgeWeeks: 36 }, 121, 'Vitals overdue 1 min'],
  [{ birthRegistry: { gestationalAgeWeeks: 31 } }, 121, 'Vitals overdue 1 min'],
  [{ gestationalAgeWeeks: 0 }, 121, 'Next vitals in 59 min'],
  [{}, 60, 'Next vitals in 2 h'],
])('of %j, last seen %i min ago: %s', (baby, minutes, text) => {
  const due = nicuVitalsDue(
    nicuAdmissionOf({ ...baby, latestVitals: { recordedAt: minutesAgo(minutes) } }),
    now,
  );
  expect(nicuVitalsDueText(due, now)).toBe(text);
});

test('without any time nothing is called due', () => {
  expect(nicuVitalsDueText(nicuVitalsDue(nicuAdmissionOf({}), now), now)).toBe('Vitals: no reading yet');
});

test.each([
  [20_000, 'just now'],
  [47 * 60 + 5, '47 h 5 min'],
  [50 * 60, '2 d'],
])('%i reads %s', (amount, text) => {
  // Amounts below 10,000 are minutes and go in negative, to show that the sign is ignored; 20,000
  // goes in as milliseconds, a third of a minute, which rounds to 0.
  expect(formatNicuDuration(amount < 10_000 ? -amount * 60_000 : amount)).toBe(text);
});

test('a registered baby is found by the birth or as a patient, never by two empty identifiers', () => {
  const stays = [
    { id: 'a', status: 'discharged', patientId: 'c1' },
    { id: 'b', patientId: 'c1' },
    { id: 'c' },
  ].map(nicuAdmissionOf);
  // Stay `a` has the same patient but is discharged; `b` has no status, which counts as active.
  expect(findActiveNicuAdmissionForBirth({ _id: 'b1', childPatientId: 'c1' }, stays)?._id).toBe('b');
  // Stay `c` is active and has neither identifier, so comparing empty texts alone would find it.
  expect(findActiveNicuAdmissionForBirth({ _id: '', childPatientId: '' }, stays)).toBeUndefined();
});

test('a stay says who the baby is and how it was born, wherever servers put that', () => {
  const id = '5b1f1a52-0000-4000-a000-000000000001';
  // "Severe" is no known level, so the next word, "Warning", decides; likewise 0 weeks and the
  // empty date of birth give way to what the birth says.
  const stay = nicuAdmissionOf({
    patientId: 'VEL004512',
    name: 'Baby of Mere Vuli',
    severity: 'Severe',
    nicuStatus: 'Warning',
    patient: { id, dateOfBirth: null, age: '9 d', isMultipleBirth: true, birthOrderInSet: 2 },
    apgarScore: '5/7',
    gestationalAgeWeeks: 0,
    birthRegistry: { id: 'b1', gestationalAgeWeeks: 31, dateOfBirth: '2026-05-20' },
  });
  expect(stay).toMatchObject({
    patientId: id,
    birthRegistryId: 'b1',
    judged: 'warning',
    patient: { _id: id, name: 'Baby of Mere Vuli', dateOfBirth: '2026-05-20', age: '9 d' },
    apgar: { one: 5, five: 7 },
    gestationalAgeWeeks: 31,
  });
  expect(babyMark(stay.patient)).toBe('2nd of several');
});

test('a baby of a server with other names for it does not fall out of the unit', () => {
  const stay = {
    childFirstName: 'Ana',
    childLastName: 'Vuli',
    ward: { name: 'Newborn unit' },
    birth: { id: 'b1', childGender: 'Female', birthWeightGrams: 1780 },
  };
  const { patientId, ...found } = nicuAdmissionOf({ ...stay, childPatient: { id: 'c1' } });
  // Without a stated `patientId`, the identifier comes from the nested record, whether that calls
  // it `id` or `_id`.
  expect([patientId, nicuAdmissionOf({ newborn: { _id: 'c2' } }).patientId]).toEqual(['c1', 'c2']);
  expect(found).toMatchObject({
    patient: { _id: 'c1', name: 'Ana Vuli', gender: 'female' },
    wardName: 'Newborn unit',
    birthRegistryId: 'b1',
    birthWeightGrams: 1780,
  });
});
