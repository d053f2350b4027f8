/*
 * Checks the handover of a shift, first by giving hand-made beds and tasks to the pure rules, then
 * by running the services against a test world. That world, the nurse and a complete draft are set
 * up anew before each test, and single tests spread the draft and override what they are about.
 * Failures are switched on before a call and lifted again for the next try. What was stored is
 * read back from the world's records, so a result that merely claims success would not pass.
 */
import { beforeEach, expect, test } from 'vitest';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { apiClient } from '#core/http/apiClient';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { type ActiveShift, loadActiveShift, type ShiftBed } from '../services/activeShift';
import { formerShift, getCurrentShift } from '../services/shifts';
import {
  type HandoverDraft,
  nextShift,
  patientsToHandOver,
  shiftHandoverOf,
  validateHandover,
} from './handoverRules';
import { canTakeOver, loadIncomingNurses, problemOfIncoming } from './incomingNurses';
import { loadLeftShift } from './leftShift';
import { type PartlyHandedOver, submitHandover } from './submitHandover';
import { followTakeOver } from './takeOver';
import { latestOfShift } from './useHandover';

// The second row crosses the end of the year: night is the last of the three types, so the index
// wraps from 2 to 0, which is morning, and the date moves on by one day.
test.each([
  ['2026-12-31', 'morning', '2026-12-31', 'afternoon'],
  ['2026-12-31', 'night', '2027-01-01', 'morning'],
] as const)('after the %s %s comes the %s %s', (shiftDate, shiftType, date, type) => {
  expect(nextShift({ shiftDate, shiftType })).toEqual({ shiftDate: date, shiftType: type });
  // The way back has to give the same shift, since a left shift is looked up by going back from
  // the current one.
  expect(formerShift({ shiftDate: date, shiftType: type })).toEqual({ shiftDate, shiftType });
});

/**
 * Has the shape that patientsToHandOver accepts as a record id; "VEL-1" below does not.
 */
const ID = '65cb5086-c740-414b-ac53-819abcbcc77f';
/**
 * An occupied bed that names no patient, unless a test says more. The cast lets a test leave out
 * the other fields.
 */
const bed = (bedId: string, more: Partial<ShiftBed> = {}) =>
  ({
    bedId,
    bedNumber: bedId,
    status: 'occupied',
    patientId: '',
    patientName: '',
    wardName: '',
    dosesDue: 0,
    ...more,
  }) as ShiftBed;

test('whoever lies in a bed without a record is named, and beds that nobody covers next are told', () => {
  const beds = [
    bed('1', { patientId: ID }),
    bed('2', { patientId: 'VEL-1', patientName: 'Tom' }),
    bed('3', { status: 'available' }),
  ];
  // Neither id nor name, just the status "occupied": the bed still counts as taken, and its empty
  // id puts it among the unknown.
  expect(patientsToHandOver([bed('4')]).unknown.length).toBe(1);
  // Bed 3 has no patient and is not occupied, so it appears in neither group.
  const { known, unknown } = patientsToHandOver(beds);
  expect([known.length, unknown.map(each => each.patientName)]).toEqual([1, ['Tom']]);
  const shift = { beds, shiftDate: '2026-05-05', shiftType: 'night', wardName: 'Ward A' } as ActiveShift;
  // Bed 2 is listed but has no assignments, which counts as not covered. Bed 3 is missing here and
  // still not reported, as it holds no patient.
  const covered = [
    { bedId: '1', assignments: [{}] },
    { bedId: '2', assignments: [] },
  ];
  // The pending medication task counts as medication due; the missed one has no type and counts as
  // missed alone.
  const check = validateHandover(
    shift,
    [{ status: 'missed' }, { status: 'pending', type: 'medication' }],
    covered,
  );
  expect(check).toMatchObject({
    unrosteredBeds: [beds[1]],
    nextShiftLabel: 'morning shift',
    coverageCheckFailed: false,
  });
  expect([check.missedTasks.length, check.medicationDue.length]).toEqual([1, 1]);
  // Null stands for a coverage that could not be read: no bed is accused of being uncovered, and
  // the flag says why. Leaving the argument out would not set the flag.
  expect(validateHandover(shift, [], null)).toMatchObject({ unrosteredBeds: [], coverageCheckFailed: true });
});

