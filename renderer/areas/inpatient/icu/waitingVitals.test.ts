import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { icuAdmissionOf, icuAdmissionsService } from '../services/icuAdmissionsService';
import { withWaitingVitals } from './waitingVitals';

test('readings that wait on this device are the latest ones, and alarm by the age', async () => {
  const { world } = await startWork('nurse', { sample: false });
  await world.fail({ server: 'ehr', mode: 'down' });
  const at = (hour: number) => `2026-03-01T${hour}:00:00.000Z`;
  for (const id of ['man', 'baby', 'infant', 'alarmed', 'newer'])
    await icuAdmissionsService.recordVitals(id, { recordedAt: at(11), heartRate: 138 });
  const born = new Date(Date.now() - 40 * 86_400_000).toISOString();
  const sent = [
    { _id: 'man', patient: { dateOfBirth: '1980-01-01' }, latestVitals: { recordedAt: at(10) } },
    { _id: 'baby', patient: { dateOfBirth: born } },
    { _id: 'infant', patient: { age: '5 mo' } },
    { _id: 'alarmed', patient: { dateOfBirth: born }, latestVitals: { isCriticalAlert: true } },
    { _id: 'newer', latestVitals: { recordedAt: at(12), heartRate: 80 } },
  ];
  const stays = await withWaitingVitals(sent.map(icuAdmissionOf));
  const latest = stays.map(stay => [stay.latestVitals?.heartRate, stay.latestVitals?.isCriticalAlert]);
  expect(latest).toEqual([
    [138, true],
    [138, false],
    [138, false],
    [138, true],
    [80, undefined],
  ]);
  expect(stays[0]?.latestVitals?.criticalReason).toBe('Heart Rate 138 bpm');
});
