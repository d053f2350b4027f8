/*
 * Checks how a ward's row and its statement lines become the kitchen's list of beds, the flags,
 * the questions before dispatch and the stage of the trolley. The rows are built by wardRow from
 * only the fields that a test is about, and the days and times are fixed, so the results do not
 * depend on the clock.
 */
import { expect, test } from 'vitest';
import { type StatementLine, wardRow } from '../services/cateringRecords';
import { fastInWords } from '../services/fasting';
import { bedsOfWard, flagsOf, stageOf, toLookAt } from './wardBeds';

const today = '2026-03-04';
const bed = (number: string, fields: object = {}) => ({
  patientId: `p${number}`,
  bedLabel: `SW-${number}`,
  patientName: `Patient ${number}`,
  ...fields,
});
/**
 * The patientId is the same as that of bed() with the same number, which is how a line, an alert
 * and a fast meet in one bed.
 */
const line = (number: string, fields: object = {}) =>
  ({
    ...bed(number),
    diet: 'normal',
    specialDiet: '',
    recommendedBy: '',
    fasting: false,
    ...fields,
  }) as StatementLine;
const peanut = { flag: 'clash', allergens: ['Peanut'] };

test('the ward’s list begins with who must not eat, and leaves out the usual trays', () => {
  // Bed 09 both fasts and has an allergy: it must appear once, and the fast wins.
  const row = wardRow({
    fastingBeds: [bed('09')],
    alerts: [bed('02', peanut), bed('09', peanut), bed('07', { flag: 'check', allergies: ['shell?'] })],
  });
  const lines = [
    line('01'),
    line('02', { diet: 'soft' }),
    line('09'),
    line('06', { diet: 'special', specialDiet: 'Diabetic', recommendedBy: 'Maria Hane' }),
  ];
  // Bed 01 has a normal diet and nothing else, so it drops out. The rest is sorted by what is
  // served before the bed number, which puts 07 ahead of 06.
  const beds = bedsOfWard(row, lines, { today });
  expect(beds[1]!.why).toMatch(/^Light or soft · No peanut/);
  // A bare name would read like a second patient in the bed.
  expect(beds[3]!.why).toBe('Recommended by Maria Hane');
  expect(beds.map(({ bed: at, what }) => [at, what])).toEqual([
    ['SW-09', 'NO MEAL'],
    ['SW-02', 'SAFE MEAL'],
    ['SW-07', 'Check with ward'],
    ['SW-06', 'Diabetic'],
  ]);
});

test('a diet that was changed after the signature counts, and says so', () => {
  const change = { patientId: 'p01', line: { diet: 'special', specialDiet: 'Renal' } };
  const row = wardRow({ amendments: [change], statement: { status: 'signed' } });
  // The signed line says normal. The change replaces it, and without an acknowledgement it counts
  // as new.
  expect(bedsOfWard(row, [line('01')], { today })).toMatchObject([{ what: 'Renal', isNew: true }]);
  // A normal diet with a note is no standard tray. Bed 02 has its note from the signed line, so
  // its reason does not say that it was told later.
  const noted = wardRow({
    amendments: [{ patientId: 'p01', line: { diet: 'normal', note: 'Pureed only' } }],
    statement: { status: 'signed' },
  });
  expect(bedsOfWard(noted, [line('01'), line('02', { note: 'Chokes' })], { today })).toMatchObject([
    { what: 'See note', why: 'Pureed only · told after the statement' },
    { what: 'See note', why: 'Chokes' },
  ]);
});

