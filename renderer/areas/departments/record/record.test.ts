/*
 * Pins down the rules behind a patient's record: how phone numbers and history entries read, which
 * risk answers are sent, and when a follow-up counts as due, past, late or planned twice. Most
 * cases pass their inputs straight in. The last one freezes the clock and stores a hospital time
 * zone, as its subject is which day it is at the hospital.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { formatPhoneForDisplay } from '#core/display/phones';
import { getApiFacilityId } from '#core/http/request';
import type { RiskSheet } from '../services/workspace/enrolments';
import { daysLate, dueDay } from '../shared/workspaceRules';
import { dueMoment, isDue, isPast, isPlannedTwice, openingText } from './followUpRules';
import { historyText } from './recordWords';
import { changedFactors, type FactorForm, factorForm } from './riskRules';

// One leading zero gives way to the country's code, while a number that already starts with the
// code's digits just gains the plus. Without a code the number stays as typed.
test.each([
  ['077 123', '+685', '+685 77 123'],
  ['685 12', '+685', '+685 12'],
  ['00685 771', '+685', '+685 771'],
  ['+64 21 555', '+685', '+64 21 555'],
  // The area's number begins like the country's.
  ['0313 123456', '+31', '+31 313 123456'],
  ['077 123', null, '077 123'],
  ['0', '+685', '0'],
  [undefined, '+685', '—'],
])('%j is dialled, from a country with %j, as %j', (typed, dialCode, shown) => {
  expect(formatPhoneForDisplay(typed, { dialCode })).toBe(shown);
});

// Only risk entries are put into words; a visit keeps its underscore and its 'true' as written.
test.each([
  [{ type: 'risk', title: 'lives_alone', detail: 'true' }, 'Lives alone', 'yes'],
  [{ type: 'risk', title: 'falls', detail: '2' }, 'Falls', '2'],
  [{ type: 'risk', title: 'note', detail: 'plain words' }, 'Note', 'plain words'],
  [{ type: 'visit', title: 'B_12 deficiency', detail: 'true' }, 'B_12 deficiency', 'true'],
  [{ type: 'visit' }, '—', ''],
])('%j reads %j, %j', (event, title, detail) => {
  expect(historyText(event)).toEqual({ title, detail });
});

/**
 * Smoking has a recorded "no" and the other two have no answer, which gives the form both cases to
 * keep apart.
 */
const SHEET: RiskSheet = {
  riskLevel: 'moderate',
  definitions: [
    { code: 'smoking', label: 'Smokes', kind: 'boolean' },
    { code: 'falls', label: 'Falls', kind: 'number' },
    { code: 'alcohol', label: 'Alcohol', kind: 'scale' },
  ],
  current: [{ factorCode: 'smoking', value: false }],
};

test('"no" and "not recorded" are different answers, and only what was changed is sent', () => {
  const before = factorForm(SHEET);
  // Lays the edits over the untouched form, so each case names just what the user changed.
  const changed = (form: Partial<FactorForm>) =>
    changedFactors(SHEET.definitions, before, { ...before, ...form } as FactorForm);
  expect(before).toEqual({ smoking: 'false', falls: '', alcohol: '' });
  expect(changed({})).toEqual({});
  // Clearing a recorded answer sends `null`, and zero is an answer, not a blank.
  expect(changed({ smoking: '', falls: 0 })).toEqual({ smoking: null, falls: 0 });
  expect(changed({ smoking: 'true', alcohol: 'none' })).toEqual({ smoking: true, alcohol: 'none' });
});

test('a second visit on one day is asked about, unless the first was given up', () => {
  // The status is the one thing that varies: a missed call still blocks a second, a rescheduled
  // one doesn't.
  const planned = (status: string) => [{ dueAt: dueMoment('2026-12-30'), type: 'call', status }];
  expect(isPlannedTwice(planned('missed'), '2026-12-30', 'call')).toBe(true);
  expect(isPlannedTwice(planned('missed'), '2026-12-30', 'visit')).toBe(false);
  expect(isPlannedTwice(planned('missed'), '2026-12-31', 'call')).toBe(false);
  expect(isPlannedTwice(planned('rescheduled'), '2026-12-30', 'call')).toBe(false);
});

test('whoever plans a visit reads that the clinic is closed on that day', () => {
  const hours = { start: '08:00', end: '16:00', days: ['Monday', 'Tuesday', 'Wednesday'] };
  // 17 January 2027 is a Sunday, outside the three opening days; the 18th is a Monday.
  expect(openingText(hours, '2027-01-17')).toBe('Closed on Sundays. Open Mon–Wed 08:00–16:00');
  expect(openingText(hours, '2027-01-18')).toBe('Open Mon–Wed 08:00–16:00');
  expect(openingText(undefined, '2027-01-17')).toBe('');
});

test('a visit can be missed from its own day on, where the department is', () => {
  const due = dueMoment('2026-12-30');
  // Today is passed in, so the result doesn't hang on the real date.
  expect(['2026-12-29', '2026-12-30', '2026-12-31'].map(today => isDue(due, today))).toEqual([
    false,
    true,
    true,
  ]);
});

// More than a day apart: whatever zone this computer is set to, one of the hospitals has another day.
test.each([
  ['Etc/GMT-14', ['2026-03-10', '2026-03-11', '2026-03-12'], '2026-03-10T19:00:00.000Z', '11 Mar 2026'],
  ['Etc/GMT+12', ['2026-03-08', '2026-03-09', '2026-03-10'], '2026-03-09T21:00:00.000Z', '9 Mar 2026'],
] as const)('patients are expected by the day of the hospital in %s', (zone, days, nine, shown) => {
  // At this instant it is 01:30 on 11 March in Etc/GMT-14, which is fourteen hours ahead of UTC,
  // and 23:30 on 9 March in Etc/GMT+12, twelve hours behind: the signs in these names run
  // backwards. The middle day of each row is therefore the hospital's today.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T11:30:00Z') });
  const clock = `velto_hospital_clock_${getApiFacilityId()}`;
  localStorage.setItem(clock, JSON.stringify({ zone, morning: '07:00' }));
  // Registered before the assertions, so the clock and the stored zone are put back even when one
  // fails.
  onTestFinished(() => {
    vi.useRealTimers();
    localStorage.removeItem(clock);
  });
  const due = days.map(dueMoment);
  expect([due[1], dueDay(due[1]!)]).toEqual([nine, shown]);
  // Wrapped in a function because `map` also passes the index, which would land in `now`.
  expect(days.map(day => isPast(day))).toEqual([true, false, false]);
  expect(due.map(moment => isDue(moment))).toEqual([true, true, false]);
  // A visit due today or tomorrow is zero days late, never a negative number.
  expect(due.map(moment => daysLate(moment))).toEqual([1, 0, 0]);
});
