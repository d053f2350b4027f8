/*
 * Checks the rules behind the patient profile on plain records, with no server and no state shared
 * between tests. Raw fields first pass through the same converters that services use, such as
 * patientOf or stayOf, and the result goes to the rule under test. The tests go from finding and
 * showing a patient, through the question of which visit is the present one, to what an edit form
 * sends, and end with illnesses and bed stays. Small helpers inside the tests fill in the
 * arguments that a case does not care about.
 */
import { expect, test } from 'vitest';
import { emergencyVisitOf } from '#areas/emergency/services/emergencyVisit';
import { stayOf } from '#areas/inpatient/services/stay';
import type { Fields } from '#core/kit/answers';
import { conditionNames } from '../services/healthLists';
import { namedVisitOf, patientOf } from '../services/patient';
import { patientVisitOf } from '../services/patientVisit';
import { outpatientVisitOf, placeOf, presentEncounter, presentVisit } from '../shared/presentVisit';
import { editFormOf, recordChanges, withField } from './edit/editRules';
import { buildProfileView, candidateIdsOf, type ProfileSources, splitProfileDateTime } from './profileView';
import { bedEntry } from './sections/stayRules';

const id = 'a0b7cfa1-0000-4000-8000-000000000001';

// The nested patient's identifier comes first, then the row's own. Both VEL-100012 and TEMP-3 have
// the form of platform IDs, which open no record, so they are dropped, and a row with nothing else
// gives an empty list.
test('a row names its patient by record identifiers only, the surest first', () => {
  expect(candidateIdsOf({ _id: 'visit-1', patientId: 'VEL-100012', patient: { _id: id } })).toEqual([
    id,
    'visit-1',
  ]);
  expect(candidateIdsOf({ patientId: 'TEMP-3', name: 'Ana' })).toEqual([]);
});

/**
 * A missing record must stay undefined rather than become an empty patient, because only then does
 * the view fall back to the row.
 */
const shown = (row: Fields, record?: Fields, more: Partial<ProfileSources> = {}) =>
  buildProfileView({ vitals: null, row: patientOf(row), record: record && patientOf(record), ...more });

test('the record wins over what the list knew, and a cleared field stays cleared', () => {
  const row = { name: 'Row', phoneNumber: '71', village: 'Koki', mrn: 'MRN1' };
  const record = { firstName: 'Ana', middleName: null, lastName: 'Kila', phoneNumber: '', mrn: '' };
  expect(shown(row)).toMatchObject({ name: 'Row', village: 'Koki' });
  // The empty phone number and the village that the record lacks are not filled from the row,
  // which may be out of date. The MRN is one of the few fields that are.
  expect(shown(row, record)).toMatchObject({ name: 'Ana Kila', phoneNumber: '', village: '', mrn: 'MRN1' });
  // Entries come first and the record's own list after them. "Eggs, raw" stays one name despite
  // its comma, and "Fish" is dropped as a repeat of "fish", whose writing stands because it came
  // first.
  const allergies = [{ allergen: 'Eggs, raw' }, { allergen: 'fish' }, { allergen: 'Fish' }];
  expect(shown(row, { allergies: ['Latex'] }, { allergies }).allergies).toEqual([
    'Eggs, raw',
    'fish',
    'Latex',
  ]);
});

// A measurement goes before the record, and the newest weighing before both. In the last case 67
// inches are 170.18 cm, shown as 170.2, and 66 wins over the measured 65 and the recorded 60. A
// missing height leaves the weight alone, without a slash.
test('height and weight are told from whatever units they were measured in', () => {
  const size = (record: Fields, more?: Partial<ProfileSources>) => shown({}, record, more).heightWeight;
  expect(size({ height: 170, weight: 65 })).toBe('170\u00a0cm / 65\u00a0kg');
  expect(size({}, { vitals: { weight: 65 } })).toBe('65\u00a0kg');
  expect(size({ weight: 60 }, { vitals: { height: 67, heightUnit: 'in', weight: 65 }, weight: 66 })).toBe(
    '170.2\u00a0cm / 66\u00a0kg',
  );
});

