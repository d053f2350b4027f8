/*
 * Checks the rules behind the intensive care views without rendering anything: limits by age,
 * critical values, corrections, the split of an entry, the hours of a day and the wording of
 * values and times. Most cases sit right at a boundary, one value on either side. Times are
 * counted back from one fixed moment that is passed in, so results do not depend on when the tests
 * run.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { rosterService } from '#areas/staff/services/rosterService';
import { addDays, followHospital, today } from '#core/kit/dates';
import { changedFields, checkCorrection, correctionOf } from './correctionRules';
import { checkEntry, entryWrites } from './entryRules';
import {
  classifyVitalValue,
  formatVitalNumber,
  ICU_VITAL_FIELDS,
  icuVitalFields,
  judgeIcuVital,
} from './icuVitals';
import { findNextShift } from './nextShift';
import { agoText } from './stayFacts';
import { hoursOf, isCorrectable, newestOf, valuesInWords } from './vitalsDay';
import { criticalIn } from './waitingVitals';

/**
 * Without an age this gives the adult field; a key that does not exist would fail in the test that
 * uses it.
 */
const field = (key: string, ageDays?: number) => icuVitalFields(ageDays).find(each => each.key === key)!;
/**
 * Without a zone the text is read as local time, so it is half past ten wherever the tests run.
 */
const now = Date.parse('2026-03-02T10:30:00');
const before = (minutes: number) => new Date(now - minutes * 60_000).toISOString();

// Hard limits still belong to what is allowed: 300 is merely rare, 301 impossible. "8O" ends in a
// letter and is no number. For FiO₂ the usual and the hard range both begin at 21, so 20 is an
// error without a warning before it.
test.each([
  ['heartRate', '300', 'warn'],
  ['heartRate', '301', 'error'],
  ['heartRate', '8O', 'error'],
  ['cvp', '-10', 'warn'],
  ['cvp', '-11', 'error'],
  ['fio2', '21', ''],
  ['fio2', '20', 'error'],
  ['gcs', '14', 'warn'],
  ['gcs', '', ''],
])('%s "%s" is "%s"', (key, value, expected) => {
  expect(classifyVitalValue(field(key), value)).toBe(expected);
});

test('a small child’s heart at 130 is usual, an adult’s is not', () => {
  expect([400, undefined].map(age => classifyVitalValue(field('heartRate', age), '130'))).toEqual([
    '',
    'warn',
  ]);
});

test('what depends on the age is not judged by adult limits where there are none for children', () => {
  // The field is the adult one on purpose, with the age given in the context alone: judgeIcuVital
  // itself must hold back the adult range from a child.
  const judged = (key: string, value: number, ageDays: number) =>
    judgeIcuVital(field(key), value, { ageDays })?.word;
  // At 5 days a MAP of 45 is not low and has no usual range to be called normal by, while 30 is
  // below the limit for that age. An adult's 60 is below 65.
  expect([
    judged('map', 45, 5),
    judged('diastolicBP', 30, 5),
    judged('map', 60, 14_000),
    judged('map', 30, 5),
  ]).toEqual([undefined, undefined, 'Low', 'Low']);
  expect(field('map', 5).typical).toBeUndefined();
});

test('no usual value lies beyond the scale of its line, where it would be drawn as an arrow', () => {
  // 6000 days still count as a child, since the border is 6575; undefined takes the adult fields.
  for (const ageDays of [5, 200, 700, 2000, 4000, 6000, undefined])
    for (const { key, typical, scale } of icuVitalFields(ageDays)) {
      // A field without a usual range is compared with its own scale and passes.
      const [least, most] = typical ?? scale;
      expect([scale[0] <= least, scale[1] >= most], `${key} at ${ageDays} days`).toEqual([true, true]);
    }
});

test('a newborn who breathes 90 times a minute can be recorded; a coma and a lost pressure are critical before a server says so', () => {
  // Under 365 days the hard limit for breaths is 120 instead of 80, so 90 is rare for the baby and
  // impossible for the adult.
  expect([5, undefined].map(age => classifyVitalValue(field('respiratoryRate', age), '90'))).toEqual([
    'warn',
    'error',
  ]);
  // The words follow the order of the fields, MAP before GCS, not that of the reading. A heart
  // rate of 80 is not mentioned.
  expect(criticalIn({ gcs: 8, map: 45, heartRate: 80 }, { ageDays: 14_000 })).toBe('MAP 45 mmHg, GCS 8 /15');
  expect(criticalIn({ gcs: 9, map: 45, heartRate: 170 }, { ageDays: 5 })).toBe('');
});

test('in a pregnancy a pressure is critical that others bear', () => {
  // A diastolic judgement is passed on when it is critical. Otherwise 110 falls through to the
  // usual range, which ends at 90, and reads "High".
  const judged = (key: string, value: number, isPregnant: boolean) =>
    judgeIcuVital(field(key), value, { ageDays: 10_000, isPregnant })?.word;
  for (const [key, value] of [
    ['systolicBP', 165],
    ['diastolicBP', 110],
  ] as const)
    expect([judged(key, value, true), judged(key, value, false)], key).toEqual(['Critical', 'High']);
});

