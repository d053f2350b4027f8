/*
 * Checks how the roster's answers become badges, with a fake reader in place of the server and a
 * fixed noon on 5 March 2026. The reader notes its queries, so the tests can check the moments
 * asked about as well as the result. One case follows a person from row to label, one moves the
 * hospital's clock away from this computer's, and one lets every query fail.
 */
import { expect, onTestFinished, test } from 'vitest';
import { followHospital } from '#core/kit/dates';
import { loadStaffAvailability, staffAvailabilityBadge } from './staffAvailability';

const noon = new Date(2026, 2, 5, 12);
const row = (staffId: string, status: string, startTime = '', endTime = '') => ({
  staffId,
  status,
  startTime,
  endTime,
});

// Each id stands for one outcome. For example, 'over' ended at 11:00, which is before noon, so
// only tomorrow's row gives a next shift.
test('who works now, comes on later, tomorrow or not at all', async () => {
  const now = [
    row('works', 'on_shift', '06:00:00', '14:00:00'),
    row('rests', 'on_break'),
    row('away', 'on_leave'),
    row('later', 'off_shift', '14:00:00', '22:00:00'),
    row('over', 'off_shift', '06:00:00', '11:00:00'),
  ];
  // 'away' has a row for tomorrow too, yet the badge must still say On leave, because the status
  // of now is looked at first.
  const tomorrow = [row('away', 'on_shift', '06:00:00'), row('over', 'scheduled', '06:00:00', '14:00:00')];
  const asked: Record<string, string>[] = [];
  const { availability, nextShifts } = await loadStaffAvailability(
    async query => {
      asked.push(query);
      // The first query carries no `at`. Its rows come wrapped in `data`, while tomorrow's are a
      // bare array, so both shapes are read.
      if (query.at === undefined) return { data: now };
      if (query.shiftDate === '2026-03-06') return tomorrow;
      // The probes later today all fail here, and the other answers must still count.
      throw new Error('The roster cannot be reached');
    },
    { shiftDate: '2026-03-05', shiftType: 'morning' },
    noon,
  );
  expect(asked[0]).toEqual({ shiftDate: '2026-03-05', shiftType: 'morning' });
  const badge = (id: string) => {
    const { label, selectable, warning } = staffAvailabilityBadge(id, availability, nextShifts);
    return [label, selectable, warning];
  };
  expect(badge('works')).toEqual(['On shift 06:00 to 14:00', true, undefined]);
  expect(badge('rests')).toEqual(['On break', true, undefined]);
  expect(badge('away')).toEqual(['On leave', false, undefined]);
  expect(badge('later')).toEqual(['Next shift 14:00 to 22:00', true, undefined]);
  expect(badge('over')).toEqual(['Tomorrow 06:00 to 14:00', true, undefined]);
  expect(badge('nobody')).toEqual(['Not rostered', true, true]);
});

test('today and tomorrow are the hospital’s, whatever zone this computer is set to', async () => {
  // Ten hours ahead, noon here is 22:00 at the hospital.
  followHospital(moment => new Date(moment.getTime() + 10 * 3_600_000));
  // Put back afterwards, since the clock set here would otherwise hold for later tests as well.
  onTestFinished(() => followHospital(moment => moment));
  const asked: Record<string, string>[] = [];
  const { nextShifts } = await loadStaffAvailability(
    async query => {
      asked.push(query);
      return query.at ? [] : [row('over', 'off_shift', '18:00:00')];
    },
    {},
    noon,
  );
  // A start at 18:00 is past at 22:00. Compared with this computer's noon it would wrongly be
  // still to come.
  expect(nextShifts.size).toBe(0);
  // 06:00 on the 6th at the hospital is 20:00 on the 5th here, and the query must name that real
  // instant.
  const at = new Date(2026, 2, 5, 20).toISOString();
  expect(asked).toContainEqual({ at, shiftDate: '2026-03-06', shiftType: 'morning' });
});

test('without a roster nobody is said to be off', async () => {
  const { availability, nextShifts } = await loadStaffAvailability(
    () => Promise.reject(new Error()),
    {},
    noon,
  );
  expect(availability).toBeNull();
  expect(staffAvailabilityBadge('n1', availability, nextShifts)).toMatchObject({
    status: 'unknown',
    selectable: true,
    label: '',
  });
});
