/*
 * Tries the reckoning of weeks from the expected delivery, and the alarms for a fetal heart, blood
 * loss and a mother's pulse, mostly right at their limits.
 */
import { expect, test } from 'vitest';
import {
  answerAlarm,
  fetalHeartAlarm,
  gestationOn,
  pregnantDays,
  termOf,
  typedFetalHeartAlarm,
} from './pregnancy';

// 280 days after 1 January is 8 October. On 28 August 41 of them are left: 239 days have passed,
// which is 34 weeks and 1 day.
test('weeks count from the last period, and are the same by the day that follows from it', () => {
  expect(termOf('2026-01-01')).toBe('2026-10-08');
  expect(gestationOn(termOf('2026-01-01'), '2026-01-01')).toEqual({ weeks: 0, days: 0 });
  expect(gestationOn('2026-10-08', '2026-08-28')).toEqual({ weeks: 34, days: 1 });
  expect(gestationOn('2026-10-08', '2026-09-01')).toEqual({ weeks: 34, days: 5 });
  // A clock that changes makes no day longer or shorter.
  expect(pregnantDays('2026-04-20', '2026-03-20')).toBe(249);
});

// A delivery 365 days ahead gives 280 - 365 = -85 days, and below zero there is no gestation.
test('nobody is pregnant before it can have begun, or without a day', () => {
  expect(gestationOn('2027-12-31', '2026-12-31')).toBeUndefined();
  expect(gestationOn('', '2026-12-31')).toBeUndefined();
});

// The third value is given only where typing changes the answer. A 0 alarms in both, since just 1
// to 25 are held back.
test.each([
  [80, '↓ under 110'],
  [109, '↓ under 110'],
  [110, ''],
  [160, ''],
  [161, '↑ over 160'],
  [0, '↓ under 110'],
  // While they are typed, they are on their way to 140 and to 210.
  [14, '↓ under 110', ''],
  [21, '↓ under 110', ''],
  [undefined, ''],
])('a fetal heart of %s is told: "%s"', (perMinute, told, whileTyped = told) => {
  const said = [fetalHeartAlarm, typedFetalHeartAlarm].map(alarmOf => {
    const { arrow = '', limit = '' } = alarmOf(perMinute) ?? {};
    return `${arrow} ${limit}`.trim();
  });
  expect(said).toEqual([told, whileTyped]);
});

test.each([
  ['Blood loss', 499, undefined],
  ['Blood loss', '500', '500 or more'],
  ['Blood loss', 1500, '1000 or more'],
  ['Estimated blood loss', 1500, undefined],
  ['Pulse', 100, undefined],
  ['Pulse', 124, 'over 100'],
  ['Fetal heart', 90, 'under 110'],
])('after a birth, %s %s is told: %s', (label, value, limit) => {
  const asked = (name: string) => ({ code: name.toLowerCase(), label: name, type: 'number' });
  expect(answerAlarm(asked(label), value, { beside: ['Uterus', 'Blood loss'].map(asked) })?.limit).toBe(
    limit,
  );
  // A theatre asks for the blood loss of everybody, and a pulse is judged by their age.
  const inTheatre = { beside: ['Blood loss', 'Date of birth', 'Oxygen delivery'].map(asked) };
  // The fetal heart is left out because its alarm doesn't depend on the fields beside it.
  if (label !== 'Fetal heart') expect(answerAlarm(asked(label), value, inTheatre)).toBeUndefined();
});
