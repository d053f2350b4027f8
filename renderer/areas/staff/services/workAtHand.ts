import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { encounterOf } from '#areas/frontdesk/services/encounter';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import type { NurseShiftContext } from '#areas/nursing/services/shiftContext';
import { getCurrentShift, type Shift } from '#areas/nursing/services/shifts';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { isClosedTask, isReturnedTask } from '#areas/tasks/services/taskStatuses';
import { tasksOfPerson } from '#areas/tasks/services/tasksOfPerson';
import { statusOf } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { readAllPages } from '#core/kit/allPages';
import { asText, type Fields, idOf, inside, listOf, writtenRecord } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { hasBeds } from '../vocabulary';
import { accountOf, type StaffMember } from './staffMember';
import { isSamePerson, staffService } from './staffService';

export const loadTasks = (person: StaffMember, signal?: AbortSignal): Promise<ClinicalTask[]> =>
  tasksOfPerson(person._id, person.userId, undefined, signal);

const UNCOUNTED = ['cancelled', 'skipped'];

/** How many of their tasks somebody has done; what nobody had to do any more counts neither way. */
export function taskTally(tasks: readonly ClinicalTask[]): { total: number; completed: number } {
  const counted = tasks.filter(({ status }) => !UNCOUNTED.includes(asText(status)));
  return { total: counted.length, completed: counted.filter(({ status }) => status === 'completed').length };
}

/** What somebody has still to do, first what waits for somebody else. */
export const openTasks = (tasks: readonly ClinicalTask[]): ClinicalTask[] =>
  tasks
    .filter(task => !isClosedTask(task))
    .sort((a, b) => Number(isReturnedTask(b)) - Number(isReturnedTask(a)));

/** A nurse's ward and beds of this shift; fails where the server could not be asked. */
export async function loadCover(person: StaffMember, signal?: AbortSignal): Promise<NurseShiftContext> {
  const context = await nurseWardAssignmentService.getMyShift(person._id, undefined, undefined, signal);
  if (context.failed) throw context.failed;
  return context;
}

export const isDoctorRole = (role: string): boolean => /doctor|physician/i.test(role);

/** A patient who is here, under a doctor. */
export interface CaredFor {
  encounterId: string;
  type: 'IPD' | 'OPD' | 'ED';
  name: string;
}

async function loadCaredFor(person: StaffMember, signal?: AbortSignal): Promise<CaredFor[]> {
  const { rows } = await readAllPages<Fields>(
    (page, limit) => encountersService.getDoctorFacilityPatients(accountOf(person), { page, limit }, signal),
    { keys: ['patients'] },
  );
  return rows
    .map(row => ({ row, visit: encounterOf(row) }))
    .filter(({ visit }) => visit.status === 'active')
    .map(({ row, visit }) => ({
      encounterId: asText(row.encounterId) || idOf(row),
      type: visit.type as CaredFor['type'],
      name: asText(row.patientName) || asText(inside(row.patient).fullName),
    }));
}

const BOOKED = ['scheduled', 'confirmed', 'pending', 'checked_in'];

async function loadBooked(person: StaffMember, signal?: AbortSignal): Promise<number> {
  const { rows } = await readAllPages<Appointment>(
    (page, limit) =>
      appointmentsService.getAllList(
        { providerId: accountOf(person), startDate: today(), page, limit },
        signal,
      ),
    { keys: ['appointments'] },
  );
  return rows.filter(({ status }) => BOOKED.includes(status)).length;
}

/** Gives the patients of a doctor another one, before their own is gone. */
export async function handOver(patients: readonly CaredFor[], doctorId: string): Promise<void> {
  for (const { encounterId, type } of patients)
    await encountersService.assignDoctor({ entityId: encounterId, entityType: type, doctorId });
}

/** What would be with nobody if somebody left now. What could not be counted is missing, and is not 0. */
export interface LeftBehind {
  patients?: readonly CaredFor[];
  appointments?: number;
  beds?: number;
  tasks?: number;
  shifts?: number;
}

const known = async <T>(read: Promise<T>): Promise<T | undefined> => read.catch(() => undefined);

export async function loadLeftBehind(person: StaffMember, signal?: AbortSignal): Promise<LeftBehind> {
  const now = serverNow().getTime();
  const isDoctor = isDoctorRole(person.role);
  const [patients, appointments, cover, tasks, shifts] = await Promise.all([
    isDoctor ? known(loadCaredFor(person, signal)) : [],
    isDoctor ? known(loadBooked(person, signal)) : 0,
    hasBeds(person.role) ? known(loadCover(person, signal)) : undefined,
    known(loadTasks(person, signal).then(openTasks)),
    known(staffService.getShiftsForStaff(person._id, signal)),
  ]);
  return {
    patients,
    appointments,
    beds: hasBeds(person.role) ? cover?.bedIds.length : 0,
    tasks: tasks?.length,
    shifts:
      shifts === undefined
        ? undefined
        : listOf(shifts, 'shifts').filter(shift => Date.parse(asText(shift.shiftStart)) > now).length,
  };
}

