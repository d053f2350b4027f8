/*
 * Pins down the rules of the birth form: what is refused at which desk, what is sent for a live
 * birth, a stillbirth and an edit, and which facts only raise a question. Most cases start from
 * one complete live birth and change a field or two, so a failure points at the rule for that
 * field. Births for the lateness checks are placed relative to the present, because those rules
 * compare with the clock; the questions about the mother use fixed dates.
 */
import { describe, expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { birthOf } from '../../services/birth';
import {
  type BirthForm,
  birthBody,
  birthFacts,
  changedFacts,
  checkBirth,
  createBirthFormDefaults,
  type Delivery,
  doubtAboutMother,
  doubtAboutOrder,
  formOfBirth,
  nextBaby,
  recordedWeeks,
  stillbirthBody,
  weeksQuestion,
} from './birthForm';

const DOCTOR = '6c1b2a30-0000-4000-a000-000000000001';
const SUPERVISOR = '6c1b2a30-0000-4000-a000-000000000002';
/**
 * Negative hours lie in the future: -4 / 60 is four minutes from now.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);
/**
 * Cutting to hours and minutes drops up to a minute, so ten minutes ahead is still more than nine.
 * Keep such a margin when adding cases close to a limit.
 */
const time = (date: Date) => date.toTimeString().slice(0, 5);
const born = (hours: number) => ({
  birthDate: toIsoDay(hoursAgo(hours)),
  birthTime: time(hoursAgo(hours)),
});

/**
 * The changes are spread last, so a case can also replace the time of birth, which is otherwise
 * two hours ago. The case 'all there' proves that this form has no problems of its own.
 */
const live = (changes: Partial<BirthForm> = {}): BirthForm => ({
  ...createBirthFormDefaults(),
  babies: 1,
  outcome: 'live_birth',
  sex: 'female',
  deliveryMode: 'normal',
  placeOfBirth: 'Labour Ward',
  clinician: { userId: DOCTOR, name: 'Daniel Okuk' },
  ...born(2),
  ...changes,
});
/**
 * The user is also the clinician of the form above, so an expected DOCTOR may stand for either.
 */
const delivery: Delivery = { desk: 'doctor', motherId: 'mother', order: 1, groupId: 'group', userId: DOCTOR };

test('an untouched form says nothing about a baby, and is not sent', () => {
  const problems = checkBirth(createBirthFormDefaults(), 'doctor');
  // Other problems may be reported as well; these are the ones that must not be missing.
  expect(Object.keys(problems)).toEqual(
    expect.arrayContaining(['babies', 'outcome', 'sex', 'deliveryMode', 'birthDate', 'clinician']),
  );
});

describe('what is wrong', () => {
  // Each row holds its name, the changes to the complete form, the desk and the exact fields that
  // must be refused.
  test.each<[string, Partial<BirthForm>, Parameters<typeof checkBirth>[1], string[]]>([
    ['all there', {}, 'doctor', []],
    ['four minutes ahead: clocks differ', born(-4 / 60), 'doctor', []],
    ['ten minutes ahead', born(-10 / 60), 'doctor', ['birthTime']],
    ['kilograms in place of grams', { birthWeightGrams: 3 }, 'doctor', ['birthWeightGrams']],
    ['400 weeks', { gestationalAgeWeeks: 400 }, 'frontdesk', ['gestationalAgeWeeks']],
    ['45 weeks of a living baby', { gestationalAgeWeeks: 45 }, 'doctor', []],
    [
      '45 weeks of a stillborn one',
      { gestationalAgeWeeks: 45, outcome: 'stillbirth' },
      'doctor',
      ['gestationalAgeWeeks'],
    ],
    ['nowhere, at a doctor', { placeOfBirth: ' ' }, 'doctor', []],
    ['nowhere, at the desk', { placeOfBirth: ' ' }, 'frontdesk', ['placeOfBirth']],
    ['nobody attended, at the desk', { clinician: null }, 'frontdesk', []],
    ['two days late, a nurse', born(49), 'nurse', ['approver']],
    [
      'two days late, approved by herself',
      { ...born(49), approver: { userId: DOCTOR } },
      'nurse',
      ['approver'],
    ],
    ['two days late, approved', { ...born(49), approver: { userId: SUPERVISOR } }, 'nurse', []],
    ['two days late, a doctor', born(49), 'doctor', []],
    [
      'late for another reason, a nurse',
      { ...born(49), backDateReason: 'other', approver: { userId: SUPERVISOR } },
      'nurse',
      ['backDateReasonNote'],
    ],
    ['into the unit without a reason', { admitToNicu: true }, 'doctor', ['nicuAdmissionReason']],
    [
      'a dose from a vial without its lot',
      { birthVaccines: { d1: { label: 'BCG', given: true, source: 'manual', lotNumber: ' ' } } },
      'doctor',
      ['birthVaccines'],
    ],
  ])('%s', (_, changes, desk, wrong) => {
    // The third argument is left undefined because there is no earlier registration to compare
    // with. The last is who is signed in, which is why DOCTOR as approver is refused to the nurse
    // as her own approval, while SUPERVISOR is accepted.
    expect(Object.keys(checkBirth(live(changes), desk, undefined, DOCTOR))).toEqual(wrong);
  });
});

test('twins go out as first and second of one group, the second with findings of its own', () => {
  const first = live({
    babies: 2,
    birthWeightGrams: 2310,
    apgar1: 8,
    firstName: 'Ana',
    fatherName: 'Tevita',
  });
  // What was found on the first baby is emptied so it cannot pass for the second one's; what
  // belongs to the delivery, such as father, date and number of babies, is carried over.
  const second = nextBaby(first);
  expect(second).toMatchObject({
    outcome: '',
    sex: '',
    deliveryMode: '',
    birthWeightGrams: '',
    firstName: '',
  });
  expect(second).toMatchObject({ fatherName: 'Tevita', birthDate: first.birthDate, babies: 2 });
  // The place in the set comes from the delivery, not from the form, while the number of babies in
  // the form makes it a multiple birth.
  expect(birthBody({ ...live({ babies: 2 }) }, { ...delivery, order: 2 })).toMatchObject({
    isMultipleBirth: true,
    birthOrderInSet: 2,
    multipleDeliveryGroupId: 'group',
  });
});

test('doses of a birth that is registered late were given then, and somebody answers for the delay', () => {
  // The spaces around the lot are there to be trimmed, and a lot typed by hand must go out with
  // skipStock, as no batch was picked for it.
  const birthVaccines = { bcg: { label: 'BCG', given: true, source: 'manual', lotNumber: ' BC1 ' } };
  // Neither a note nor an approver is filled in, so both in the expected body are supplied by
  // birthBody. The doses must bear the time of birth, 50 hours ago, and not the time of entry.
  const body = birthBody(live({ ...born(50), birthVaccines, backDateReason: 'other' }), delivery);
  expect(body).toMatchObject({
    backDateReason: 'other',
    backDateReasonNote: 'Delayed entry from delivery register',
    backDateApprovedBy: DOCTOR,
    birthVaccinations: [
      { scheduleTemplateId: 'bcg', lotNumber: 'BC1', skipStock: true, administeredDate: body.dateOfBirth },
    ],
  });
});

test('a stillbirth without weeks or kind is sent without them', () => {
  const body = stillbirthBody(live({ outcome: 'stillbirth' }), delivery);
  // The trip through JSON drops keys whose value is undefined, as sending does; without it such a
  // key would still count as a property.
  expect(JSON.parse(JSON.stringify(body))).not.toHaveProperty('gestationalAgeWeeks');
  expect(JSON.parse(JSON.stringify(body))).not.toHaveProperty('classification');
});

test('an edit sends what was changed, what was emptied as nothing, and keeps seconds that nobody typed', () => {
  const birth = birthOf({
    _id: 'b1',
    registrationNumber: 'BR-1',
    dateOfBirth: '2026-03-05T04:12:37.000Z',
    fatherName: 'Tevita',
    childGender: 'male',
    apgarScore: '7/9',
  });
  // The single score '7/9' is split into the values at one and five minutes, and weeks that were
  // never recorded become an empty field rather than 0.
  const before = formOfBirth(birth);
  expect(before).toMatchObject({ apgar1: 7, apgar5: 9, gestationalAgeWeeks: '' });
  const after = { ...before, fatherName: '', firstName: 'Sione' };
  // An untouched form must yield no changes at all. The time of birth is then not sent, and its 37
  // seconds stay as they were.
  expect(changedFacts(birthFacts(before, 'nurse'), birthFacts(before, 'nurse'))).toEqual({});
  expect(changedFacts(birthFacts(before, 'nurse'), birthFacts(after, 'nurse'))).toEqual({
    childFirstName: 'Sione',
    fatherName: null,
  });
  // Named in its own record since, a child is not "Not named yet" here.
  const named = formOfBirth(birthOf({ ...birth.raw, childPatient: { firstName: 'Ana', lastName: 'Vuli' } }));
  expect(named).toMatchObject({ firstName: 'Ana', lastName: 'Vuli' });
  // Of another mother only the id is sent; her other fields in the form are not facts of the
  // birth.
  const corrected = { ...before, mother: { _id: 'm2', gender: 'female' } };
  expect(changedFacts(birthFacts(before, 'nurse'), birthFacts(corrected, 'nurse'))).toEqual({
    motherId: 'm2',
  });
  // Neither what the registration never said is asked for now, nor why it was late.
  expect(checkBirth(before, 'nurse', before)).toEqual({});
  // The earlier form is what makes the difference: a gap that was already there is let through,
  // but sex was 'male' before, so emptying it now is a problem.
  expect(checkBirth({ ...before, sex: '' }, 'nurse', before)).toHaveProperty('sex');
});

test('weeks that are not those of the antenatal record are asked about', () => {
  // From 31 December to 4 March are 63 days, or 9 weeks, and 40 - 9 gives 31.
  const recorded = recordedWeeks({ dueOn: '2027-03-04' }, '2026-12-31');
  expect(recorded).toBe(31);
  expect(weeksQuestion(41, recorded)).toBe('41 weeks? Her antenatal record says 31.');
  // Two weeks of difference pass without a question, and so does any number when the record gives
  // none to compare with.
  expect([weeksQuestion(33, recorded), weeksQuestion(41, undefined)]).toEqual(['', '']);
});

// Each row gives what is known of the woman and the doubt expected; the pattern /^$/ stands for no
// doubt. A due date of 8 July is 27 weeks after the birth, hence 40 - 27 = 13 weeks. One of 20
// November is more than 40 weeks away, so that pregnancy began after this birth and says nothing
// against it.
test.each([
  ['three weeks after another birth', { lastBirthAt: '2026-12-11T03:00:00Z' }, /less than 24 weeks/],
  ['with the twin of that day', { lastBirthAt: '2026-12-31T02:10:00Z' }, /^$/],
  ['ten months after another birth', { lastBirthAt: '2026-03-01T03:00:00Z' }, /^$/],
  ['13 weeks pregnant', { pregnancy: { dueOn: '2027-07-08' } }, /she was 13 weeks pregnant/],
  ['31 weeks pregnant', { pregnancy: { dueOn: '2027-03-04' } }, /^$/],
  ['54 years old', { dateOfBirth: '1972-01-02' }, /^$/],
  ['a namesake of 79 years', { dateOfBirth: '1947-05-01' }, /79 years old/],
  ['a namesake who died a week before', { deceasedDate: '2026-12-24T10:00:00Z' }, /She died on 24 Dec/],
  ['somebody who died of it', { deceasedDate: '2026-12-31T10:00:00Z' }, /^$/],
  ['pregnant again since', { pregnancy: { dueOn: '2027-11-20' } }, /^$/],
])('whether a woman gave birth on 31 December: %s', (_, known, doubt) => {
  const form = { birthDate: '2026-12-31', birthTime: '12:40' };
  // An empty last birth means none is known, and a row that has one overrides it.
  expect(doubtAboutMother({ lastBirthAt: '', ...known }, form)).toMatch(doubt);
});

test('a second twin that would be older than the first is asked about', () => {
  const first = { birthDate: '2026-12-31', birthTime: '23:55' };
  // The doubt names the time of the first twin, so the person can see which of the two to correct.
  expect(doubtAboutOrder({ ...first, birthTime: '23:45' }, first)).toContain('23:55');
  // Date and time have to be compared together: by the clock alone 00:05 would come before 23:55.
  expect(doubtAboutOrder({ birthDate: '2027-01-01', birthTime: '00:05' }, first)).toBe('');
  // Without an earlier baby there is nothing to compare, so the first one raises no doubt.
  expect(doubtAboutOrder(first)).toBe('');
});
