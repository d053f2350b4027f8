/*
 * Saves who cares for a patient and the first tasks of these people: the doctor, then the nurse
 * and her cover of the bed, then the tasks. The requests go through tryTo, which counts successes
 * and collects failures as text, so a refusal does not stop what follows. The nurse must come
 * before the tasks, because whether she covers the bed decides if hers are sent.
 */
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { emitDataChanged } from '#core/events/dataChanged';
import { statusOf } from '#core/http/ApiError';
import { timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import type { CareTeamChoice, StarterTaskTemplate } from './careSetupRules';

export interface CareSetup {
  patientId: string;
  /** Tasks that are planned for an admission come to nothing with it. */
  admissionId?: string | null;
  patientName: string;
  doctor: CareTeamChoice | null;
  nurse: CareTeamChoice | null;
  tasks: readonly StarterTaskTemplate[];
  wardId?: string | null;
  wardName?: string | null;
  bedId?: string | null;
  bedName?: string | null;
}

const CHANGED = [
  'clinical-tasks',
  'care-assignments',
  'patients',
  'nurse-ward-assignments',
  'beds',
  'notifications',
];

/** Does one thing after the other; each fails alone. Answers how much was done and what was not. */
export async function saveCareSetup(setup: CareSetup): Promise<{ done: number; problems: string[] }> {
  const { patientId, admissionId, patientName, doctor, nurse, tasks, wardId, wardName, bedId, bedName } =
    setup;
  const facilityId = getFacilityId();
  const problems: string[] = [];
  let done = 0;
  /** True when it is so now: done, or done before. What is new can't have been: then a conflict is a refusal. */
  const tryTo = async (step: Promise<unknown>, what: string, isNew = false): Promise<boolean> => {
    // The request is already running when it is passed in. Requests follow one another because the
    // callers await tryTo before they start the next.
    try {
      await step;
      done += 1;
      return true;
    } catch (error) {
      // An assignment that exists already counts as true, so a nurse who covered the bed before
      // still gets her tasks, but done does not go up.
      if (statusOf(error) === 409 && !isNew) return true;
      problems.push(`${what} (${apiErrorMessage(error, 'it was refused')})`);
      return false;
    }
  };

  if (doctor) {
    const request = { doctorId: doctor.userId, facilityId, role: 'primary', encounterType: 'inpatient' };
    await tryTo(careTeamService.assignDoctor(patientId, request), 'the attending doctor');
  }
  // Stays false without a ward, a bed or a nurse, and after a refused assignment.
  let coversBed = false;
  if (nurse) {
    const request = { nurseId: nurse.userId, facilityId, encounterType: 'inpatient' };
    await tryTo(careTeamService.assignNurse(patientId, request), 'the primary nurse');
    if (wardId && bedId) {
      const cover = { nurseId: nurse.id, wardId, ...getCurrentShift(), bedIds: [bedId] };
      const what = `putting ${nurse.name || 'the nurse'} on ${bedName || 'this bed'}`;
      coversBed = await tryTo(nurseWardAssignmentService.assign(cover), what);
    }
  }
  for (const template of tasks) {
    const person = template.role === 'doctor' ? doctor : nurse;
    // A template whose doctor or nurse was not chosen is passed over without an entry in problems.
    if (!person) continue;
    // With a ward but no bed, no cover was asked for, so the nurse's tasks end up in problems too.
    // Without a ward they are sent.
    if (template.role === 'nurse' && wardId && !coversBed) {
      problems.push(`"${template.label}" (she is not covering this bed, so the task cannot be hers)`);
      continue;
    }
    // One reading serves both times, so they lie exactly template.due minutes apart: 30 gives 30 *
    // 60,000 = 1,800,000 ms.
    const now = timeNow().getTime();
    const task = {
      title: template.title(patientName),
      type: template.type,
      priority: template.priority,
      assignedToId: person.userId,
      patientId,
      ...(admissionId && { admissionId }),
      ...(facilityId && { facilityId }),
      ...(wardId && { wardId }),
      ...(bedId && { bedId }),
      ...(wardName && { patientWard: wardName }),
      ...(bedName && { patientBed: bedName }),
      scheduledAt: new Date(now).toISOString(),
      dueDate: new Date(now + template.due * 60_000).toISOString(),
    };
    await tryTo(clinicalTasksService.create(task), `"${template.label}"`, true);
  }
  // Announced even after failures, since some of the steps may have gone through.
  emitDataChanged(CHANGED, 'update');
  return { done, problems };
}