test('whoever has left gets no tray unless it has to follow them, and who has come with a diet is there', () => {
  const follows = { place: 'MW-98, Medical Ward', serve: 'safe', tray: 'safe meal without egg' };
  // Any text in acknowledgedAt counts as acknowledged. Patients 01 and 02 have both left, but only
  // 01 is unacknowledged and still shown; 03 stays because its tray follows, and 05 is found
  // through its amendment, having no line.
  const row = wardRow({
    amendments: [
      { ...bed('03'), line: null, follows, acknowledgedAt: 'x' },
      { patientId: 'p01', line: null },
      { patientId: 'p02', line: null, acknowledgedAt: 'x' },
      { ...bed('05'), line: { diet: 'special', specialDiet: 'Renal' } },
    ],
  });
  const diabetic = { diet: 'special', specialDiet: 'Diabetic' };
  const beds = bedsOfWard(row, [line('01', diabetic), line('02', diabetic)], { today });
  expect(beds.map(({ who, what, why }) => [who, what, why])).toEqual([
    ['Patient 01', 'NO MEAL', 'Has left the ward · told after the approval'],
    ['Patient 03', 'Tray follows', 'Take it to MW-98, Medical Ward: safe meal without egg'],
    ['Patient 05', 'Renal', 'told after the approval'],
  ]);
});

test('an allergy does not hide that somebody began to fast after the count', () => {
  const row = wardRow({
    alerts: [bed('02', peanut), bed('03', peanut)],
    amendments: [{ patientId: 'p9', createdAt: '2026-03-04T10:42:00Z' }],
    statement: { status: 'signed' },
  });
  // Two beds with the same allergen name it once and count 2. The amendment has its own flag
  // beside it.
  expect(flagsOf(row, 'UTC').map(({ text }) => text)).toEqual(['Peanut allergy, 2', 'Amended 10:42']);
});

test('of a ward that had not signed by the approval every bed without a tray and every safe one is looked at', () => {
  const statement = { status: 'signed', signedAt: '2026-03-04T10:30:00Z' };
  const row = { statement, fastingBeds: [bed('09')], alerts: [bed('02', peanut)], totals: { meals: 11 } };
  const beds = ['SW-09 Patient 09: NO MEAL', 'SW-02 Patient 02: SAFE MEAL, no peanut'];
  // Signed at 10:30, after the approval at 10:00: the approval rested on no list, so the beds are
  // named.
  expect(toLookAt(wardRow(row), '2026-03-04T10:00:00Z')).toEqual(beds);
  // Approved at 11:00, after the signature, and no change is open: nothing is left to ask.
  expect(toLookAt(wardRow(row), '2026-03-04T11:00:00Z')).toEqual([]);
  // A number in approvedTrays makes the ward late whatever the times say, and 12 against 11 meals
  // adds the first line.
  expect(toLookAt(wardRow({ ...row, approvedTrays: 12 }), '2026-03-04T11:00:00Z')).toEqual([
    '12 trays approved; the list that was signed since has 11',
    ...beds,
  ]);
  // An unsigned ward never takes the short way out, so no time of approval is needed here.
  const unsigned = wardRow({ ...row, statement: { status: 'missing' }, neededTrays: 13 });
  expect(toLookAt(unsigned)[0]).toBe('11 trays by an earlier count; who is there now needs 13');
});

test('a fast of yesterday names its day', () => {
  const fast = { fastingUntil: '', fastingReason: 'Before theatre', fastingUntilMode: 'after_theatre' };
  // The fast began the evening before and gets its weekday and date; theatre is today and gets the
  // time alone.
  expect(
    fastInWords(
      { ...fast, fastingFrom: '2026-03-03T22:00:00Z', theatreAt: '2026-03-04T08:00:00Z' },
      'UTC',
      today,
    ),
  ).toBe('Fasting since Tue 3 Mar 22:00, theatre 08:00');
  const open = { ...fast, fastingUntilMode: 'open', theatreAt: '', fastingFrom: '2026-03-04T06:00:00Z' };
  expect(fastInWords(open, 'UTC', today)).toBe(
    'Fasting since 06:00, before theatre, until a nurse restarts the diet',
  );
});

test('a trolley waits for the approval, then for somebody to send it, then for the ward', () => {
  const sent = { dispatchedAt: 'x' };
  expect(stageOf(wardRow({}), false)).toBe('waiting_approval');
  expect(stageOf(wardRow({}), true)).toBe('to_dispatch');
  expect(stageOf(wardRow({ delivery: sent }), true)).toBe('on_the_way');
  // Both times are set here, so the receipt has to be looked at before the dispatch.
  expect(stageOf(wardRow({ delivery: { ...sent, receivedAt: 'y' } }), true)).toBe('delivered');
});