test('a stay in a ward wins over the emergency visit that led to it', () => {
  const admitted = [{ _id: 'e1', status: 'admitted' }];
  const stays = [{ _id: 'a1', status: 'active' }];
  // Undefined admissions mean that they are not known, an empty list that there are none. The
  // cases below depend on that difference.
  const where = (type: string, admissions: Fields[] | undefined, emergencyVisits: Fields[]) =>
    presentEncounter({
      named: namedVisitOf({ type }),
      admissions: admissions?.map(each => stayOf(each)),
      emergencyVisits: emergencyVisits.map(each => emergencyVisitOf(each)),
    });
  expect(where('OPD', stays, admitted)).toEqual({ type: 'IPD', admissionId: 'a1' });
  // Whether there is an admission is not known: nobody may close the emergency visit in its stead.
  expect([where('IPD', undefined, admitted).type, where('OPD', undefined, admitted).type]).toEqual([
    'IPD',
    'IPD',
  ]);
  expect(where('OPD', [], [{ _id: 'e2', status: 'triaged' }])).toEqual({
    type: 'ED',
    emergencyVisitId: 'e2',
  });
  // A discharged emergency visit no longer counts, so the type that the row names is what remains.
  expect(where('OPD', [], [{ _id: 'e2', status: 'discharged' }])).toEqual({ type: 'OPD' });
  const left = [{ _id: 'a1', status: 'discharged' }];
  // Once the admissions are known and none is active, a row that still says IPD is not believed,
  // and no type is given.
  expect(where('IPD', left, []).type).toBeUndefined();
});

test('the visit to write on is this patient’s, the present one first', () => {
  // The patient may stand as a plain identifier or as a nested object, and a status in any case.
  // That is how v3 is found, and it goes before the finished v2 although it comes later.
  const visits = [
    { _id: 'v1', patientId: 'other', status: 'active' },
    { _id: 'v2', patientId: id, status: 'completed' },
    { _id: 'v3', patient: { id }, status: 'Checked_In' },
  ].map(patientVisitOf);
  expect(outpatientVisitOf(visits, [id])).toBe('v3');
  // With nothing open left, the patient's finished visit is taken.
  expect(outpatientVisitOf(visits.slice(0, 2), [id])).toBe('v2');
  // The only visit is somebody else's. Writing on it would put the entry in the wrong patient's
  // file, so there must be no answer.
  expect(outpatientVisitOf(visits.slice(0, 1), [id])).toBeUndefined();
});

test('dates are split into day and time, and other texts stay', () => {
  expect(splitProfileDateTime('2026-03-05T14:05:00')).toEqual({ date: '5 Mar 2026', time: '14:05' });
  // This text is caught before parsing, while "last spring" is handed back after no moment could
  // be read from it.
  expect(splitProfileDateTime('N/A')).toEqual({ date: 'N/A', time: '' });
  expect(splitProfileDateTime('last spring')).toEqual({ date: 'last spring', time: '' });
});

test('saving sends what was changed and nothing else', () => {
  const before = editFormOf(
    patientOf({
      firstName: 'Ana',
      dateOfBirth: '1990-04-02T00:00:00.000Z',
      phoneNumber: '9123456789',
      phoneCountryCode: '+91',
      educationLevel: 'primary',
      condition: 'stable',
      state: 'NCD',
    }),
  );
  // The edited form is compared with the form as it was opened, not with the raw record.
  const changes = (edit: Partial<typeof before>, canSetCondition = false) =>
    recordChanges(before, { ...before, ...edit }, { canSetCondition });
  // The form may write a value differently from the record, as with this birth date that came with
  // a time. That alone must not count as a change.
  expect(changes({})).toEqual({});
  // A cleared education level is sent as null so that the server empties it. An emptied birth date
  // is not sent at all, nor is the condition when the user may not set it.
  expect(changes({ state: 'Madang', educationLevel: '', dateOfBirth: '', condition: 'critical' })).toEqual({
    state: 'Madang',
    educationLevel: null,
  });
  expect(changes({ condition: 'critical' }, true)).toEqual({ condition: 'critical' });
  // One card has one writing, or nobody finds who has it.
  expect(changes({ passportNumber: 'p-12 34', village: 'Ga-Ga' })).toEqual({
    passportNumber: 'P1234',
    village: 'Ga-Ga',
  });
  // A local number that begins with the dial code keeps its digits; one typed with the code loses it.
  expect(changes({ phoneNumber: '9123456780' })).toEqual({
    phoneNumber: '9123456780',
    phoneCountryCode: '+91',
  });
  // The code, the space and the hyphen go, which leaves the same ten digits as above. The dial
  // code is sent along with a new number even though it did not change itself.
  expect(changes({ phoneNumber: '+91 91234-56780' })).toEqual({
    phoneNumber: '9123456780',
    phoneCountryCode: '+91',
  });
});

