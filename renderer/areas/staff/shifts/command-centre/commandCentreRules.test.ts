/*
 * Pins down the pure rules behind the command centre: sorting, wording, sums and the weighing of
 * violations. The cases lean towards the edges, such as missing hours, unknown tiers, wards
 * without patients and leap days.
 */
import { expect, test } from 'vitest';
import { uncoveredShiftOf } from '../../services/rosterRecords';
import {
  codeInWords,
  coveredText,
  gapsInOrder,
  hppdText,
  joinHppd,
  nextYear,
  onCallDays,
  untilText,
  wardSafety,
  weigh,
} from './commandCentreRules';

test('what presses comes first, then what begins sooner', () => {
  // Hours may be left out, as for a shift whose start is not known; all gaps share one date, so
  // the date decides nothing here.
  const gap = (slotId: string, slaTier: string, hoursUntilShift?: number) =>
    uncoveredShiftOf({ slotId, slaTier, hoursUntilShift, shiftDate: '2026-03-10' });
  // The tier outweighs the time: "d" begins in an hour but its tier is unknown and sorts last,
  // while "a" leads without any hours.
  const order = gapsInOrder([
    gap('d', 'later', 1),
    gap('c', 'urgent', 20),
    gap('b', 'urgent', 9),
    gap('a', 'critical'),
  ]);
  expect(order.map(({ slotId }) => slotId)).toEqual(['a', 'b', 'c', 'd']);
});

test.each([
  [-2, 'started'],
  [0.5, 'within the hour'],
  [23.6, 'in 24h'],
  [30, 'in 1d'],
  [62, 'in 3d'],
  [undefined, ''],
])('%s hours: %s', (hours, text) => {
  expect(untilText(hours)).toBe(text);
});

test('until the morning last evening’s people are on call', () => {
  expect(onCallDays(new Date('2026-03-10T02:00'))).toEqual(['2026-03-09', '2026-03-10']);
  expect(onCallDays(new Date('2026-03-10T06:00'))).toEqual(['2026-03-10']);
});

test('hours per patient day of several wards come from their sums', () => {
  const ward = (workedHours: number, patientDays: number) => ({
    measurable: true,
    workedHours,
    patientDays,
    measuredDays: 7,
    unmeasurableDays: 0,
  });
  // The sums are 35 hours over 10 patient days, hence 3.5. The ward without patients still adds
  // its 20 hours, and three wards of 7 days make 21 ward-days.
  const joined = joinHppd([ward(10, 4), ward(20, 0), ward(5, 6)])!;
  expect(joined).toMatchObject({ hppd: 3.5, workedHours: 35 });
  expect(hppdText(joined)).toBe('3.5 nursing hours per patient day (over 21 ward-days; 0 not measurable)');
  expect(hppdText({ measurable: false, wardCount: 1 })).toMatch(/cannot be calculated/);
});

test('a shift without a census is neither safe nor a breach', () => {
  // The shortfall of 9 sits on an unmeasurable row and must not become the worst; the compliant
  // row has none and is no breach.
  const rows = [
    { measurable: false, compliant: false, shortfall: 9 },
    { measurable: true, compliant: false, shortfall: 2 },
    { measurable: true, compliant: true },
  ];
  expect(wardSafety(rows)).toEqual({ total: 3, measured: 2, breaches: 1, worstShortfall: 2 });
});

test('a blocking rule is nobody’s to overrule', () => {
  const rule = (severity: string) => ({ code: 'MIN_REST', severity, message: '' });
  expect(weigh([rule('warning')])).toEqual({ isBlocked: false, needsReason: false });
  expect(weigh([rule('hard')])).toEqual({ isBlocked: false, needsReason: true });
  // A hard rule beside a blocking one does not soften it: approval stays barred.
  expect(weigh([rule('blocking'), rule('hard')]).isBlocked).toBe(true);
});

test('codes read as words, sentences stay', () => {
  expect(['NO_SHOW', 'LEFT_ON_STRETCHER', 'Two sick calls'].map(codeInWords)).toEqual([
    'Nobody turned up',
    'Left on stretcher',
    'Two sick calls',
  ]);
});

test('a ward without a roster does not pass for covered', () => {
  // The last day is 16 March. No date means no roster, 12 March falls short of it, and 16 March
  // itself already counts as covered.
  const text = (until?: string) => coveredText('7', '2026-03-16', [{ name: 'ICU', until }]);
  expect([text(), text('2026-03-12'), text('2026-03-16')]).toEqual([
    'ICU has no published roster for the next 7 days.',
    'Every published shift is covered. ICU has no published shifts after 12 Mar 2026.',
    'Every shift in the next 7 days is covered.',
  ]);
});

test('a leap day is followed by the last of February', () => {
  // 2029 has no 29 February, so the day steps back to the 28th; other days keep month and day.
  expect([nextYear('2028-02-29'), nextYear('2026-03-10')]).toEqual(['2029-02-28', '2027-03-10']);
});
