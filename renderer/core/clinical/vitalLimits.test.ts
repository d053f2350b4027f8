/*
 * Checks how a vital sign is judged and whether a reading still speaks of now. An age in days
 * picks the limits, the limits give the word, and pregnancy tightens those for blood pressure.
 * Times are passed in as fixed moments, except in the test of the followed clock, which changes
 * shared state and has to put it back.
 */
import { expect, onTestFinished, test } from 'vitest';
import { followClock } from '../kit/dates';
import {
  ageDaysOf,
  isPresentReading,
  judgeVital,
  limitsNote,
  pressureText,
  readingDay,
  readingWhen,
  type VitalKind,
  vitalLimits,
} from './vitalLimits';

/**
 * Four of these are 1461 days, exactly where the band of four years begins.
 */
const YEAR = 365.25;

// Most pairs sit on both sides of a limit. A limit itself is still within, so 181 is High and 182
// Critical for a newborn's heart; temperature and sugar are critical at the limit, as with 38 at
// 89 days. Fast breathing from 50 lowers the upper limit at 120 days from 55 to 49.
test.each<[string, VitalKind, number | undefined, [value: number, word: string][]]>([
  [
    'a newborn',
    'heartRate',
    2,
    [
      [148, 'Normal'],
      [89, 'Critical'],
      [100, 'Low'],
      [181, 'High'],
      [182, 'Critical'],
    ],
  ],
  [
    'a newborn',
    'respiration',
    0,
    [
      [40, 'Normal'],
      [20, 'Critical'],
    ],
  ],
  [
    'a newborn',
    'systolic',
    2,
    [
      [65, 'Normal'],
      [59, 'Critical'],
    ],
  ],
  [
    'a child of four',
    'heartRate',
    4 * YEAR,
    [
      [115, 'Normal'],
      [131, 'High'],
      [132, 'Critical'],
    ],
  ],
  [
    'a child of four',
    'respiration',
    4 * YEAR,
    [
      [26, 'Normal'],
      [30, 'Critical'],
    ],
  ],
  [
    'an adult',
    'heartRate',
    40 * YEAR,
    [
      [115, 'High'],
      [0, 'Critical'],
      [60, 'Normal'],
      [131, 'Critical'],
    ],
  ],
  [
    'somebody without an age',
    'heartRate',
    undefined,
    [
      [148, 'Critical'],
      [72, 'Normal'],
    ],
  ],
  [
    'a baby of 89 days',
    'temp',
    89,
    [
      [37.9, 'High'],
      [38, 'Critical'],
    ],
  ],
  [
    'a baby of 90 days',
    'temp',
    90,
    [
      [38, 'High'],
      [39, 'Critical'],
    ],
  ],
  [
    'a newborn who cools out',
    'temp',
    5,
    [
      [36.2, 'Low'],
      [35.2, 'Critical'],
      [36.5, 'Normal'],
    ],
  ],
  [
    'a baby who may have pneumonia',
    'respiration',
    120,
    [
      [49, 'Normal'],
      [50, 'High'],
    ],
  ],
  ['a baby asleep', 'heartRate', 60, [[100, 'Low']]],
  [
    'a newborn of the first days',
    'sugar',
    1,
    [
      [50, 'Normal'],
      [17, 'Critical'],
    ],
  ],
  [
    'anybody',
    'spo2',
    9,
    [
      [94, 'Normal'],
      [93, 'Low'],
      [89, 'Critical'],
      [100, 'Normal'],
    ],
  ],
  [
    'anybody',
    'sugar',
    undefined,
    [
      [53, 'Critical'],
      [140, 'Normal'],
      [249, 'High'],
      [250, 'Critical'],
    ],
  ],
])('%s is judged by limits of that age: %s', (_, kind, ageDays, cases) => {
  // The table is both input and expectation: each value is paired with the word it gets, so a
  // failure shows which number was misjudged.
  expect(cases.map(([value]) => [value, judgeVital(kind, value, { ageDays })?.word])).toEqual(cases);
});

test('the worse half decides a blood pressure, and one half is enough', () => {
  const word = (systolic?: number | null, diastolic?: number | null, ageDays?: number) =>
    judgeVital('bp', { systolic, diastolic }, { ageDays })?.word;
  // 118 is normal but 128 is over 120, so the lower half wins. With one half missing the other
  // decides alone, and without both there is no judgement.
  expect([word(118, 128), word(118, 95), word(60), word(null, 50), word(118, 76), word()]).toEqual([
    'Critical',
    'High',
    'Critical',
    'Low',
    'Normal',
    undefined,
  ]);
  // No limits are known for the diastolic pressure of children.
  expect(word(95, 40, 5 * YEAR)).toBe('Normal');
});