/**
 * One step of typing. The order of steps matters, since what was entered before decides what a
 * later one does to the marks.
 */
type Entered = readonly [name: string, value: string | boolean];
const born = (day: string): Entered => ['dateOfBirth', day];
const guessed: Entered = ['dateOfBirthEstimated', true];
// The columns are the case, whether the stored date was a guess, what is entered, and whether the
// date is a guess afterwards. A new date clears a stored mark, but not one that the user has set
// in this form, and going back to the stored day keeps the mark.
test.each<[string, boolean, Entered[], boolean]>([
  ['a guess is replaced', true, [born('1980-03-12')], false],
  ['by another guess, which is corrected', true, [born('1980-03-12'), guessed, born('1981-03-12')], true],
  ['a guess is announced before it is entered', false, [guessed, born('1980-03-12')], true],
  ['the same day is typed again', true, [born('1990-01-01')], true],
])('whether a birth date is estimated: %s', (_, dateOfBirthEstimated, entered, isEstimated) => {
  const before = editFormOf(patientOf({ _id: id, dateOfBirth: '1990-01-01', dateOfBirthEstimated }));
  // Both forms are passed at each step: the stored one tells whether a value is really new, the
  // current one holds what was entered so far.
  const after = entered.reduce((form, [name, value]) => withField(before, form, name, value), before);
  expect(after.dateOfBirthEstimated).toBe(isEstimated);
});

const first = (name: string): Entered => ['firstName', name];
const last = (name: string): Entered => ['lastName', name];
const unknown: Entered = ['isUnknownPatient', true];
// The mark goes once both stored names are replaced, even when they come letter by letter. A
// description in the last name alone leaves "Unknown" as the first name, so the mark stays.
// Setting the mark by hand outlasts the names typed after it.
test.each<[string, Entered[], boolean]>([
  ['gets both names', [first('M'), first('Mere'), last('K'), last('Kaupa')], false],
  ['is described', [last('girl in a red dress')], true],
  ['gets names that are doubted', [first('Mere'), last('K'), unknown, last('Kaupa')], true],
])('whether somebody stays unknown who %s', (_, entered, isUnknown) => {
  const unnamed = { _id: id, firstName: 'Unknown', lastName: '376', isUnknownPatient: true };
  const before = editFormOf(patientOf(unnamed));
  const after = entered.reduce((form, [name, value]) => withField(before, form, name, value), before);
  expect(after.isUnknownPatient).toBe(isUnknown);
});

