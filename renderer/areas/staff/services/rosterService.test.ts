/*
 * Runs rosterService against the local test world, so a call goes through the service to the
 * simulated server, and the stored records are then read back through world.records where the
 * service alone does not show the effect. The module-level world is replaced before each test, and
 * as switches the user within it. Most tests follow one story in a fixed order: read the state,
 * make a change, then check both the answer and what was left behind. Refused calls are turned
 * into plain values by refusalOf, so that their code, reasons or offline mark can be matched.
 */
import { beforeEach, expect, test } from 'vitest';
import { isChangedMeanwhile } from '#core/http/decisions';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { bedsNote } from '../roster/rosterRules';
import { rosterService } from './rosterService';
import { loadHospitalClock } from './useRosterClock';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('headnurse'));
});
const as = (username: string) => workAs(world, username);

/**
 * Turns the outcome round: a call that succeeds gives undefined, so a toMatchObject on the result
 * fails when the expected refusal does not come. A rejection gives the data the error carries, or
 * its message and isOffline when it has none.
 */
const refusalOf = (work: Promise<unknown>): Promise<Fields | undefined> =>
  work.then(
    () => undefined,
    error => error.data ?? { message: error.message, isOffline: error.isOffline },
  );
const wardOf = async (name: string) =>
  (await world.records('ehr', 'wards')).find(each => each.name === name)!._id;
/**
 * Eligible alone is not enough here: somebody with a mere warning is left out too, so that
 * assigning them needs no override.
 */
const freeFor = async (slotId: string) =>
  (await rosterService.getCandidates(slotId)).filter(each => each.eligible && each.violations.length === 0);

test('every list of the sample hospital is read', async () => {
  const range = { from: addDays(today(), -28), to: today() };
  const unitId = await wardOf('Medical Ward');
  const [period] = await rosterService.getPeriods({ unitId });
  const [line] = await rosterService.getTemplates({ unitId });
  const lists = await Promise.all([
    rosterService.getShiftDefinitions(),
    rosterService.getRequirements({ unitId }),
    rosterService.getPeriodSlots(period!._id),
    rosterService.getSlots({ unitId, ...range }),
    rosterService.getTemplateAssignments(line!._id),
    rosterService.getUncovered({ withinDays: 28 }),
    rosterService.getStaffingExceptions({ status: 'open' }),
    rosterService.getSwapsPendingApproval(),
    rosterService.getAttendance(range),
    rosterService.getOnCallLadder({ date: today() }),
    rosterService.getFairnessLedger(range),
    rosterService.getRatioCompliance(range),
    rosterService.getCompetencies(),
    rosterService.getExpiringCompetencies(),
    rosterService.getLeaveTypes(),
    rosterService.getMyLeaveBalances(),
    rosterService.getMyRoster({ from: range.from, to: addDays(today(), 28) }),
    rosterService.getMyAttendance(range),
  ]);
  // An empty list is replaced by its position, so the failure tells which call came back empty: a
  // 3 in the output means getSlots. Comparing lengths would not show that.
  expect(lists.map((list, at) => (list.length > 0 ? 'some' : at))).toEqual(lists.map(() => 'some'));
  const { fillRate, shifts } = await rosterService.getCoverageSummary(range);
  // A missing figure also fails here, because undefined > 80 is false.
  expect([fillRate! > 80, shifts! > 100]).toEqual([true, true]);
  expect((await rosterService.getMyLeadWards()).wards.map(({ name }) => name)).toEqual(['Medical Ward']);
});

test('whoever got a shift while its dialog stood open does not lose it to the next press', async () => {
  // Uncovered shifts come from every unit the user may see, so those whose unit is not among the
  // wards are dropped before candidates are fetched.
  const wards = (await world.records('ehr', 'wards')).map(({ _id }) => _id);
  const gaps = await rosterService.getUncovered({ withinDays: 28 });
  const free = await Promise.all(
    gaps
      .filter(each => wards.includes(each.unitId))
      .map(async ({ slotId }) => ({ slotId, people: await freeFor(slotId) })),
  );
  // At some hours the first gap is one for which a single nurse is left.
  const { slotId, people } = free.find(each => each.people.length > 1)!;
  const [first, second] = people;
  // This copy has to be read before the admin assigns somebody. It stands for the open dialog, and
  // is handed to the second assignSlot as the state its user last saw.
  const shown = await rosterService.getSlot(slotId);
  await as('admin');
  const left = await rosterService.assignSlot(shown._id, { nurseId: first!.nurseId });
  expect(bedsNote(left)).toContain('no beds yet');
  await as('headnurse');
  // Left without await, so that the expectation below receives the rejection itself. Without shown
  // as third argument the call would carry no sign of what the head nurse had seen.
  const late = rosterService.assignSlot(shown._id, { nurseId: second!.nurseId }, shown);
  await expect(late).rejects.toSatisfy(isChangedMeanwhile);
  expect((await rosterService.getSlot(shown._id)).assignedStaffName).toBe(first!.fullName);
});

