import { type ClinicalTask, patientIdOf, taskTitle } from '#areas/tasks/services/clinicalTask';
import { counted } from '#core/display/counts';
import { lengthText } from '#core/display/lengths';
import { serverNow } from '#core/http/serverTime';
import { formatTime, momentText, parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import type { ShiftBed } from '../services/activeShift';
import { dueAtOf, hasEnded, normalizeTaskType } from '../tasks/nurseTasks';

export type WorkKind = 'medicines' | 'vitals' | 'care';

/** Something that has to be done for a patient at a time. */
export interface Work {
  kind: WorkKind;
  what: string;
  at: number;
  /** Its time has passed. */
  isLate: boolean;
  /** It waits for nothing else. */
  isAtOnce?: boolean;
  task?: ClinicalTask;
}

export interface PatientWork {
  /** Within the next hour, or late. */
  due?: Work;
  next?: Work;
  /** Besides these two. */
  more: number;
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Doses are late an hour after their time. Those that are due together are one thing to do, and the coming ones another. */
function medicinesOf(bed: ShiftBed | undefined, now: number): Work[] {
  const dosesAt = (time: string | undefined, what: string): Work[] => {
    const at = parseMoment(time)?.getTime();
    return at === undefined ? [] : [{ kind: 'medicines', what, at, isLate: at < now - HOUR }];
  };
  const atOnce = bed?.atOnce;
  const first = atOnce
    ? dosesAt(atOnce.dueAt, capital(atOnce.names.join(', '))).map(work => ({ ...work, isAtOnce: true }))
    : [];
  const nextDoseAt = atOnce ? atOnce.othersDueAt : bed?.nextDoseAt;
  const dosesDue = (bed?.dosesDue ?? 0) - (atOnce?.names.length ?? 0);
  if (dosesDue <= 0) return [...first, ...dosesAt(nextDoseAt, 'Medicines')];
  return [
    ...first,
    ...dosesAt(nextDoseAt, `Medicines, ${counted(dosesDue, 'dose')}`),
    ...dosesAt(bed?.laterDoseAt, 'Medicines'),
  ];
}

/** Whoever lies there has waited for a medicine for more than an hour. */
export const hasLateMedicine = (bed: ShiftBed, now = serverNow().getTime()): boolean =>
  bed.patientId !== '' && medicinesOf(bed, now).some(work => work.isLate);

function taskWork(task: ClinicalTask, now: number): Work | undefined {
  const at = dueAtOf(task);
  if (at === undefined) return undefined;
  const type = normalizeTaskType(task.type);
  const kind = type === 'vitals' ? 'vitals' : type === 'medication' ? 'medicines' : 'care';
  return { kind, what: taskTitle(task), at, isLate: at < now, task };
}

/** What a patient waits for: what can't wait, then the earliest. */
export function patientWork(
  bed: ShiftBed | undefined,
  tasks: readonly ClinicalTask[],
  now = serverNow().getTime(),
): PatientWork {
  const medicines = medicinesOf(bed, now);
  const others = tasks
    // The bed's doses say the same, one by one.
    .filter(task => medicines.length === 0 || normalizeTaskType(task.type) !== 'medication')
    .flatMap(task => (hasEnded(task) ? [] : (taskWork(task, now) ?? [])));
  const all = [...medicines, ...others].sort(
    (a, b) => Number(b.isAtOnce ?? false) - Number(a.isAtOnce ?? false) || a.at - b.at,
  );
  const due = all[0] && all[0].at <= now + HOUR ? all[0] : undefined;
  const next = due ? all[1] : all[0];
  const more = all.filter(work => work.at <= now + HOUR && work !== due && work !== next).length;
  return { due, next, more };
}

/** "10:00", "09:30, 26 min late" or "1 d 3 h late". */
export function workTimeText({ at, isLate }: Work, now = serverNow().getTime()): string {
  if (!isLate) return momentText(at, now);
  const late = `${lengthText((now - at) / 60_000)} late`.replaceAll(' ', '\u00a0');
  // How late it is tells the day: with it the row would be higher than the others.
  return now - at < DAY ? `${formatTime(at)}, ${late}` : late;
}

/** The tasks of each patient, and those of the ward. */
export function tasksByPatient(tasks: readonly ClinicalTask[]): ReadonlyMap<string, ClinicalTask[]> {
  const groups = new Map<string, ClinicalTask[]>();
  for (const task of tasks) {
    const key = patientIdOf(task).toLowerCase();
    groups.set(key, [...(groups.get(key) ?? []), task]);
  }
  return groups;
}
