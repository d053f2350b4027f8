import { expect, test } from 'vitest';
import { vitalsOfRow } from './WorklistCells';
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
