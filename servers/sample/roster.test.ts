import { afterEach, expect, test, vi } from 'vitest';
import { Sample, sampleRows } from '#servers/kit/sample';
import type { Place } from '#servers/shared/roster/records';
import { leaves } from './leave';
import { periods, rosterShifts } from './roster';
import { accounts, type StaffMember, staff } from './staff';

afterEach(() => {
  vi.useRealTimers();
});

test('the nurse who has patients at every hour is on the roster of that hour', () => {
  const kept = { accounts, staff, 'leave-requests': leaves, 'roster-periods': periods };
  for (const [table, make] of Object.entries(kept)) sampleRows(`ehr/${table}`, make);
  const missing = [2, 5, 9, 13, 15, 21, 23].filter(hour => {
    // A day of its own for each: the hospital of a day is made once.
    const now = new Date(2027, 2, 1 + hour, hour, 30);
    vi.useFakeTimers({ now, toFake: ['Date'] });
    const sample = Sample.of('small', now);
    const nurse = sample.rows<StaffMember>('ehr/staff').find(({ email }) => /^nurse@/.test(String(email)));
    const places = rosterShifts(sample) as Place[];
    const own = places.filter(({ assignedNurseId }) => assignedNurseId === nurse?._id);
    return !own.some(
      ({ shiftStart, shiftEnd }) => Date.parse(shiftStart) <= +now && +now < Date.parse(shiftEnd),
    );
  });
  expect(missing).toEqual([]);
});
