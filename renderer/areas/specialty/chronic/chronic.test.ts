/*
 * Pins down the rules behind the chronic care screens: what a review may contain, what of it is
 * sent, when the next one falls due, and how readings and treatments stand against targets. A
 * blank review, a small catalogue and a patient with three conditions serve as shared fixtures,
 * and tests spread them into new objects with their own changes. Many cases sit right on a limit,
 * so they show on which side the limit itself falls. Days are passed in where the outcome would
 * otherwise depend on the current date.
 */
import { expect, test } from 'vitest';
import { shareOfPrevious } from '../shared/CascadeFunnel';
import { readingRows, treatmentSteps } from './controlRules';
import { pressureBand } from './figures';
import { ncdCatalogueOf, ncdPatientOf, ncdTrendsOf } from './ncdRecords';
import {
  activeConditions,
  buildChronicCareReview,
  daysLate,
  filledSteps,
  holdsFinding,
  newReview,
  nextReviewDay,
  problemsOf,
  reviewTargets,
} from './reviewRules';

/**
 * A review for somebody without earlier ones, so nothing is carried over into it.
 */
const blank = newReview([]);
const said = (changes: object) => problemsOf({ ...blank, ...changes }).map(({ text }) => text);

test('a pressure has two values, the lower one below the other', () => {
  expect(said({ systolicBP: 120 })).toEqual(['Record both the systolic and the diastolic blood pressure.']);
  // Equal values are refused too: the lower one has to be strictly below.
  expect(said({ systolicBP: 120, diastolicBP: 120 })).toEqual([
    'Diastolic blood pressure must be lower than systolic.',
  ]);
  expect(said({ systolicBP: 120, diastolicBP: 80 })).toEqual([]);
});

test('a value is taken up to its bound', () => {
  // The bound itself is still allowed, and the first value past it is refused.
  expect(said({ fastingGlucose: 1000 })).toEqual([]);
  expect(said({ fastingGlucose: 1001 })).toEqual(['Fasting glucose must be between 10 and 1000.']);
});

test('a glucose that looks like mmol/L is asked back, and kept once it is meant', () => {
  // Glucose in mmol/L times 18 gives mg/dL, so 15 is offered as 270.
  const [problem] = problemsOf({ ...blank, fastingGlucose: 15 });
  expect(problem).toMatchObject({ field: 'fastingGlucose', instead: 270 });
  // Naming the field in lowGlucose says that the low number is meant, which silences the question.
  // It does not lift the lower bound of 10, as the 5 below shows.
  expect(problemsOf({ ...blank, fastingGlucose: 15, lowGlucose: ['fastingGlucose'] })).toEqual([]);
  // Nobody has 5 mg/dL, whatever somebody says.
  expect(problemsOf({ ...blank, fastingGlucose: 5, lowGlucose: ['fastingGlucose'] })).toHaveLength(1);
  // The offered number has to pass by itself, or accepting it would raise the next question.
  expect(problemsOf({ ...blank, fastingGlucose: 270 })).toEqual([]);
});

test('a meter that shows LO is asked for no unit, and the notes say what it showed', () => {
  // The number stands in for the word on the meter. Without meterShows a 10 would look like
  // mmol/L; with it no question is raised, and the word goes in front of the notes that were
  // typed.
  const draft = { ...blank, randomGlucose: 10, meterShows: { randomGlucose: 'LO' }, notes: 'Sweats' };
  expect(problemsOf(draft)).toEqual([]);
  expect(buildChronicCareReview(draft)).toMatchObject({
    randomGlucose: 10,
    notes: 'Random glucose: the meter showed LO. Sweats',
  });
});

/**
 * The newest review comes first and lacks height and smoking, so both must be found in the older
 * one.
 */
const before = ncdPatientOf({
  reviews: [
    { _id: '2', reviewedAt: '2026-11-01T09:00:00Z', weightKg: 80 },
    { _id: '1', reviewedAt: '2026-06-01T09:00:00Z', heightCm: 170, smoking: 'current' },
  ],
}).reviews;

test('what an earlier review said is shown and not sent anew', () => {
  const review = newReview(before);
  expect(review).toMatchObject({
    heightCm: 170,
    smoking: 'current',
    carried: { smoking: expect.any(String) },
  });
  expect(holdsFinding(review)).toBe(false);
  // Height and smoking are filled in on the form but came from an earlier review, so just the
  // proposed date is left to send.
  expect(Object.keys(buildChronicCareReview(review))).toEqual(['nextReviewDate']);
  // Taking the field out of carried marks the answer as given today. The value is the same
  // "current" as before, yet now it is sent: the mark decides, not a comparison of values.
  const { smoking: _, ...carried } = review.carried;
  expect(buildChronicCareReview({ ...review, carried })).toMatchObject({ smoking: 'current' });
});