test('two leaves that each leave a shift short leave it empty together', async () => {
  const unitId = await wardOf('Medical Ward');
  const soon = { unitId, from: addDays(today(), 2), to: addDays(today(), 9) };
  const nights = (await rosterService.getSlots(soon)).filter(
    each => each.shiftDefinition.isNight && each.assignedNurseId,
  );
  // Finds a night with exactly two people. With two, each has one other on the same date and the
  // night yields both orders, of which the first is taken; with three, each has two others and the
  // night yields nothing.
  const pair = nights.flatMap(one => {
    const others = nights.filter(each => each.shiftDate === one.shiftDate && each._id !== one._id);
    return others.length === 1 ? [[one, others[0]!] as const] : [];
  })[0]!;
  // Previews a leave of that one day for whoever holds the shift, and changes nothing.
  const impact = async ({ assignedNurseId: staffId, shiftDate }: (typeof pair)[number]) => {
    const days = { startDate: shiftDate, endDate: shiftDate };
    return (await rosterService.previewLeaveImpact({ staffId, ...days })).worstSeverity;
  };
  // Both previews run before anything is freed, so each counts the other nurse as present: one of
  // two stays, which is thin.
  expect(await Promise.all(pair.map(impact))).toEqual(['thin', 'thin']);
  // Once the first place is empty, the same leave of the second nurse takes the night from one
  // person to none, hence critical.
  await rosterService.vacateSlot(pair[0]._id, { reason: 'On leave' });
  expect(await impact(pair[1])).toBe('critical');
});

test('a swap against a rule needs a reason, a refusal none, and whoever takes the shift takes its beds', async () => {
  const swaps = await rosterService.getSwapsPendingApproval();
  const checks = await Promise.all(swaps.map(({ _id }) => rosterService.validateSwap(_id)));
  // The default sort compares as text, so false comes before true. The test therefore needs
  // exactly two pending swaps, one that passes the rules and one that does not.
  expect(checks.map(({ ok }) => ok).sort()).toEqual([false, true]);
  // The checks stand in the order of the swaps, so an index in one list is valid in the other.
  const broken = swaps[checks.findIndex(({ ok }) => !ok)]!;
  await rosterService.decideSwap(swaps.find(each => each !== broken)!._id, { approve: false });
  const { _id: slotId, unitId, shiftDate, assignedNurseId, shiftDefinition } = broken.requesterSlot!;
  const shiftType = shiftDefinition.label.toLowerCase();
  // The bed assignment has to agree with the requester's shift in nurse, ward, day and shift type,
  // the last being the label in lower case, so that it belongs to the shift about to change hands.
  const cover = { nurseId: assignedNurseId, wardId: unitId, shiftDate, shiftType, bedIds: ['b1'] };
  await world.put('ehr', 'nurse-ward-assignments', [{ _id: 'cover', ...cover }]);
  // The first approval comes without an override and must leave the swap pending, since the same
  // swap is approved with a reason right after.
  expect(await refusalOf(rosterService.decideSwap(broken._id, { approve: true }))).toMatchObject({
    code: 'ROSTER_RULE_VIOLATION',
  });
  await rosterService.decideSwap(broken._id, { approve: true, override: true, notes: 'Both insist' });
  expect((await rosterService.getSlot(slotId)).assignedNurseId).toBe(broken.counterpartyId);
  const beds = (await world.records('ehr', 'nurse-ward-assignments')).find(({ _id }) => _id === 'cover');
  expect(beds).toMatchObject({ nurseId: broken.counterpartyId, bedIds: ['b1'] });
});

test('whoever is called in at night rests, and their next shift is offered to others', async () => {
  const [entry] = await rosterService.getOnCallLadder({ date: today() });
  const unitId = await wardOf('Medical Ward');
  const places = await world.records('ehr', 'roster-shifts');
  // The person's existing shifts are cancelled below, so that the shift called "next" is the one
  // the callout finds.
  const own = places.filter(each => each.assignedNurseId === entry!.staffId);
  const place = places.find(each => each.unitId === unitId);
  const published = (await rosterService.getPeriods({ unitId })).find(each => each.status === 'published')!;
  // Counts from the present moment: 0.1 hours is 6 minutes and 0.5 is 30, so the planted shift
  // begins shortly after the callout and the person cannot have rested by then.
  const soon = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  await world.put('ehr', 'roster-shifts', [
    ...own.map(({ _id }) => ({ _id, status: 'cancelled' })),
    {
      ...place,
      _id: 'next',
      id: 'next',
      rosterPeriodId: published._id,
      roleRequired: 'Doctor',
      status: 'assigned',
      assignedNurseId: entry!.staffId,
      shiftStart: soon(0.1),
      shiftEnd: soon(0.5),
    },
  ]);
  const { vacatedSlot } = await rosterService.recordCallout(entry!._id);
  expect(vacatedSlot).toBeDefined();
  expect((await rosterService.getSlot('next')).status).toBe('vacated');
  // A callout can be recorded once; a repeat is refused and does not free a further shift.
  expect(await refusalOf(rosterService.recordCallout(entry!._id))).toMatchObject({ code: 'ALREADY_DECIDED' });
});

