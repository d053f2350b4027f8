/*
 * Checks saveBedCover against a test server: which message each kind of change gives, what the
 * stored assignment then holds, and which requests are refused. Saved rows then feed staffLoads,
 * while nurseLoadGauge is checked with plain numbers. Before each test startWork supplies the
 * world, and a cover of three Surgical Ward beds in the current shift is built from its records;
 * the tests vary copies of that cover.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { nurseLoadGauge } from '../services/nurseLoad';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { formerShift, getCurrentShift } from '../services/shifts';
import { staffLoads } from '../services/staffCover';
import { type BedCover, saveBedCover } from './saveBedCover';

let world: TestWorld;
let cover: BedCover;
const assignments = () => world.records<Record<string, unknown>>('ehr', 'nurse-ward-assignments');

beforeEach(async () => {
  ({ world } = await startWork('headnurse'));
  const nurse = (await world.records<Record<string, string>>('ehr', 'staff')).find(
    each => each.role === 'Nurse',
  )!;
  const beds = (await world.records<Record<string, string>>('ehr', 'beds')).filter(
    each => each.wardName === 'Surgical Ward',
  );
  // Three beds of one ward, so the wardId of the first fits the whole cover, and slice(1) further
  // down still leaves two.
  const bedIds = beds.slice(0, 3).map(bed => bed._id!);
  cover = {
    staffId: nurse._id!,
    wardId: beds[0]!.wardId!,
    wardName: 'Surgical Ward',
    shift: getCurrentShift(),
    bedIds,
    isLocked: false,
  };
});

test('beds are given, changed and taken away; without beds the cover ends, unless somebody stays on the ward', async () => {
  expect(await saveBedCover(cover)).toEqual({ message: 'Beds assigned for this shift' });
  const made = (await assignments()).at(-1)!;
  // The beds as first saved remain the basis of comparison in each step below: slice(1) of three
  // means none added and one removed, and an empty list means three removed.
  const existing = { assignmentId: String(made._id), bedIds: cover.bedIds, keepOnWardWhenEmpty: true };
  const change = async (bedIds: readonly string[], keepOnWardWhenEmpty = true) => {
    const { message } = await saveBedCover({
      ...cover,
      bedIds,
      existing: { ...existing, keepOnWardWhenEmpty },
    });
    return [message, (await assignments()).at(-1)];
  };
  expect(await change(cover.bedIds)).toMatchObject(['No changes in coverage', { bedIds: cover.bedIds }]);
  expect(await change(cover.bedIds.slice(1))).toMatchObject([
    'Bed coverage updated',
    { bedIds: cover.bedIds.slice(1) },
  ]);
  expect(await change([])).toMatchObject(['Beds cleared — still on the ward for this shift', { bedIds: [] }]);
  expect(await change([], false)).toMatchObject([
    'Coverage ended (all beds unassigned)',
    { endedAt: expect.any(String) },
  ]);
  // Without `existing` there is no cover to empty, so an empty list is refused instead of ending
  // something.
  await expect(saveBedCover({ ...cover, bedIds: [] })).rejects.toThrow('Select at least one bed');
  const former = { ...cover, shift: formerShift(cover.shift) };
  await expect(saveBedCover(former)).rejects.toThrow('This shift is over by now');
});

test('beds that she has are told apart from a ward that she did not get', async () => {
  // The ward request fails after the assignment has been saved, so the answer carries a problem
  // and does not reject.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/nurse-scope/' });
  const outcome = await saveBedCover({ ...cover, addToWard: { userId: 'somebody', wardIds: [] } });
  expect(outcome.problem).toMatch(/^Beds assigned, but she was not added to Surgical Ward: /);
});

test('each bed counts once, against the most demanding ward', async () => {
  await saveBedCover(cover);
  const rows = await nurseWardAssignmentService.getFacilityStaffCoverage({
    ...cover.shift,
    includeUnbedded: true,
  });
  // The rows go in twice, and the result must still be 11 beds in 2 assignments.
  const own = staffLoads([...rows, ...rows]).find(load => load.staff.id === cover.staffId)!;
  expect([own.totalBeds, own.assignments.length]).toEqual([11, 2]);
  // The ICU ratio of 2 wins over the general one of 5, and pct stops at 100 although 8 beds are
  // four times the ratio.
  expect(nurseLoadGauge(8, ['general', 'ICU'], 'Nurse')).toMatchObject({ tone: 'red', ratio: 2, pct: 100 });
  expect(nurseLoadGauge(7, ['general'], 'Nurse')).toMatchObject({ tone: 'yellow', ratio: 5 });
  expect(nurseLoadGauge(5, [], 'Doctor')).toEqual({ tone: 'neutral', pct: 50, ratio: null });
});