test('only what was entered is sent', () => {
  // Covers the ways in which a field can be empty: null, blank text, an unticked box and a check
  // without a result. None of them may reach the request.
  const sent = buildChronicCareReview({
    ...blank,
    weightKg: 70,
    hba1c: null,
    notes: '  ',
    counselling: { diet: true, salt: false },
    complications: { feet: null },
  });
  expect(sent).toEqual({ weightKg: 70, counselling: { diet: true }, nextReviewDate: nextReviewDay() });
});

test('a day for the next review fills no step', () => {
  // One entry per step of the form. The date is proposed anyway, so it must not make a step look
  // done.
  expect(filledSteps({ ...blank, nextReviewDate: '2027-03-31' })).toEqual([
    false,
    false,
    false,
    false,
    false,
  ]);
  // The second argument stands for today. A booked day in the future gives 0 and not a negative
  // count.
  expect(daysLate('2026-12-28', '2026-12-31')).toBe(3);
  expect(daysLate('2027-01-02', '2026-12-31')).toBe(0);
});

/**
 * One condition for each way of judging that the tests need, and two drug classes with the same
 * target, so that counting classes can be told apart from counting targets.
 */
const catalogue = ncdCatalogueOf({
  conditions: [
    { code: 'hypertension', label: 'Hypertension', measured: 'bp' },
    { code: 'diabetes_type2', label: 'Type 2 diabetes', measured: 'glycaemia' },
    { code: 'copd', label: 'COPD', measured: 'assessed' },
  ],
  conditionTargets: { hypertension: ['blood_pressure'] },
  drugClasses: [
    { code: 'ccb', label: 'Calcium channel blocker', target: 'blood_pressure' },
    { code: 'ace', label: 'ACE inhibitor', target: 'blood_pressure' },
  ],
});
/**
 * The COPD entry is resolved on purpose: it shows that conditions of the past are left out.
 */
const { conditions } = ncdPatientOf({
  conditions: [
    {
      _id: 'h',
      condition: 'hypertension',
      status: 'active',
      controlStatus: 'uncontrolled',
      effectiveTargets: { systolic: 140, diastolic: 90 },
    },
    {
      _id: 'd',
      condition: 'diabetes_type2',
      status: 'active',
      effectiveTargets: { hba1c: 7, fastingGlucose: 126 },
    },
    { _id: 'c', condition: 'copd', status: 'resolved' },
  ],
});

// Counted from 2026-10-31 there are three outcomes: three months, one month or one week. One month
// ends on 30 November because there is no 31st. In the second case the fasting glucose of 140 is
// above 126, but the HbA1c of 6.5 is below 7 and prevails. A fasting glucose of exactly 126 still
// counts as at its limit.
test.each([
  ['nothing measured', {}, '2027-01-31'],
  ['at the target', { systolicBP: 138, diastolicBP: 88, hba1c: 6.5, fastingGlucose: 140 }, '2027-01-31'],
  ['a pressure above the target', { systolicBP: 152, diastolicBP: 88 }, '2026-11-30'],
  ['a fasting glucose at its limit', { fastingGlucose: 126 }, '2027-01-31'],
  ['a fasting glucose above it', { fastingGlucose: 127 }, '2026-11-30'],
  ['judged by hand', { conditionControl: { copd: 'uncontrolled' } }, '2026-11-30'],
  ['a dangerous pressure', { systolicBP: 182, diastolicBP: 124 }, '2026-11-07'],
])('the better controlled, the later the next review: %s', (_, changes, day) => {
  const targets = reviewTargets(conditions, catalogue.conditions);
  expect(nextReviewDay({ ...blank, ...changes }, targets, {}, '2026-10-31')).toBe(day);
});

test('only conditions of now are asked about', () => {
  // Hypertension and diabetes are active and measured, so nothing remains to be assessed by hand;
  // the resolved COPD sets neither respiratory flag.
  expect(activeConditions(conditions, catalogue.conditions)).toEqual({
    isDiabetic: true,
    isRespiratory: false,
    isAsthmatic: false,
    assessed: [],
  });
});

test('each reading is held against the target, and one in an unclear unit decides nothing', () => {
  const at = '2026-11-01T09:00:00Z';
  const trends = ncdTrendsOf({
    bp: [
      { at, source: 'review', systolic: 152, diastolic: 80 },
      { at, source: 'vitals', systolic: 139, diastolic: 89 },
    ],
    hba1c: [{ at, source: 'review', value: 7 }],
    glucose: [
      { at, source: 'review', value: 126, type: 'fasting' },
      { at, source: 'review', value: 12, type: 'fasting' },
      { at, source: 'review', value: 300, type: 'random' },
    ],
  });
  // 152 fails against 140, and 139/89 passes against 140/90. An HbA1c of exactly 7 fails while a
  // fasting glucose of exactly 126 passes, so the two limits are treated differently. The 12 may
  // be in the other unit and the 300 is a random value without a target, hence null for both.
  const rows = readingRows(conditions, catalogue, trends, []);
  expect(rows.map(({ label, points }) => [label, points.map(({ ok }) => ok)])).toEqual([
    ['Hypertension', [false, true]],
    ['Type 2 diabetes', [false, true, null, null]],
  ]);
});

