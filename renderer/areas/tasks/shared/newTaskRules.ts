/*
 * Holds the rules of the form for a new task, apart from its screen: the empty form, the check
 * before sending, the request body and the wording of a refusal. The form keeps dates and numbers
 * as the text of its inputs; `checkNewTask` judges that text and `newTaskBody` turns it into what
 * the server gets. All functions here are free of side effects.
 */
import { asNumber, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { normalizeRoleName } from '#core/kit/roles';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import type { NewClinicalTask } from '../services/clinicalTask';
import { accountOf } from './taskSteps';

/**
 * `joinsCareTeam` is not part of the task: `newTaskBody` leaves it out.
 */
export interface NewTaskForm {
  title: string;
  description: string;
  type: string;
  priority: string;
  department: string;
  shiftDate: string;
  scheduledAt: string;
  dueDate: string;
  reminderMinutesBefore: string;
  notes: string;
  tags: string[];
  staff: FoundStaff | null;
  wardId: string;
  bedId: string;
  patient: FoundPatient | null;
  appointmentId: string;
  admissionId: string;
  repeats: boolean;
  intervalMinutes: string;
  repeatsUntil: string;
  joinsCareTeam: boolean;
}

/**
 * The numbers are texts, like what the inputs give back. The interval has a value from the start
 * but means nothing until `repeats` is set.
 */
export const EMPTY_TASK: NewTaskForm = {
  title: '',
  description: '',
  type: 'custom',
  priority: 'medium',
  department: '',
  shiftDate: '',
  scheduledAt: '',
  dueDate: '',
  reminderMinutesBefore: '15',
  notes: '',
  tags: [],
  staff: null,
  wardId: '',
  bedId: '',
  patient: null,
  appointmentId: '',
  admissionId: '',
  repeats: false,
  intervalMinutes: '240',
  repeatsUntil: '',
  joinsCareTeam: false,
};

/** Somebody who is to be turned every two hours would be turned once. */
function neverRepeats({ repeats, dueDate, intervalMinutes, repeatsUntil }: NewTaskForm): boolean {
  const [due, until] = [parseMoment(dueDate), parseMoment(repeatsUntil)];
  // Without an end, or with a time that cannot be read, there is nothing to compare, so no problem
  // is reported.
  if (!repeats || !due || !until) return false;
  // Due at 08:00 and every 240 minutes, the next time is 12:00. An end at 11:00 is refused; an end
  // at exactly 12:00 passes, as the task comes back once.
  return due.getTime() + Number(intervalMinutes) * 60_000 > until.getTime();
}

/**
 * Each problem stands under the name of its field, and an empty object means that the form may be
 * sent. All problems are reported together, not just the first.
 */
export function checkNewTask(form: NewTaskForm): Partial<Record<keyof NewTaskForm, string>> {
  // Either one is enough: a ward without a person is a valid assignment.
  const nobody = !form.staff && !form.wardId;
  return {
    ...(!form.title.trim() && { title: 'Please enter a task title.' }),
    ...(nobody && {
      staff: 'Assign the task to a staff member, or pick a ward so the nurses on that ward get it.',
    }),
    ...(!form.dueDate && { dueDate: 'Please set a due date & time — a task needs a deadline.' }),
    ...(neverRepeats(form) && { repeatsUntil: 'The task would not come back before this time.' }),
  };
}

/**
 * Empty or unreadable text gives undefined, not an error.
 */
const isoOf = (local: string) => parseMoment(local)?.toISOString();

/** The task as it is sent; `place` names the ward and the bed. */
export function newTaskBody(form: NewTaskForm, place: { ward?: string; bed?: string }): NewClinicalTask {
  // Turns an empty text into undefined, so that an optional field left blank is not sent as an
  // empty value.
  const given = <T>(value: T | '' | undefined) => value || undefined;
  return {
    title: form.title,
    description: form.description,
    type: form.type,
    priority: form.priority,
    department: given(form.department),
    shiftDate: given(form.shiftDate),
    scheduledAt: isoOf(form.scheduledAt),
    dueDate: isoOf(form.dueDate),
    reminderMinutesBefore: asNumber(form.reminderMinutesBefore) ?? 0,
    notes: form.notes,
    tags: form.tags.length > 0 ? form.tags : undefined,
    assignedToId: form.staff ? accountOf(form.staff) : undefined,
    patientId: form.patient ? idOf(form.patient) : undefined,
    patientWard: given(place.ward),
    patientBed: given(place.bed),
    wardId: given(form.wardId),
    bedId: given(form.bedId),
    appointmentId: given(form.appointmentId),
    admissionId: given(form.admissionId),
    recurrence: {
      enabled: form.repeats,
      intervalMinutes: asNumber(form.intervalMinutes),
      endDate: isoOf(form.repeatsUntil),
    },
  };
}

/** The place that somebody may have in a patient's care team; others have none. */
export function careTeamPlace(person: FoundStaff | null): 'nurse' | 'doctor' | undefined {
  // Nobody chosen is passed on as an undefined role, just like a person without one.
  const role = normalizeRoleName(person?.role);
  // Tested first, so a role with words of both kinds, such as "nurse specialist", counts as a
  // nurse.
  if (/nurse|midwife/.test(role)) return 'nurse';
  return /doctor|physician|surgeon|consultant|clinician|specialist/.test(role) ? 'doctor' : undefined;
}

/**
 * Applied one after the other to the whole message: "dueDate must be a Date instance" becomes "Due
 * date is required".
 */
const FIELD_WORDS: readonly [RegExp, string][] = [
  [/dueDate/g, 'Due date'],
  [/assignedToId/g, 'Assignee'],
  [/patientId/g, 'Patient'],
  [/\bmust be a Date instance\b/gi, 'is required'],
];

/** The server's refusal with the names that people see on the form. */
export const newTaskError = (error: unknown): string =>
  FIELD_WORDS.reduce(
    (text, [field, word]) => text.replace(field, word),
    apiErrorMessage(error, 'Could not create the task. Please try again.'),
  );
