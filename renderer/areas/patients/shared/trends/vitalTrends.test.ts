/*
 * Checks the path from raw reading to drawing: pointsOf turns rows into points, buildVitalChart
 * lays points out, and classifyVital puts a status to one value. No context is given to
 * classifyVital here, so its adult limits hold.
 */
import { expect, test } from 'vitest';
import { buildVitalChart, pointsOf, pointText } from './vitalChart';
import { classifyVital } from './vitalStatus';

// The values sit on both sides of a limit: 59 is Low and 60 Normal. A pressure is judged here by
// its upper value alone, also when it comes as the text '79'; '--' and undefined hold no number
// and give 'N/A'.
test.each([
  [
    'heartRate',
    [39, 40, 59, 60, 100, 130, 131],
    ['Critical', 'Low', 'Low', 'Normal', 'Normal', 'High', 'Critical'],
  ],
  ['temp', [35.9, 37.5, 38.9, 39], ['Low', 'Normal', 'High', 'Critical']],
  ['spo2', [89, 93, 94], ['Critical', 'Low', 'Normal']],
  ['bp', ['79', 181, '--', undefined], ['Critical', 'Critical', 'N/A', 'N/A']],
] as const)('%s is judged by its limits', (kind, values, expected) => {
  expect(values.map(value => classifyVital(kind, value))).toEqual(expected);
});

// The third argument reaches judgeVital as testType, which is why one and the same 120 gets two
// answers.
test('blood sugar may be higher after a meal than before it', () => {
  expect(classifyVital('sugar', 120, 'Fasting')).toBe('High');
  expect(classifyVital('sugar', 120, 'pre-meal')).toBe('Normal');
  expect(classifyVital('sugar', 250, 'random')).toBe('Critical');
});

/**
 * A fixed time on a full minute: with the real clock, readings 90 and 100 seconds old could fall
 * into different minutes and would then count as two.
 */
const now = Date.parse('2026-03-31T12:00:00Z');
const rate = (value: number, secondsAgo: number) => ({
  heartRate: { rate: value },
  recordedAt: new Date(now - secondsAgo * 1000).toISOString(),
});

// The two 98s were taken at 11:58:30 and 11:58:20, so they share a key and one stays. The 70 is 40
// days old: outside the 30 days of 'monthly', inside the 365 of 'yearly'.
test('a trend holds the readings of its period, oldest first and each once', () => {
  const rows = [rate(99, 60), rate(98, 90), rate(98, 100), rate(70, 40 * 86_400)];
  expect(pointsOf('heartRate', rows, 'monthly', now).map(point => point.value)).toEqual([98, 99]);
  expect(pointsOf('heartRate', rows, 'yearly', now)).toHaveLength(3);
});

test('a measured 0 stays, and the band is that of the age', () => {
  expect(pointsOf('heartRate', [rate(0, 60)], 'weekly', now).map(point => point.value)).toEqual([0]);
  // y grows downwards: a larger y than the band's top lies below its upper edge, a smaller one
  // above the band. The baby is one day old at `now`.
  const point = { value: 148, time: now };
  const bandOf = (owner?: object) => buildVitalChart('heartRate', [point], 400, owner)!;
  const [baby, adult] = [bandOf({ dateOfBirth: '2026-03-30' }), bandOf()];
  expect([baby.coords[0]!.status, adult.coords[0]!.status]).toEqual(['Normal', 'Critical']);
  expect(baby.coords[0]!.y).toBeGreaterThan(baby.band!.y);
  expect(adult.coords[0]!.y).toBeLessThan(adult.band!.y);
});

test('pressures are drawn by their upper value and shown whole', () => {
  const rows = [{ bloodPressure: { systolic: 118, diastolic: 76 }, recordedAt: new Date(now).toISOString() }];
  const points = pointsOf('bp', rows, 'weekly', now);
  const chart = buildVitalChart('bp', points, 500)!;
  expect(pointText('bp', points[0]!)).toBe('118/76');
  expect(pointText('bp', { value: 60, time: now })).toBe('60/–');
  expect(chart).toMatchObject({ single: true, areaPath: '', width: 500 });
});

test('twelve readings need a drawing wider than their box, and all lie within the plot', () => {
  // Twelve points need 56 + 64 * 11 = 760, more than the box of 320. They are spread by their
  // place in the list, so times one millisecond apart do not crowd them.
  const points = Array.from({ length: 12 }, (_, at) => ({ value: 60 + at * 20, time: now + at }));
  const chart = buildVitalChart('heartRate', points, 320)!;
  expect(chart.width).toBe(760);
  for (const { x, y } of chart.coords) {
    expect(x).toBeGreaterThanOrEqual(chart.plotL);
    expect(x).toBeLessThanOrEqual(chart.plotR);
    expect(y).toBeGreaterThanOrEqual(chart.plotT);
    expect(y).toBeLessThanOrEqual(chart.plotB);
  }
  expect(buildVitalChart('heartRate', [], 320)).toBeUndefined();
});