// In a pregnancy the severe limit counts as reached at the number itself, for either half: 160 or
// 110 is enough, 159/109 is not. Otherwise critical starts only above 180 or 120.
test.each([
  [{ systolic: 172, diastolic: 114 }, 'Critical', 'High'],
  [{ systolic: 160, diastolic: 80 }, 'Critical', 'High'],
  [{ systolic: 130, diastolic: 110 }, 'Critical', 'High'],
  [{ systolic: 159, diastolic: 109 }, 'High', 'High'],
  [{ systolic: 118, diastolic: 76 }, 'Normal', 'Normal'],
])('%j is %s in a pregnancy, else %s', (pressure, pregnant, other) => {
  const word = (isPregnant: boolean) => judgeVital('bp', pressure, { ageDays: 25 * YEAR, isPregnant })?.word;
  expect([word(true), word(false)]).toEqual([pregnant, other]);
});

test('every limit stands in order, and a band begins where the former one ends', () => {
  // Steps of 13 days land in every age band and pass 6575, where adults begin.
  for (let age = 0; age < 7000; age += 13)
    for (const kind of ['heartRate', 'respiration', 'systolic', 'temp'] as const) {
      const limits = vitalLimits(kind, { ageDays: age });
      // Sorting works in place and the limits may be the shared table's own row, so a copy is
      // sorted; otherwise the row would be compared with itself and always agree.
      expect([...limits].sort((a, b) => a - b)).toEqual([...limits]);
    }
  // A band ends before its last number: day 28 already belongs to the next one.
  expect([27, 28, undefined].map(limitsNote)).toEqual([
    'Limits for newborns',
    'Limits for up to 3 months',
    'Age not known, so adult limits hold',
  ]);
});

test('the age is that of the day of the reading', () => {
  expect(ageDaysOf({ dateOfBirth: '2026-03-01' }, '2026-03-29T10:00:00')).toBe(28);
  expect(ageDaysOf({ dob: '2026-03-01T00:00:00.000Z' }, '2026-03-01T23:00:00')).toBe(0);
  // Without a birth date the age is converted: 4 × 365.25 = 1461, and 3 × 30.44 = 91.32 gives 91.
  // An age of 0 counts as 28 days. The arrow function keeps the index of map from being taken for
  // the day of the reading.
  expect(
    [{ age: 4 }, { age: '3 months' }, { age: '0' }, { age: '' }, null].map(each => ageDaysOf(each)),
  ).toEqual([1461, 91, 28, undefined, undefined]);
});

test('only a reading of the last 24 hours or of the present stay speaks of now', () => {
  const now = new Date('2026-03-10T12:00:00');
  const is = (at: string, stay?: string) => isPresentReading(at, stay, now);
  // These are 23 and 25 hours old; one without a time counts as of now.
  expect([is('2026-03-09T13:00:00'), is('2026-03-09T11:00:00'), is('')]).toEqual([true, false, true]);
  const days = ['2026-03-10T00:10:00', '2026-03-09T23:50:00', '2026-03-02T10:00:00'];
  // The last one is eight days old, past the week within which the hour is told, so only its day
  // appears.
  expect(days.map(at => readingDay(at, now))).toEqual(['', 'yesterday 23:50', '2 Mar 2026']);
  const night = new Date('2026-03-10T00:05:00');
  // Fifteen minutes old but from the day before: the hour alone is enough, without "yesterday".
  expect([readingDay(days[1], night), readingWhen(days[1], night)]).toEqual(['23:50', '23:50']);
  // The stay moves the cut-off back beyond 24 hours, so the 5th counts and the 1st, before
  // admission, does not.
  expect([is('2026-03-05T08:00:00', '2026-03-04'), is('2026-03-01T08:00:00', '2026-03-04')]).toEqual([
    true,
    false,
  ]);
});

test('a computer that is days ahead takes no reading of now for an old one', () => {
  const serversNow = () => new Date(Date.now() - 3 * 86_400_000);
  followClock(serversNow);
  // The followed clock outlives this test, so it is reset even when the expectation fails; later
  // tests would otherwise run three days behind.
  onTestFinished(() => followClock(() => new Date()));
  // No moment is passed, so the default clock is used. By the computer's own time this reading
  // would be three days old and fail.
  expect(isPresentReading(serversNow().toISOString())).toBe(true);
});

test('a half pressure is shown as one', () => {
  // A measured 0 is shown as a number; only null or a missing half becomes a dash.
  const texts = [{ systolic: 60 }, { systolic: 0, diastolic: 0 }, { systolic: null, diastolic: 40 }, {}];
  expect(texts.map(pressureText)).toEqual(['60/–', '0/0', '–/40', '']);
});