test('the step of a treatment is how many kinds of medicine are taken', () => {
  // The cast lets a medicine with just these two fields pass as a full record. An empty stop date
  // means that it is still taken.
  const medicine = (drugClass: string, stoppedAt = '') => ({ drugClass, stoppedAt }) as never;
  const step = (medicines: never[]) => treatmentSteps(conditions, catalogue, medicines)[0]?.step;
  expect(step([])).toBe(0);
  // Two medicines of one class count once and the stopped one not at all, which leaves step 1.
  expect(step([medicine('ccb'), medicine('ccb'), medicine('ace', '2026-10-01')])).toBe(1);
});

// The target itself already counts as above: 139 is the last value that is at target.
test.each([
  [139, 'At target'],
  [140, 'Above target'],
  [160, 'High'],
  [230, 'Severe'],
])('a systolic pressure of %i against 140 is "%s"', (systolic, label) =>
  expect(pressureBand(systolic, 140).label).toBe(label),
);

test('a step of a cascade is compared with the one before, or with all where it is no part of that', () => {
  const shares = (...values: number[]) =>
    values.map((_, at) =>
      shareOfPrevious(
        values.map(value => ({ value })),
        at,
      ),
    );
  // 40 of 50 is 80% and 0 of 40 is 0%. After a step of 0 there is nothing to divide by, so a dash
  // stands there.
  expect(shares(50, 40, 0, 0)).toEqual(['100%', '80% of prev', '0% of prev', '— of prev']);
  // 40 is more than the 20 before it and so cannot be a part of it; it is compared with the first
  // value instead, 40 of 50.
  expect(shares(50, 20, 40)).toEqual(['100%', '40% of prev', '80% of all']);
});

test('what nobody has measured is neither above nor at its target', () => {
  const standing = (controlStatus: string) =>
    treatmentSteps([{ ...conditions[0]!, controlStatus }], catalogue, [])[0]?.isAbove;
  // Undefined is a third answer beside true and false. Code that uses isAbove must not treat it as
  // "at target".
  expect(['uncontrolled', 'controlled', 'unknown'].map(standing)).toEqual([true, false, undefined]);
});

test('a value is held against the target of the condition that it decides', () => {
  const targets = (condition: string, effectiveTargets: object) => ({
    condition,
    status: 'active',
    effectiveTargets,
  });
  // Both conditions carry targets for pressure and HbA1c, but each has a say just in what it is
  // judged by: pressure comes from hypertension, the sugars from diabetes. The stray HbA1c of 7 is
  // ignored, and running both orders shows that the position in the list does not matter.
  const own = targets('hypertension', { systolic: 130, diastolic: 80, hba1c: 7 });
  const others = targets('diabetes_type2', { systolic: 140, diastolic: 90, hba1c: 8, fastingGlucose: 126 });
  for (const all of [
    [own, others],
    [others, own],
  ])
    expect(reviewTargets(all, catalogue.conditions)).toEqual({
      systolic: 130,
      diastolic: 80,
      hba1c: 8,
      fastingGlucose: 126,
    });
  // Diabetes alone gives no pressure target, although its record holds 140/90.
  expect(reviewTargets([others], catalogue.conditions).systolic).toBeUndefined();
});

test('a condition judged by hand says nothing of a target, and each target stands once', () => {
  // Stroke is judged by hand here and shares the blood pressure target with hypertension, which is
  // added when a second status is given.
  const steps = (heart: string, pressure?: string) =>
    treatmentSteps(
      [
        { ...conditions[0]!, condition: 'stroke', controlStatus: heart },
        ...(pressure ? [{ ...conditions[0]!, controlStatus: pressure }] : []),
      ],
      {
        ...catalogue,
        conditions: [...catalogue.conditions, { code: 'stroke', label: 'Stroke', measured: 'assessed' }],
        conditionTargets: { hypertension: ['blood_pressure'], stroke: ['blood_pressure', 'lipids'] },
      },
      [],
    ).map(({ target, isAbove }) => [target, isAbove]);
  // "Uncontrolled" for a stroke does not say which target was missed, so both ladders stay without
  // a verdict.
  expect(steps('uncontrolled')).toEqual([
    ['blood_pressure', undefined],
    ['lipids', undefined],
  ]);
  // The shared target appears once and takes its verdict from hypertension, the condition measured
  // by pressure, even though stroke comes first in the list.
  expect(steps('controlled', 'uncontrolled')).toEqual([
    ['blood_pressure', true],
    ['lipids', undefined],
  ]);
});
