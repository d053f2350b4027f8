/*
 * Checks how readings from the history, this chart, visits, events and the latest vitals become
 * trend points and current values. `values` sends sources through `trendRows` and `pointsOf`, as
 * `VitalsSection` does, and keeps the numbers alone.
 */
import { expect, test } from 'vitest';
import { patientVisitOf } from '../../services/patientVisit';
import { pointsOf } from '../../shared/trends/vitalChart';
import { vitalHistories } from '../../shared/vitals/latestVitals';
import { currentVitals, toLocalVitalReading, trendRows } from './currentVitals';

/**
 * Handed to `pointsOf` as the present, so that the monthly period does not move with the clock.
 */
const now = Date.parse('2026-03-20T12:00:00Z');
const at = (minutesAgo: number) => new Date(now - minutesAgo * 60_000).toISOString();
const values = (...[id, sources]: Parameters<typeof trendRows>) =>
  pointsOf(id, trendRows(id, sources), 'monthly', now).map(point => point.value);

test('a reading just saved is drawn at once, and not twice when the server has it', () => {
  const reading = toLocalVitalReading({ type: 'heartRate', value: 72, recordedAt: at(1) })!;
  const history = { heartRate: [{ value: 72, recordedAt: at(600) }] };
  const local = [reading];
  expect(values('heartRate', { history: vitalHistories(history), local })).toEqual([72, 72]);
  expect(currentVitals(undefined, history, local).heartRate).toMatchObject({
    value: 72,
    time: Date.parse(at(1)),
  });
  // The server now holds the local reading as well. `trendRows` joins both lists into three rows,
  // and `pointsOf` has to drop the repeated one.
  const after = vitalHistories({
    heartRate: [
      { value: 72, recordedAt: at(600) },
      { value: 72, recordedAt: at(1) },
    ],
  });
  expect(values('heartRate', { history: after, local: [reading] })).toEqual([72, 72]);
});

test('readings keep their unit, and a pain score draws nothing', () => {
  const fever = toLocalVitalReading({ type: 'temperature', value: 104, unit: '°F', recordedAt: at(1) })!;
  const pressure = toLocalVitalReading({
    type: 'bp',
    value: { systolic: '130', diastolic: 85 },
    recordedAt: at(1),
  })!;
  const vitals = currentVitals(undefined, undefined, [fever, pressure]);
  // 104 °F is (104 − 32) × 5 / 9 = 40 °C.
  expect(vitals.temp?.value).toBe(40);
  expect(vitals.bp).toMatchObject({ value: 130, secondaryValue: 85 });
  expect(toLocalVitalReading({ type: 'pain', value: 4 })).toBeUndefined();
});

test('without a history, visits, events and the latest vitals are drawn', () => {
  const sources = {
    local: [],
    visits: [
      { visitDate: at(9_000), vitals: { bp: '140/90' } },
      { visitDate: 'unknown', vitals: { bp: '150/90' } },
    ].map(patientVisitOf),
    timeline: [
      { date: at(5_000), type: 'Blood pressure', value: 128 },
      { date: at(4_000), type: 'Referral', value: 3 },
      { date: at(3_000), type: 'vitals', details: { systolicBP: 125, heartRate: 80, rr: 17 } },
    ],
    latest: {
      latestVitals: { systolicBP: 122, recordedAt: at(10), heartRate: [{ rate: 66, recordedAt: at(20) }] },
    },
  };
  // Oldest first: visit, named event, event details, latest vitals. The visit dated 'unknown'
  // gives no row, and 'Referral' matches no word for blood pressure.
  expect(values('bp', sources)).toEqual([140, 128, 125, 122]);
  expect(values('respiration', sources)).toEqual([17]);
  // 80 comes from the event's details, 66 from the list inside the latest vitals, dated by its own
  // entry.
  expect(values('heartRate', sources)).toEqual([80, 66]);
});
