/*
 * Checks the dental rules by calling them as plain functions, with nothing rendered and no server
 * asked. Small builders such as `item`, `plan` and `row` supply defaults that fit together, and a
 * test overrides just the field it is about. Some tests chain the rules as the program's data
 * would flow, for instance from a typed grid to what is sent, and from there back to words.
 */
import { expect, test } from 'vitest';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { clottingIn, thinnersIn } from './bleedingRules';
import { dentalPlanOf, differs, hasGrown, isSameVisit } from './dentalRecords';
import {
  buccalSites,
  chartingOf,
  EMPTY_ROW,
  type GumRow,
  gumsInWords,
  periodontalOf,
  teethToProbe,
} from './periodontalRules';
import { captionOf, gatherRadiographs, isStoredImageRef } from './radiographRules';
import { isBooked, recallAfter, recallNotes, recallState } from './recallRules';
import { dentitionAt, surfacesOf, toothInWords } from './teeth';

// The first digit is the quadrant and the second counts from the middle of the mouth. So 36 is
// quadrant 3, lower left, sixth tooth; quadrants 5 to 8 hold primary teeth, which makes 64 an
// upper left one.
test('teeth are told in words, from where the patient sits', () => {
  expect(toothInWords(36)).toBe('36, lower left first molar');
  expect(toothInWords(18)).toBe('18, upper right wisdom tooth');
  expect(toothInWords(64)).toBe('64, upper left primary first molar');
  expect(toothInWords(undefined)).toBe('all teeth');
});

test('the middle of the mouth is beside the mesial side of every tooth', () => {
  // As drawn: top, bottom, left, right, middle.
  expect(surfacesOf(16)).toEqual(['B', 'L', 'D', 'M', 'O']);
  // 16 is on the patient's right, drawn at the left, so its mesial side M comes fourth, as the
  // right edge; for 36 it comes third. The cheek side B is on top for upper teeth and at the
  // bottom for lower ones.
  expect(surfacesOf(36)).toEqual(['L', 'B', 'M', 'D', 'O']);
  // A front tooth has a biting edge, I, where a molar has O.
  expect(surfacesOf(11).at(-1)).toBe('I');
});

// An unknown age falls back to adult teeth.
test.each([
  [4, 'primary'],
  [6, 'mixed'],
  [13, 'adult'],
  [undefined, 'adult'],
])('with %s years there are %s teeth', (years, teeth) => expect(dentitionAt(years)).toBe(teeth));

/**
 * Recorded a day before the consent in `plan` and costing exactly its estimate of 70, so an
 * unchanged item is covered by it.
 */
const item = (id: string, more: object = {}) => ({
  _id: id,
  kind: 'procedure',
  code: 'filling',
  estimatedCost: 70,
  recordedAt: '2026-11-01T09:00:00Z',
  ...more,
});
/**
 * `more` is spread last, so a test can replace the consent, even by null.
 */
const plan = (items: object[], total: number, more: object = {}) =>
  dentalPlanOf({
    visits: [{ visitNumber: 1, label: 'Visit 1', subtotal: total, items }],
    outstandingTotal: total,
    consent: { _id: 'c', consentedAt: '2026-11-02T09:00:00Z', estimateTotal: 70, itemCount: 1 },
    ...more,
  });

test('a consent covers what was planned when it was given', () => {
  expect(hasGrown(plan([item('a')], 70))).toBe(false);
  expect(hasGrown(plan([item('a', { estimatedCost: 90 })], 90))).toBe(true);
  // As dear as before, and yet something else.
  expect(hasGrown(plan([item('b', { recordedAt: '2026-11-03T09:00:00Z' })], 70))).toBe(true);
  // Without a consent there is nothing that the plan could have outgrown.
  expect(hasGrown(plan([item('a')], 70, { consent: null }))).toBe(false);
});

test('nobody agrees to a plan that somebody has changed meanwhile', () => {
  const seen = plan([item('a')], 70);
  expect(differs(seen, plan([item('a')], 70))).toBe(false);
  // The total stays at 70; the item's own visit number alone makes the plans differ.
  expect(differs(seen, plan([item('a', { visitNumber: 2 })], 70))).toBe(true);
  expect(differs(seen, plan([item('b')], 70))).toBe(true);
});

const row = (changes: Partial<GumRow>): GumRow => ({ ...EMPTY_ROW, ...changes });

test('what was not measured is left out, and is no depth of 0', () => {
  // An empty text becomes null to keep the six places in order, while '0' stays a real depth.
  // Tooth 17 is untouched and gets no entry at all.
  const grid = { 16: row({ pd: ['3', '', '0', '', '', ''] }), 17: EMPTY_ROW };
  expect(chartingOf([17, 16], grid)).toEqual({
    measurements: { 16: { pd: [3, null, 0, null, null, null] } },
  });
});

test('both sides of a tooth can be read after they were recorded', () => {
  const bop = [false, false, false, false, true, true];
  const typed = row({ pd: ['3', '2', '', '6', '7', '5'], bop, calculus: '2' });
  // What would be sent is read back as if it were the answer, so both directions must agree on
  // field names and on the order of the sites.
  const { measurements } = periodontalOf({ ...chartingOf([16], { 16: typed }) });
  // A short dash stands for one site without a value, a long one for a whole group or grade that
  // is missing. Bleeding at places 4 and 5 reads as L and ML.
  expect(gumsInWords(measurements.get(16)!)).toEqual([
    ...['3 · 2 · –', '6 · 7 · 5', '—', '—', 'L ML'],
    ...['—', '—', '—', '2'],
  ]);
});

