/*
 * Gathers what a doctor's day consists of: present patients, their total, today's appointments and
 * open tasks. The worklist comes in two steps, `readWorklist` for the first page and
 * `readRestOfWorklist` for what follows, and both depend on the same page size. Appointments and
 * tasks have a second source each, asked only when the first yields nothing.
 */
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { assigneeIdOf, taskStatusOf } from '#areas/tasks/services/clinicalTask';
import { OPEN_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import { readAllTasks, tasksOfPerson } from '#areas/tasks/services/tasksOfPerson';
import { asNumber, expectList, expectRecord, type Fields, idOf } from '#core/kit/answers';
import { endOfDay, parseDay, today } from '#core/kit/dates';
import { doctorDashboardService } from './doctorDashboardService';
import { type DoctorPatient, doctorPatientOf } from './worklistRow';

/**
 * Serves as the limit sent and as the measure of a full page. Were the server to give fewer rows a
 * page than this, the first short page would be taken for the last.
 */
export const WORKLIST_PAGE = 100;

/** One page of the doctor's present patients. */
export async function readWorklist(
  doctorId: string,
  page = 1,
  signal?: AbortSignal,
): Promise<DoctorPatient[]> {
  const query = { type: 'ALL', page, limit: WORKLIST_PAGE, recentDays: 0 };
  const rows = await doctorDashboardService.getDoctorWorklist(doctorId, query, signal);
  return rows.map(doctorPatientOf);
}

/**
 * Counts the first page too: the loop reads pages 2 to 10, at most 900 further rows, and leaves
 * out whatever lies beyond.
 */
const MOST_PAGES = 10;

/** What does not fit on the first page; a full one promises more. */
export async function readRestOfWorklist(doctorId: string, signal?: AbortSignal): Promise<DoctorPatient[]> {
  const rows: DoctorPatient[] = [];
  for (let page = 2; page <= MOST_PAGES; page++) {
    // One after the other, since the length of each page decides whether the next is asked for. If
    // any page fails, the whole read fails and the rows gathered so far are lost.
    const next = await readWorklist(doctorId, page, signal);
    rows.push(...next);
    // With 230 patients page 2 brings 100 and page 3 brings 30, which ends it. With exactly 200,
    // page 2 is full and an empty page 3 is needed to find the end.
    if (next.length < WORKLIST_PAGE) break;
  }
  return rows;
}

/**
 * Asks over 36,500 days, about a hundred years, so that in effect no patient is too long ago to
 * count.
 */
export async function readTotalPatients(doctorId: string, signal?: AbortSignal): Promise<number> {
  const counts = await encountersService.getDoctorFacilityPatientCounts(
    doctorId,
    { recentDays: 36_500 },
    signal,
  );
  const all = asNumber(expectRecord(counts).all);
  // A missing figure is an error and not zero, which would read as a doctor without patients.
  if (all === undefined) throw new Error('The server did not say how many patients there are.');
  return all;
}

/** Today's appointments: from the doctor's schedule, else from the appointments themselves. */
export async function readSchedule(doctorId: string, signal?: AbortSignal): Promise<Fields[]> {
  const day = today();
  const query = {
    date: day,
    startDate: parseDay(day)?.toISOString(),
    endDate: endOfDay(day)?.toISOString(),
  };
  // Remembers that the first source failed, because the empty list put in its place looks just
  // like a day without appointments.
  let failure: unknown;
  const own = await doctorDashboardService.getSchedule(doctorId, query, signal).catch(error => {
    failure = error;
    return [];
  });
  if (own.length > 0) return own;
  try {
    const answer = await appointmentsService.getProviderSchedule(doctorId, query, signal);
    return expectList(answer, 'schedule', 'appointments');
  } catch (error) {
    // Only when both sources failed is there nothing to show. If the doctor's schedule was read
    // and was merely empty, that answer stands and the second error is dropped.
    if (failure) throw error;
    return own;
  }
}

const isOpen = (task: ClinicalTask) => OPEN_TASK_STATUSES.includes(taskStatusOf(task));

/** The open tasks that may be the doctor's: `isAssignedTo` tells which are. */
export async function readOpenTasks(
  doctorId: string,
  staffUserId: string | undefined,
  signal?: AbortSignal,
): Promise<ClinicalTask[]> {
  const status = OPEN_TASK_STATUSES.join(',');
  const own = await tasksOfPerson(doctorId, staffUserId, status, signal);
  // The wider read is made only when the first finds no task at all; a single row is enough to
  // skip it.
  const rows = own.length > 0 ? own : await readAllTasks({ assigneeId: doctorId, status }, signal);
  return rows.filter(isOpen);
}

/** Whether somebody of this doctor's has the task. */
export const isAssignedTo = (task: ClinicalTask, ids: readonly (string | undefined)[]): boolean =>
  [assigneeIdOf(task), idOf(task.assignedTo)].some(id => id !== '' && ids.includes(id));
