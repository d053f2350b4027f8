import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';

/** The same person, ward or bed goes by one name where it is written and by another where it is read. */
export interface ClinicalTask extends Fields {
  _id?: string;
  id?: string;
  facilityId?: string;
  title?: string;
  description?: string;
  notes?: unknown;
  type?: string;
  priority?: string;
  status?: string;
  /** Where the server lists them, they take the place of what the status allows. */
  allowedActions?: readonly string[];
  assigneeId?: string;
  assignedToId?: string;
  assigneeName?: string;
  patientId?: string;
  patientName?: string;
  patientMrn?: string;
  wardId?: string;
  bedId?: string;
  patientWard?: string;
  patientBed?: string;
  department?: string;
  appointmentId?: string;
  admissionId?: string;
  medicationOrderId?: string;
  medicationOrderIds?: readonly string[];
  tags?: readonly string[];
  /** "YYYY-MM-DD" of the shift that it belongs to. */
  shiftDate?: string;
  shiftType?: string;
  scheduledAt?: string;
  dueDate?: string;
  dueAt?: string;
  createdAt?: string;
  updatedAt?: string;
  startedAt?: string;
  startedBy?: unknown;
  holdHistory?: readonly HoldEntry[];
  blockedAt?: string;
  holdReason?: string;
  snoozeUntil?: string;
  missedAlertSentAt?: string;
  missedReason?: string;
  rescheduleHistory?: readonly RescheduleEntry[];
  completedAt?: string;
  completedBy?: unknown;
  completionNotes?: string;
  completedLate?: boolean;
  lateCompletionReason?: string;
  closedAt?: string;
  cancelReason?: string;
  declineReason?: string;
  skipReason?: string;
  actionHistory?: readonly ActionEntry[];
}

export interface HoldEntry {
  heldAt?: string;
  reason?: string;
  by?: unknown;
  resumedAt?: string;
  resumedBy?: unknown;
}

export interface RescheduleEntry {
  rescheduledAt?: string;
  to?: string;
  by?: unknown;
}

export interface ActionEntry {
  action?: string;
  at?: string;
  reason?: string;
  by?: unknown;
}

/** What a new task is made of; what is missing is left out. */
export interface NewClinicalTask {
  title: string;
  description?: string;
  type?: string;
  priority?: string;
  department?: string;
  shiftDate?: string;
  scheduledAt?: string;
  dueDate?: string;
  reminderMinutesBefore?: number;
  notes?: string;
  tags?: readonly string[];
  assignedToId?: string;
  patientId?: string;
  patientWard?: string;
  patientBed?: string;
  wardId?: string;
  bedId?: string;
  appointmentId?: string;
  admissionId?: string;
  recurrence?: { enabled: boolean; intervalMinutes?: number; endDate?: string };
  [more: string]: unknown;
}

export const taskStatusOf = (task: ClinicalTask): string =>
  asText(task.status).trim().toLowerCase() || 'pending';
export const assigneeIdOf = (task: ClinicalTask): string => idOf(firstOf(task.assigneeId, task.assignedToId));
export const patientIdOf = (task: ClinicalTask): string => idOf(firstOf(task.patientId, task.patient));
export const dueTimeOf = (task: ClinicalTask): string => asText(firstOf(task.dueAt, task.dueDate));
/** The doses behind a task are recorded in the medicine round, and nowhere else: that alone completes it. */
export const isMedicationTask = (task: ClinicalTask): boolean =>
  Boolean(task.medicationOrderId) || (task.medicationOrderIds?.length ?? 0) > 0;
export const taskTitle = (task: ClinicalTask): string => asText(task.title).trim() || 'Untitled task';
