import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { DepartmentMember } from '#areas/departments/services/workspace/people';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { worksAs } from '#areas/patients/shared/care-team/clinicianRoles';
import { accountOf, type StaffMember, staffMemberOf } from '#areas/staff/services/staffMember';
import { withDoctorTitle } from '#core/display/names';
import { readAllPages } from '#core/kit/allPages';
import { timeNow } from '#core/kit/dates';
import type { NewAppointment } from '../services/appointment';
import type { Choice } from './LoadedSelect';

export interface ScheduleDraft {
  type: string;
  /** "YYYY-MM-DD" and "HH:MM" */
  scheduledDate: string;
  time: string;
  /** The identifier. */
  department: string;
  reasonForVisit: string;
  isWalkIn: boolean;
  /** Empty where the doctor is settled, or the only one. */
  provider: string;
}

export interface Providers {
  choices: Choice[];
  /** The chosen department has no doctor yet. */
  noDoctor: boolean;
}

const choicesOf = (people: readonly StaffMember[]): Choice[] =>
  people
    .map(person => ({
      value: accountOf(person),
      label: person.name ? withDoctorTitle(person.name) : 'Unknown',
    }))
    .filter(({ value }) => value)
    .sort((a, b) => a.label.localeCompare(b.label));

/** Who can be booked: the department's own doctors, else the facility's doctors of that department. */
export async function loadProviders(departmentId: string, signal?: AbortSignal): Promise<Providers> {
  if (!departmentId) {
    const everybody = await doctorsService.getEverybody({}, signal);
    return { choices: choicesOf(everybody), noDoctor: false };
  }
  const roster = await readAllPages<DepartmentMember>(
    (page, limit) => departmentWorkspaceService.roster(departmentId, { page, limit }, signal),
    { keys: ['rows'] },
  );
  const doctors = roster.rows.filter(({ role }) => worksAs(role, 'Doctor'));
  const own = choicesOf(doctors.map(({ _id, ...person }) => staffMemberOf({ id: _id, ...person })));
  if (own.length > 0) return { choices: own, noDoctor: false };
  const others = await doctorsService.getEverybody({ departmentId, _noMerge: true }, signal);
  const choices = choicesOf(others);
  return { choices, noDoctor: choices.length === 0 };
}

/** What is wrong, by field. */
export const checkSchedule = (draft: ScheduleDraft, providerId: string) => ({
  ...(!draft.type && { type: 'Please select an appointment type.' }),
  ...(!draft.isWalkIn && !draft.scheduledDate && { scheduledDate: 'Please select a date.' }),
  ...(!providerId && { provider: 'Please select a provider.' }),
});

interface ScheduleContext {
  patientId: string;
  providerId: string;
  facilityId?: string;
  clinic?: string;
  now?: Date;
}

export function scheduleRequest(draft: ScheduleDraft, context: ScheduleContext): NewAppointment {
  const { patientId, providerId, facilityId, clinic, now = timeNow() } = context;
  const { scheduledDate, time, isWalkIn, department, reasonForVisit } = draft;
  const start = scheduledDate ? new Date(`${scheduledDate}T${time || '00:00'}:00`) : now;
  const reason = reasonForVisit.trim();
  return {
    patientId,
    scheduledDate: start.toISOString(),
    type: draft.type,
    isWalkIn,
    durationMinutes: isWalkIn ? 15 : 30,
    ...(facilityId && { facilityId }),
    ...(clinic && { clinic }),
    providerId,
    ...(department && { department }),
    ...(reason && { reasonForVisit: reason }),
  };
}