const counted = (count: number | undefined, one: string, many: string): string | undefined =>
  count ? `${count} ${count === 1 ? one : many}` : undefined;

/** "7 beds, 3 open tasks and 4 coming shifts will be with nobody." */
export function leftBehindText({ patients, appointments, beds, tasks, shifts }: LeftBehind): string {
  const parts = [
    counted(patients?.length, 'patient', 'patients'),
    counted(appointments, 'coming appointment', 'coming appointments'),
    counted(beds, 'bed', 'beds'),
    counted(tasks, 'open task', 'open tasks'),
    counted(shifts, 'coming shift', 'coming shifts'),
  ].filter(part => part !== undefined);
  const missing = [
    patients === undefined && 'patients',
    appointments === undefined && 'appointments',
    beds === undefined && 'beds',
    tasks === undefined && 'tasks',
    shifts === undefined && 'shifts',
  ];
  const unknown = missing.filter(Boolean).join(', ');
  const last = parts.pop();
  const all = [parts.join(', '), last].filter(Boolean).join(' and ');
  return [
    all && `${all} will be with nobody.`,
    unknown && `What they have of these could not be counted: ${unknown}.`,
    !all && !unknown && 'They have no patients, beds, open tasks or coming shifts.',
  ]
    .filter(Boolean)
    .join(' ');
}

const bedsOf = (row: Fields) =>
  listOf(row.beds)
    .map(bed => asText(bed.bedId))
    .filter(Boolean);

/** What somebody covers in the shift that runs now, one row an assignment. */
async function coverRows(person: StaffMember, shift: Shift): Promise<Fields[]> {
  const rows = await nurseWardAssignmentService.getFacilityStaffCoverage({ ...shift, includeUnbedded: true });
  return rows.filter(row => isSamePerson(inside(row.staff), person));
}

/** The beds of one nurse on one ward in one shift. */
export interface WardCover extends Shift {
  wardId: string;
  assignments: { id: string; bedIds: string[] }[];
}

/** Her first ward of now, to be changed; none where she covers nothing any more. */
export async function loadWardCover(person: StaffMember): Promise<WardCover | undefined> {
  const shift = getCurrentShift();
  const rows = await coverRows(person, shift);
  const wardId = asText((rows.find(row => bedsOf(row).length > 0) ?? rows[0])?.wardId);
  const assignments = rows
    .filter(row => asText(row.wardId) === wardId)
    .map(row => ({ id: asText(row.assignmentId), bedIds: bedsOf(row) }));
  return wardId ? { ...shift, wardId, assignments } : undefined;
}

/**
 * Sends what was changed alone: a colleague may have given her another bed meanwhile. Answers the beds that she then has, as
 * far as the server tells them.
 */
export async function changeWardCover(
  { assignments }: WardCover,
  bedIds: readonly string[],
): Promise<string[]> {
  const known = assignments.flatMap(each => each.bedIds);
  const added = bedIds.filter(id => !known.includes(id));
  const held: string[] = [];
  for (const [place, { id, bedIds: own }] of assignments.entries()) {
    const change = {
      addBedIds: place === 0 ? added : [],
      removeBedIds: own.filter(bedId => !bedIds.includes(bedId)),
    };
    const wanted = [...own.filter(bedId => bedIds.includes(bedId)), ...change.addBedIds];
    const isChanged = change.addBedIds.length + change.removeBedIds.length > 0;
    const answer = isChanged && (await nurseWardAssignmentService.updateCoverage(id, change));
    const told = answer && writtenRecord<Fields>(answer).bedIds;
    held.push(...(Array.isArray(told) ? told.map(asText) : wanted));
  }
  return held;
}

/**
 * Ends what a nurse covers now. Whoever takes the beds has them first: between the two steps both cover them, and never
 * nobody.
 */
export async function endCover(
  person: StaffMember,
  shown: readonly string[],
  takenById?: string,
): Promise<void> {
  const shift = getCurrentShift();
  const own = await coverRows(person, shift);
  if (own.length === 0) throw new Error(`${person.name} covers no beds any more.`);
  if (own.flatMap(bedsOf).some(id => !shown.includes(id)))
    throw new Error(`${person.name} has got more beds meanwhile. Look through them, then end the shift.`);
  for (const row of own) {
    const bedIds = bedsOf(row);
    if (!takenById || bedIds.length === 0) continue;
    const given = { nurseId: takenById, wardId: asText(row.wardId), bedIds, ...shift };
    await nurseWardAssignmentService.assign(given).catch(error => {
      // They have them since the first try, whose second step failed.
      if (inside(inside(error).data).code !== 'ALREADY_ASSIGNED' || statusOf(error) !== 409) throw error;
    });
  }
  for (const row of own) await nurseWardAssignmentService.end(asText(row.assignmentId));
}
