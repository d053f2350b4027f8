/*
 * Checks that a list of one day leaves out the day before, and that a search still finds today's
 * patient once the server is down. It runs at 9 and at 15 because loadAppointments also asks for
 * yesterday before noon.
 */
import { expect, test, vi } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { loadAppointments } from './appointmentList';

/**
 * Hoisted because vi.mock is lifted above ordinary constants; the mocked serverNow reads the hour
 * at each call.
 */
const clock = vi.hoisted(() => ({ hour: 0 }));
vi.mock('#core/http/serverTime', async original => ({
  ...(await original<object>()),
  serverNow: () => new Date(2027, 0, 1, clock.hour),
}));

test.each([9, 15])('at %i o’clock somebody of today is found without a connection', async hour => {
  clock.hour = hour;
  const { world, facilityId } = await startWork('receptionist', { sample: false });
  const booked = (_id: string, patientName: string, day: Date) => {
    const at = day.toISOString();
    return { _id, patientName, facilityId, status: 'scheduled', scheduledDate: at, startTime: at };
  };
  await world.put('ehr', 'appointments', [
    booked('ada', 'Ada Lowe', new Date(2027, 0, 1, 10)),
    booked('ben', 'Ben Vele', new Date(2026, 11, 31, 10)),
  ]);
  const range = { start: '2027-01-01', end: '2027-01-01' };
  const idsOf = async (search: string) => {
    const filter = { range, status: 'all', search, providerId: '' };
    const { rows } = await loadAppointments({ filter, page: 1, limit: 20, whole: false });
    return rows.map(each => each._id);
  };
  // This load must come before the connection fails, while the server can still answer.
  expect(await idsOf('')).toEqual(['ada']);
  await world.fail({ mode: 'down' });
  expect(await idsOf('Ada')).toEqual(['ada']);
});