test('an open critical finding is named at the handover, whatever was said of the patient earlier', () => {
  // Neither "stable" nor "occupied" matches the pattern for critical words, so the finding alone
  // makes this bed critical. The empty list of the second bed does not.
  const worse = bed('1', { patientId: 'a', condition: 'stable', criticalFindings: ['Sodium 114 mmol/L'] });
  const beds = [worse, bed('2', { patientId: 'b', condition: 'stable', criticalFindings: [] })];
  const shift = { beds, shiftDate: '2026-05-05', shiftType: 'night' } as unknown as ActiveShift;
  expect(validateHandover(shift).criticalBeds).toEqual([worse]);
});

// Where the earlier state must be kept, toBe asks for the very same object, not an equal one.
test('what she hands over is not taken from her when the next shift begins or the line is lost', () => {
  const shift = { beds: [bed('1')], shiftDate: '2026-05-05', shiftType: 'morning' } as unknown as ActiveShift;
  const begun = { shift, tasks: [{ _id: '1' }] };
  const next = { ...shift, shiftType: 'afternoon' as const, beds: [] };
  expect(latestOfShift(begun, { shift: next, tasks: [] })).toBe(begun);
  // A failed reading comes with empty beds; taking it over would empty the handover she is
  // writing.
  expect(latestOfShift(begun, { shift: { ...shift, beds: [], failed: new Error('down') } })).toBe(begun);
  expect(latestOfShift(begun, {})).toBe(begun);
  // Same date and type and no failure: here the newer reading wins, so a bed that was added shows
  // up.
  const later = { ...shift, beds: [bed('1'), bed('2')] };
  expect(latestOfShift(begun, { shift: later }).shift).toBe(later);
});

let world: TestWorld;
let user: StoredSessionUser;
let nurseId: string;
let draft: HandoverDraft;

// The order matters: the incoming nurses are looked up for the loaded shift, and her own id is
// passed along so that she is not offered to herself.
beforeEach(async () => {
  ({ world, user } = await startWork('nurse'));
  nurseId = user.id;
  const shift = await loadActiveShift(nurseId);
  const [incoming] = await loadIncomingNurses(shift, new Set([nurseId]));
  const at = new Date().toISOString();
  // Just this patient gets a summary and a note, keyed by patient id as the rules read them; the
  // others go through with neither.
  const first = patientsToHandOver(shift.beds).known[0]!;
  draft = {
    shift,
    tasks: [],
    shiftNote: 'Short of staff',
    handoverFrom: nurseId,
    handoverTo: incoming!.id,
    at,
    summaries: { [first.patientId]: { diagnosis: 'Malaria', condition: 'stable' } },
    notes: { [first.patientId]: 'Sleeps badly' },
  };
});

/**
 * The world also holds handovers given by others, so the rows are narrowed to hers.
 */
const handedOver = async () =>
  (await world.records('ehr', 'handover')).filter(each => each.handoverFrom === nurseId);
/**
 * Asks the service again each time, so it shows what the server holds and not what the draft
 * remembers.
 */
const isWorking = async () => (await loadActiveShift(nurseId)).isActive;

test('the shift is handed over as one, then it ends', async () => {
  const beds = patientsToHandOver(draft.shift.beds).known;
  expect(await submitHandover(draft)).toEqual({
    kind: 'ended',
    message: 'Handover submitted successfully! Shift ended.',
  });
  const rows = await handedOver();
  // One row per patient with a record, though the shift was sent as one.
  expect(rows.length).toBe(beds.length);
  // The summary has no narrative or text of its own, so the assessment consists of the nurse's
  // note alone, without a separator.
  expect(rows[0]).toMatchObject({
    background: 'Diagnosis: Malaria',
    assessment: 'Nurse notes: Sleeps badly',
  });
  expect(await isWorking()).toBe(false);
  // She has worked in the former shift, too: there is nobody left to hand over.
  expect(await loadLeftShift(user, getCurrentShift())).toBeNull();
});

