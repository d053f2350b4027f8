import { expect, test } from 'vitest';
import { urgentTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { sharedTimeOf, vitalsOfRow } from './WorklistCells';
import { normalizeNurseRow } from './worklistRow';

test('a reading that waits on this device is the latest, and leaves the others as they were', () => {
  const latestVitals = {
    systolicBP: 120,
    diastolicBP: 80,
    heartRate: 70,
    recordedAt: '2026-05-05T06:00:00Z',
  };
  const row = normalizeNurseRow({ _id: 'p', latestVitals });
  const measured = { kind: 'heart-rate', rate: 124, recordedAt: '2026-05-05T09:00:00Z' };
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

test('an old reading does not get the time of a newer one beside it', () => {
  const at = (hour: number) => new Date(2020, 4, 5, hour).toISOString();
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
  expect(timeOf(measured(at(20)), 'rr')).toBe('5 May 2020, 03:00');
  expect(timeOf(measured(at(20)), 'rr', 'hr')).toBeUndefined();
  expect(timeOf(measured(at(3)), 'rr', 'hr')).toBe('5 May 2020, 03:00');
});