test('settings go out apart from the vital signs of the same name, and not without their mode', () => {
  expect(checkEntry({ 'ventilator.peep': '5' })).toEqual({ 'ventilator.mode': 'Select a mode' });
  expect(checkEntry({ systolicBP: '60', diastolicBP: '90' })).toHaveProperty('diastolicBP');
  const writes = entryWrites('s1', { fio2: 40, 'ventilator.fio2': 45, 'ventilator.mode': 'simv' }, before(0));
  expect(writes.map(write => write.keys)).toEqual([['fio2'], ['ventilator.fio2', 'ventilator.mode']]);
  // No vital signs, no request for them: an empty one would store a reading without values.
  expect(entryWrites('s1', { 'ventilator.mode': 'simv' }, before(0))).toHaveLength(1);
});

test('one’s own reading can be corrected for an hour after it was stored', () => {
  // The hour runs from createdAt, when the reading was stored, not from when it was measured.
  const reading = (minutes: number) => ({ id: 'r1', recordedBy: 'me', createdAt: before(minutes) });
  const may = (minutes: number, user = 'me') => isCorrectable(reading(minutes), user, now);
  expect([may(59), may(61), may(5, 'other')]).toEqual([true, false, false]);
  // A time that cannot be read must refuse the correction rather than leave it open for good.
  expect(isCorrectable({ id: 'r1', recordedBy: 'me', createdAt: 'soon' }, 'me', now)).toBe(false);
});

test('a correction carries what changed and why; an emptied field is no change', () => {
  const reading = { heartRate: 18, systolicBP: 120, gcs: 15 };
  // One field of each kind: 18 becomes 81, the systolic is emptied, and GCS is typed as it was.
  // Only the heart rate may be sent.
  const form = { texts: { heartRate: '81', systolicBP: '', gcs: '15' }, reason: ' slip ' };
  expect(correctionOf(ICU_VITAL_FIELDS, reading, form)).toEqual({ reason: 'slip', heartRate: 81 });
  expect(changedFields(ICU_VITAL_FIELDS, reading, { systolicBP: '' })).toEqual([]);
  const wrong = (changes: object) =>
    Object.keys(checkCorrection(ICU_VITAL_FIELDS, reading, { ...form, ...changes }));
  // "ok" is one character short of a reason, and 811 is beyond the hard limit of 300.
  expect([wrong({}), wrong({ reason: 'ok' }), wrong({ texts: { heartRate: '811' } })]).toEqual([
    [],
    ['reason'],
    ['texts'],
  ]);
  const [swapped, heart] = [{ systolicBP: '60', diastolicBP: '90' }, { heartRate: '81' }];
  expect(wrong({ texts: swapped })).toEqual(['texts']);
  // A colleague's slip on record does not hold up the correction of another value.
  const slip = { ...reading, systolicBP: 60, diastolicBP: 90 };
  // The pressures are typed just as they are stored, so the heart rate is the only change and the
  // swapped pair is not checked.
  const other = { texts: { ...swapped, ...heart }, reason: 'slip' };
  expect(checkCorrection(ICU_VITAL_FIELDS, slip, other)).toEqual({});
});

test('the day has 24 hours; one without a reading stays empty, and each value shows its newest', () => {
  // Counted back from 10:30, "a" and "b" fall into the hour of 10, "c" into that of 7, and "d"
  // lies two days back, outside the view.
  const readings = [
    { id: 'a', recordedAt: before(5), heartRate: 90 },
    { id: 'b', recordedAt: before(20), heartRate: 95, lactate: 1.2, isCriticalAlert: true },
    { id: 'c', recordedAt: before(200), heartRate: 70 },
    { id: 'd', recordedAt: before(3000), heartRate: 60 },
  ];
  const hours = hoursOf(readings, now);
  expect(hours).toHaveLength(24);
  expect(hours.flatMap((hour, at) => (hour.reading ? [[at, hour.reading.id]] : []))).toEqual([
    [20, 'c'],
    [23, 'a'],
  ]);
  // Readings of one hour are merged: the heart rate comes from the newer "a", while lactate and
  // the critical mark of "b" are kept.
  expect(hours[23]!.reading).toMatchObject({ heartRate: 90, lactate: 1.2, isCriticalAlert: true });
  expect(newestOf(readings, 'lactate')).toMatchObject({ value: 1.2 });
});

test('values and times in words', () => {
  // A lone diastolic keeps its place behind a dash, and 0 is a value, not a gap. The order is
  // fixed: temperature comes last though it was given before FiO₂.
  expect(valuesInWords({ heartRate: 80, diastolicBP: 50, temperature: 36.649, fio2: 0 })).toEqual([
    'HR 80',
    'BP —/50',
    'FiO₂ 0%',
    '36.6°C',
  ]);
  expect(formatVitalNumber(undefined)).toBe('—');
  // 20 / 60 of a minute is 20 seconds, too short to be counted.
  expect([20 / 60, 59, 300].map(minutes => agoText(before(minutes), now))).toEqual([
    'just now',
    '59 min ago',
    '5 h ago',
  ]);
});

test('the next shift in a unit is looked for from the hospital’s today on', async () => {
  // Moves the hospital's clock a day ahead of the machine's, so that the two dates differ. It is
  // shared state, so it is put back even if the test fails.
  followHospital(moment => new Date(moment.getTime() + 24 * 3_600_000));
  onTestFinished(() => followHospital(moment => moment));
  // An empty roster is enough, as the test looks at the dates asked for and not at what is found.
  const roster = vi.spyOn(rosterService, 'getMyRoster').mockResolvedValue([]);
  await findNextShift({ scope: 'none', facilityUnits: [{ _id: 'u1' }] } as never);
  expect(roster.mock.calls[0]?.[0]).toMatchObject({ from: addDays(today(), 1) });
});