test('refused as one, they go one by one; one that is there already counts, any other failure keeps the shift', async () => {
  // The batch, and two of the patients.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/handover', times: 3 });
  // The catch turns the expected rejection into a value, which carries the patients already given
  // on.
  const failure = await submitHandover(draft).catch((error: PartlyHandedOver) => error);
  expect(failure).toMatchObject({
    message: expect.stringMatching(/^Handover could not be saved for 2 patients\. Your shift/),
  });
  expect(await isWorking()).toBe(true);
  // The batch stays refused while single handovers pass, so the second try has to go one by one
  // again.
  await world.failOnly({ server: 'ehr', mode: 'status', status: 422, path: '/handover/batch' });
  // What was given on stays as it is; only the other two are sent.
  const { given } = failure as PartlyHandedOver;
  const notes = Object.fromEntries(given.map(id => [id, 'Written too late']));
  expect(await submitHandover({ ...draft, given, notes })).toEqual({
    kind: 'ended',
    message: 'Handover submitted successfully! Shift ended.',
  });
  // Equal to the number of patients, so the two tries together left no patient out and stored none
  // twice.
  expect((await handedOver()).length).toBe(patientsToHandOver(draft.shift.beds).known.length);
});

test('without a connection, too, the wrong nurse does not keep the patients', async () => {
  const [wrong, right] = await loadIncomingNurses(draft.shift, new Set([nurseId]));
  await world.fail({ server: 'ehr', mode: 'down' });
  // Both handovers are made while offline and have to wait; the second, with the later time, is
  // the one she means.
  for (const nurse of [wrong!, right!]) {
    const at = new Date().toISOString();
    expect(await submitHandover({ ...draft, handoverTo: nurse.id, at })).toMatchObject({ kind: 'waits' });
  }
  await world.heal();
  await apiClient.syncPending({ force: true });
  await apiClient.syncPending({ force: true });
  // After the sync the rows for the wrong nurse must no longer be pending, or each patient would
  // be counted twice here.
  const pending = (await handedOver()).filter(each => each.status === 'pending');
  expect(pending).toHaveLength(patientsToHandOver(draft.shift.beds).known.length);
  // The draft names the nurse by her id, while the stored rows are compared with her userId.
  expect(new Set(pending.map(each => each.handoverTo))).toEqual(new Set([right!.userId]));
});

test('an end that the server refuses is not told as one', async () => {
  // Just the end of the shift is refused, not the handover itself, so the result must be "open"
  // and not "ended".
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/my-shift/end' });
  expect(await submitHandover(draft)).toMatchObject({ kind: 'open' });
});

test('the nurses of the next shift come first, and nobody hands over to herself or to somebody on leave', async () => {
  const own = new Set([nurseId]);
  const nurses = await loadIncomingNurses(draft.shift, own);
  expect(nurses[0]!._group).toBe('rostered');
  expect(nurses.some(each => each.userId === nurseId)).toBe(false);
  // A copy of a nurse who could be chosen, changed in her availability alone, so that nothing else
  // can explain the refusal.
  const away = { ...nurses[0]!, _avail: { selectable: false, label: 'On leave' } } as (typeof nurses)[0];
  expect([canTakeOver(away), problemOfIncoming(away, own)?.includes('On leave')]).toEqual([false, true]);
  expect(problemOfIncoming({ ...nurses[0]!, userId: nurseId }, own)).toMatch(
    /^You cannot hand over to yourself/,
  );
  // Without a ward there is no handover of the shift as a whole; undefined is the sign for handing
  // over patient by patient.
  expect(shiftHandoverOf({ ...draft, shift: { ...draft.shift, wardId: undefined } }, [])).toBeUndefined();
});

