/*
 * Checks which reading wins when a patient's vitals come from the list, from the shift's board and
 * from this device, and what that does to acuity and findings. Rows are built with
 * `normalizeNurseRow`, given the extra readings, and then read through `vitalsOfRow` or
 * `withWaitingReadings`. The last test follows the result on to the time shown under the chips.
 */
import { expect, test } from 'vitest';
import { urgentTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import type { ShiftBed } from '../services/activeShift';
import { sharedTimeOf } from './WorklistCells';
import { normalizeNurseRow } from './worklistRow';
import { vitalsOfRow, withWaitingReadings } from './worklistVitals';

test('a reading that waits on this device is the latest, and leaves the others as they were', () => {
  const latestVitals = {
    systolicBP: 120,
    diastolicBP: 80,
    heartRate: 70,
    recordedAt: '2026-05-05T06:00:00Z',
  };
  const row = normalizeNurseRow({ _id: 'p', latestVitals });
  const measured = { kind: 'heart-rate', rate: 124, recordedAt: '2026-05-05T09:00:00Z' };
  // Only the heart rate was measured here, so the blood pressure stays while the time moves on to
  // 09:00.
  expect(vitalsOfRow({ ...row, waitingReadings: [measured] })).toMatchObject({
    bp: '120/80',
    hr: 124,
    recordedAt: '2026-05-05T09:00:00Z',
  });
  // A colleague has measured since.
  const older = { ...measured, recordedAt: '2026-05-05T05:00:00Z' };
  expect(vitalsOfRow({ ...row, waitingReadings: [older] })).toMatchObject({
    hr: 70,
    recordedAt: '2026-05-05T06:00:00Z',
  });
  expect(vitalsOfRow(normalizeNurseRow({ _id: 'q' }))).toBeNull();
});

test('what the board of her shift has heard since counts before an older list', () => {
  const latestVitals = { heartRate: 70, oxygenSaturation: 97, recordedAt: '2026-05-05T06:00:00Z' };
  const vitals = { heartRate: 148, recordedAt: '2026-05-05T09:00:00Z' };
  const row = {
    ...normalizeNurseRow({ _id: 'p', latestVitals }),
    shiftBed: { vitals } as unknown as ShiftBed,
  };
  // The board has no oxygen value, so 97 from the older list is kept beside the newer heart rate.
  expect(vitalsOfRow(row)).toMatchObject({ hr: 148, spo2: 97, recordedAt: vitals.recordedAt });
});

// The second value shifts the list's reading in minutes: with -5 it was taken 15 minutes ago,
// before the one measured here 10 minutes ago; with 5 it was taken 5 minutes ago and wins.
test.each([
  ['a dangerous one measured here', -5, 70, 'Critical', ['SpO₂ 70 %', 'Potassium 6.9 mmol/L']],
  ['one that a colleague has measured since', 5, 70, 'Critical', ['Potassium 6.9 mmol/L']],
  ['a normal one', -5, 98, 'Critical', ['Potassium 6.9 mmol/L']],
])('what is dangerous in a row, with %s', (_, since, value, acuity, findings) => {
  const now = Date.now();
  const at = (minutes: number) => new Date(now + minutes * 60_000).toISOString();
  const row = normalizeNurseRow({
    _id: 'p',
    dateOfBirth: '1980-01-01',
    criticalFindings: ['Potassium 6.9 mmol/L'],
    latestVitals: { oxygenSaturation: 97, recordedAt: at(since - 10) },
  });
  const measured = { kind: 'oxygen-saturation', value, recordedAt: at(-10) };
  const waiting = { ...row, waitingReadings: [measured] };
  expect(withWaitingReadings(waiting)).toMatchObject({ acuity, criticalFindings: findings });
  // Without the potassium finding only the waiting reading can raise the acuity, which happens
  // just in the case that expects two findings.
  const quiet = withWaitingReadings({ ...waiting, acuity: undefined, criticalFindings: [] });
  expect(quiet.acuity).toBe(findings.length > 1 ? 'Critical' : undefined);
});

test('an old reading does not get the time of a newer one beside it', () => {
  const at = (hour: number) => new Date(2020, 4, 5, hour).toISOString();
  // The snapshot's own time follows the heart rate, while the respiratory rate keeps its 03:00.
  const measured = (heartRateAt: string) =>
    vitalsOfRow(
      normalizeNurseRow({
        latestVitals: {
          respiratoryRate: { rate: 15, recordedAt: at(3) },
          heartRate: { rate: 150, recordedAt: heartRateAt },
          recordedAt: heartRateAt,
        },
      }),
    );
  const timeOf = (snapshot: ReturnType<typeof vitalsOfRow>, ...shown: string[]) =>
    sharedTimeOf(
      urgentTilesOf(snapshot).filter(({ key }) => shown.includes(key)),
      snapshot,
    );
  // Alone, the respiratory rate shows 03:00 and not the snapshot's 20:00. Beside a heart rate of
  // 20:00 there is no common time, so none is given; once both are of 03:00 it returns.
  expect(timeOf(measured(at(20)), 'rr')).toBe('5 May 2020, 03:00');
  expect(timeOf(measured(at(20)), 'rr', 'hr')).toBeUndefined();
  expect(timeOf(measured(at(3)), 'rr', 'hr')).toBe('5 May 2020, 03:00');
});