test('a theatre team is made of those who are rostered there, and of others with a reason', async () => {
  // Both times are compared as ISO text, which sorts by time as long as they share one format and
  // zone.
  const [booking] = (await world.records('ehr', 'theatre-bookings')).filter(
    each => each.status === 'scheduled' && String(each.scheduledStart) > new Date().toISOString(),
  );
  const all = await rosterService.getEligibleTheatreStaff(booking!._id, 'recovery', {
    includeUnrostered: true,
  });
  // Whoever plans it needs no notice of her own.
  const own = (await world.records('ehr', 'staff')).find(({ username }) => username === 'headnurse')!._id;
  const other = all.find(({ rostered, staffId }) => !rostered && staffId !== own)!;
  const add = { staffId: other.staffId, role: 'recovery' };
  // The size of the team is kept before anybody is added, so that the removal at the end can be
  // measured against it.
  const before = await rosterService.getCaseTeam(booking!._id);
  expect(await refusalOf(rosterService.assignCaseStaff(booking!._id, add))).toMatchObject({
    reasons: expect.arrayContaining(['Not on a theatre session that day']),
  });
  await rosterService.assignCaseStaff(booking!._id, { ...add, override: true, reason: 'Emergency list' });
  const team = await rosterService.getCaseTeam(booking!._id);
  expect(team.map(({ name }) => name)).toContain(other.name);
  // Surgeons read it on the booking, and the nurse in the bell.
  const nurses = async () => {
    // Reads the booking afresh on each call, because the names are compared once after the adding
    // and once after the removal.
    const row = (await world.records('ehr', 'theatre-bookings')).find(({ _id }) => _id === booking!._id);
    return (row!.nursingStaff as { name: string }[]).map(({ name }) => name);
  };
  expect(await nurses()).toContain(other.name);
  // Removal takes the id of the team entry, not that of the staff member, so the entry is looked
  // up in the team first.
  await rosterService.removeCaseStaff(team.find(({ staffId }) => staffId === other.staffId)!._id);
  expect(await rosterService.getCaseTeam(booking!._id)).toHaveLength(before.length);
  expect(await nurses()).not.toContain(other.name);
  // Notifications are addressed to the user account, while the team holds staff ids, so the staff
  // record is needed to get from one to the other.
  const { userId } = (await world.records('ehr', 'staff')).find(({ _id }) => _id === other.staffId)!;
  const told = (await world.records('ehr', 'notifications')).filter(each => each.recipientUserId === userId);
  expect(told.map(({ title }) => title)).toEqual(
    expect.arrayContaining([
      'You are in the team of an operation',
      'You are no longer in the team of an operation',
    ]),
  );
});

test('without a line somebody can report sick, and nothing else of a roster waits', async () => {
  await as('nurse');
  // The shift is read while the server still answers, because clockIn needs its id after the
  // server has gone down.
  const [shift] = await rosterService.getMyRoster({ from: today(), to: addDays(today(), 28) });
  await world.fail({ server: 'ehr', mode: 'down' });
  const day = { startDate: today(), endDate: today() };
  const report = { type: 'sick', wholeDay: true, ...day };
  // The report is accepted but the number of freed shifts is not known yet. Note that toEqual
  // treats an undefined property like an absent one.
  expect(await rosterService.reportOwnUnavailability(report)).toEqual({ slotsVacated: undefined });
  // The same days with another type are refused at once: only the sick report may wait for the
  // connection.
  expect(
    await refusalOf(rosterService.reportOwnUnavailability({ ...report, type: 'external' })),
  ).toMatchObject({ isOffline: true });
  expect(await refusalOf(rosterService.clockIn(shift!._id))).toMatchObject({ isOffline: true });
  // Exactly one entry shows that neither the refused absence nor the clock-in was quietly stored
  // for later sending.
  const waiting = await db.syncQueue.toArray();
  expect(waiting.map(({ endpoint }) => endpoint)).toEqual(['/rosters/my-absences']);
});

test('the clock of the hospital goes by its shifts where no other is set; while nobody can look, by what was read last', async () => {
  const { signal } = new AbortController();
  // Only the timezone setting fails, so the shift definitions can still be read while it does.
  const fail = (status: number) =>
    world.fail({ server: 'ehr', mode: 'status', status, path: '/settings/timezone' });
  const [{ timezone } = {}] = await rosterService.getShiftDefinitions();
  // This failure has to come before any successful load: with no earlier clock to fall back on,
  // the error reaches the caller.
  await fail(500);
  await expect(loadHospitalClock(signal)).rejects.toMatchObject({ status: 500 });
  await world.heal();
  // A 404 means that no timezone is set, which is an answer and not a failure, so the zone of the
  // shift definitions is used.
  await fail(404);
  const clock = await loadHospitalClock(signal);
  expect(clock).toMatchObject({ zone: timezone });
  await world.heal();
  // The same 500 that was rejected above now gives the clock of the previous load.
  await fail(500);
  expect(await loadHospitalClock(signal)).toEqual(clock);
});