test('what is recorded now belongs to the visit of now, which says where that is', () => {
  const named = (type: string, more = {}) => namedVisitOf({ _id: id, type, ...more });
  // None of these is a present visit: one is over, one is still to come, and the stay has no
  // admission to match in the loaded list.
  const visits = [
    { _id: 'old', type: 'OPD', status: 'completed' },
    { _id: 'next', type: 'OPD', status: 'scheduled' },
    { _id: 'stay', type: 'IPD', status: 'active' },
  ].map(patientVisitOf);
  const none = { admissions: [], emergencyVisits: [] };
  expect(presentVisit({ ...none, named: named('OPD'), visits })).toBeUndefined();
  const open = patientVisitOf({ _id: 'now', status: 'checked_in' });
  // The row still names the ward of an earlier stay.
  const left = named('OPD', { ward: 'Ward 3', bedNumber: '4' });
  // An outpatient lies in no bed, so the ward and bed that the row remembers must not be shown as
  // the place of this visit.
  expect(presentVisit({ ...none, named: left, visits: [...visits, open] })).toMatchObject({
    type: 'outpatient',
    id: 'now',
    ward: '',
    bed: '',
  });
  const arrivalDate = '2026-03-05T08:00:00Z';
  const emergencyVisits = [emergencyVisitOf({ _id: 'e1', status: 'triaged', arrivalDate })];
  expect(presentVisit({ ...none, named: named('OPD'), visits, emergencyVisits })).toMatchObject({
    type: 'emergency',
    id: 'e1',
    began: arrivalDate,
  });
  // The lists are still on their way, and the row names the stay.
  const onRow = named('IPD', { encounterId: 'a1', ward: 'Ward 3', bedNumber: 'Bed 4' });
  // Without any lists the row is all there is, so its encounter identifier stands for the stay.
  const asRow = presentVisit({ named: onRow })!;
  // "Bed 4" already says bed and gets no second word, while ICU-11 below does.
  expect([asRow.type, asRow.id, placeOf(asRow)]).toEqual(['inpatient', 'a1', 'Ward 3, Bed 4']);
  const admissions = [stayOf({ _id: 'a1', status: 'active', wardName: 'ICU', bedNumber: 'ICU-11' })];
  // The admission's ward and bed replace those of the row as soon as it is loaded.
  expect(placeOf(presentVisit({ named: onRow, admissions })!)).toBe('ICU, Bed ICU-11');
  const waiting = [stayOf({ _id: 'a1', status: 'active' })];
  // A stay without a bed says so. Falling back to Ward 3 from the row would send staff to the
  // wrong place.
  expect(placeOf(presentVisit({ named: onRow, admissions: waiting })!)).toBe('No bed yet');
});

test('illnesses stand once, whichever of two places names them, and resolved ones not at all', () => {
  const records = [{ condition: 'Asthma, unspecified' }, { condition: 'Malaria', status: 'resolved' }];
  // The known names are taken out whole before the rest is split at commas, so "unspecified" does
  // not turn up as an illness. Malaria is known but resolved and disappears from the text, too,
  // which leaves Gout.
  expect(conditionNames(records, 'asthma, unspecified, Malaria, Gout')).toEqual([
    'Asthma, unspecified',
    'Gout',
  ]);
  // With no records to compare, nobody can tell whether the comma parts two names, so the text
  // stays in one piece.
  expect(conditionNames([], 'Asthma, unspecified')).toEqual(['Asthma, unspecified']);
  const inRecord = 'Sickle cell anaemia, Anaemia,Gout';
  // The resolved Anaemia is removed only where it stands as a name of its own, not from the end of
  // "Sickle cell anaemia".
  expect(conditionNames([{ condition: 'Anaemia', status: 'resolved' }], inRecord)).toEqual([
    'Sickle cell anaemia',
    'Gout',
  ]);
});

// Measured at 11:00 on 6 March, the first stay has lasted 25 hours. Thirty seconds already count
// as one minute. A released stay is counted up to its release, 10:00 to 12:20, and without a
// release time its duration stays empty. A bed to which the patient moved makes it a transfer.
test.each([
  [{ status: 'active', allocatedAt: '2026-03-05T10:00:00Z' }, '1d 1h', 'Active'],
  [{ status: 'active', allocatedAt: '2026-03-06T10:59:30Z' }, '1m', 'Active'],
  [
    { status: 'released', allocatedAt: '2026-03-05T10:00:00Z', releasedAt: '2026-03-05T12:20:00Z' },
    '2h 20m',
    'Released',
  ],
  [{ status: 'released', allocatedAt: '2026-03-05T10:00:00Z', transferredToBedId: 'b' }, '', 'Transferred'],
])('a stay says how long it took and how it ended', (entry, duration, state) => {
  // The time is passed in, so the durations do not depend on when the test runs.
  const now = new Date('2026-03-06T11:00:00Z');
  const hold = { id: 'h1', bedId: 'b1', wardId: 'w1', patientId: id, patientName: 'Ana Kila', ...entry };
  expect(bedEntry(hold, [], now)).toMatchObject({ duration, state });
});