test.each([
  ['nothing was entered', {}, 'Enter at least one measurement.'],
  [
    'bleeding without a depth',
    { 16: row({ bop: [true, false, false, false, false, false] }) },
    'Tooth 16: enter at least one pocket depth before saving bleeding or mobility.',
  ],
  [
    'a depth that no pocket has',
    { 16: row({ pd: ['44', '', '', '', '', ''] }) },
    'Tooth 16: pocket depths are whole numbers from 0 to 15 mm.',
  ],
])('a charting is refused: %s', (_, grid, problem) => expect(chartingOf([16], grid)).toEqual({ problem }));

test('the sites of the left side are drawn from the middle outwards', () => {
  const gums = new Map([
    [11, { pd: [1, 2, 3, 0, 0, 0] }],
    [21, { pd: [1, 2, 3, 0, 0, 0] }],
  ]);
  // Index 2 is the mesial site. Tooth 11 runs 1, 2, 3 towards the middle and 21 starts there with
  // 3, so the two mesial sites meet.
  expect(buccalSites([11, 21], gums).map(({ pd }) => pd)).toEqual([1, 2, 3, 3, 2, 1]);
});

test('missing teeth are not probed', () => {
  const teeth = teethToProbe(tooth => tooth === 16);
  // 32 adult teeth less the missing one.
  expect(teeth).toHaveLength(31);
  expect(teeth).not.toContain(16);
});

test('who is expected today is not late', () => {
  // Months count from 0, so this is 31 December at 15:00. A recall at 9:00 that day has already
  // passed by the hour and still isn't overdue.
  const now = new Date(2026, 11, 31, 15);
  const on = (day: number) => new Date(2026, 11, day, 9).toISOString();
  expect(recallState(on(31), now)).toBe('Due this week');
  expect(recallState(on(30), now)).toBe('Overdue');
  // Day 38 of December rolls over to 7 January.
  expect(recallState(on(31 + 7), now)).toBe('Scheduled');
  expect(recallAfter(6, new Date(2026, 0, 15))).toBe(new Date(2026, 6, 15, 9).toISOString());
  expect(recallNotes('  ')).toBe('Dental recall');
});

test('a recall is booked once for a day, until somebody has come', () => {
  const dueAt = recallAfter(3);
  expect(isBooked([{ status: 'due', dueAt }], dueAt)).toBe(true);
  // A recall that is due on another day doesn't stand in the way.
  expect(isBooked([{ status: 'due', dueAt }], recallAfter(6))).toBe(false);
  expect(isBooked([{ status: 'done', dueAt }], dueAt)).toBe(false);
});

test('a study of the archive is no stored picture', () => {
  expect(isStoredImageRef('1.2.840.113619.2')).toBe(false);
  expect(isStoredImageRef('radiographs/26.png')).toBe(true);
});

test('radiographs stand by tooth, the newest first, without those entered by mistake', () => {
  const film = (id: string, toothNumber: number, recordedAt: string, more: object = {}) =>
    ({ ...item(id), toothNumber, recordedAt, surfaces: ['M', 'O'], xrayStudyId: id, ...more }) as never;
  const found = gatherRadiographs([
    film('a', 36, '2026-01-01'),
    film('b', 36, '2026-02-01'),
    film('c', 11, '2026-01-01', { voidedAt: '2026-01-02' }),
    film('d', 16, '2026-01-01'),
  ]);
  // Tooth 11 disappears because its one film was voided. Teeth come in ascending order although 36
  // was passed first, and within 36 the film of February precedes that of January.
  expect(found.map(({ tooth, entries }) => [tooth, entries.map(({ _id }) => _id)])).toEqual([
    [16, ['d']],
    [36, ['b', 'a']],
  ]);
  expect(captionOf(found[0]!.entries[0]!)).toBe('Tooth 16 MO · Filling');
});

test('a treatment that a colleague adds to a visit is not completed with it', () => {
  const visit = (...ids: string[]) =>
    dentalPlanOf({ visits: [{ visitNumber: 1, items: ids.map(_id => ({ _id })) }] }).visits[0]!;
  // The order of the items doesn't matter, only which ones there are.
  expect(isSameVisit(visit('a', 'b'), visit('b', 'a'))).toBe(true);
  expect(isSameVisit(visit('a'), visit('a', 'b'))).toBe(false);
  expect(isSameVisit(visit('a'), undefined)).toBe(false);
});

test('before an extraction it is told what makes somebody bleed now', () => {
  const orders = [
    { medicationName: 'Warfarin (3 mg)', status: 'dispensed' },
    { medicationName: 'Warfarin (1 mg)', status: 'dispensed' },
    { medicationName: 'Clopidogrel', status: 'discontinued' },
    { medicationName: 'Ticagrelor (90 mg)', status: 'dispensed' },
    { medicationName: 'Paracetamol', status: 'dispensed' },
  ];
  // Two strengths of warfarin give one name. Clopidogrel drops out because it was discontinued,
  // paracetamol because it is no thinner.
  expect(thinnersIn(orders.map(order => medicationOrderOf(order)))).toEqual(['warfarin', 'ticagrelor']);
  const found = [
    'Platelets 14 x10^9/L, noted 09:12',
    'Platelets 1,250 x10^9/L',
    'Potassium 6.8 mmol/L',
    'INR 7.2',
  ];
  const warnings = found.map(text => ({ kind: 'result', text, isUrgent: true }));
  // 1,250 platelets match the clotting words but are taken out again as far too many; 14 has too
  // few digits for that. Potassium has nothing to do with clotting.
  expect(clottingIn(warnings)).toEqual(['Platelets 14 ×10⁹/L, noted 09:12', 'INR 7.2']);
});