test('a shift that is over can be handed over until that was done', async () => {
  const user = { id: nurseId, _id: nurseId } as StoredSessionUser;
  // Seen from the following shift, the shift of the draft is the one left behind.
  const next = nextShift(draft.shift)!;
  const left = await loadLeftShift(user, next);
  expect(left?.shift.beds.map(each => each.bedId)).toEqual(draft.shift.beds.map(each => each.bedId));
  // What was loaded replaces the same fields of the draft, so the shift that is submitted is the
  // left one and not the one from the setup.
  await submitHandover({ ...draft, ...left! });
  expect(await loadLeftShift(user, next)).toBeNull();
});

test('with the patients come the open tasks of the one who leaves, or she is told which did not', async () => {
  const user = { id: nurseId, _id: nurseId, name: 'Anna Wari' } as StoredSessionUser;
  // A handover from the world's own data that names her as the receiver; whoever gave it is the
  // owner of the tasks below.
  const [row] = (await world.records('ehr', 'handover')).filter(each => each.handoverTo === nurseId);
  const giver = String(row!.handoverFrom);
  // The id is made of patient and status, so the expectations below can name a task without
  // looking it up.
  const of = (patientId: unknown, status: string) => ({
    _id: `${patientId} ${status}`,
    patientId,
    status,
    assigneeId: giver,
    facilityId: row!.facilityId,
    ...formerShift(getCurrentShift()),
    title: 'Of the former shift',
  });
  // Of these three just the first may move: the second is completed, and the third belongs to a
  // patient she has not taken over.
  await world.put('ehr', 'clinical-tasks', [
    ...[of(row!.patientId, 'pending'), of(row!.patientId, 'completed'), of('another', 'pending')],
  ]);
  // Narrowed by title, so tasks that the world already had for the nurse do not disturb the
  // comparison.
  const hers = async (id = nurseId, shift = getCurrentShift()) => {
    const tasks = await clinicalTasksService.getNurseActiveTasks(id, { ...shift });
    return tasks.filter(task => task.title === 'Of the former shift').map(idOf);
  };

  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/bulk/reassign' });
  // The refused task is reported as left behind, and the next line makes sure that it has not
  // reached her list either.
  expect((await followTakeOver(user, [row!])).tasksLeft).toHaveLength(1);
  expect(await hers()).toEqual([]);
  await world.heal();
  // The same call again after the refusal is lifted: what stayed behind the first time comes along
  // now.
  expect((await followTakeOver(user, [row!])).tasksLeft).toEqual([]);
  expect(await hers()).toEqual([`${row!.patientId} pending`]);

  // Somebody without a shift steps in for her: what is due now does not wait for the next one.
  const { user: stepsIn } = await workAs(world, 'headnurse');
  // Ward assignments refer to the staff record and not to the user, so its id has to be found
  // first.
  const { _id: staffId } = (await world.records('ehr', 'staff')).find(each => each.userId === stepsIn.id)!;
  // On some mornings the roster gives her beds.
  const covers = (await world.records('ehr', 'nurse-ward-assignments')).filter(
    each => each.nurseId === staffId,
  );
  // Ending each assignment at the moment it was created leaves her without beds, whatever the time
  // of day the test runs.
  await world.put(
    'ehr',
    'nurse-ward-assignments',
    covers.map(each => ({ ...each, endedAt: each.createdAt })),
  );
  // The open task belongs to the first nurse since the step before, so the row is changed to name
  // her as the giver.
  expect((await followTakeOver(stepsIn, [{ ...row!, handoverFrom: nurseId }])).tasksLeft).toEqual([]);
  // Nor is it gone when her own begins.
  const inHours = (hours: number) => getCurrentShift(new Date(serverNow().getTime() + hours * 3_600_000));
  // Shifts last eight hours, so these steps reach the current shift and the two after it, one of
  // each type.
  for (const hours of [0, 8, 16])
    expect(await hers(stepsIn.id, inHours(hours))).toEqual([`${row!.patientId} pending`]);
});
