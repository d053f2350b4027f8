import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { statusOf } from '#core/http/ApiError';
import { careTeamService } from '../services/careTeamService';
import type { DoctorRow } from './doctorRules';

interface Assignment {
  patientId: string;
  doctor: DoctorRow;
  facilityId?: string | null;
  department?: { id: string; name: string };
  /** Somebody in a ward or the emergency department needs no outpatient visit beside it. */
  isInside?: boolean;
}

/** Which of the two steps are done, so that another try repeats only what failed. */
export interface AssignmentProgress {
  doctorId?: string;
  visitFor?: string;
}

/** Puts the patient under a doctor's care and opens their outpatient visit. */
export async function assignDoctorWithVisit(
  { patientId, doctor, facilityId, department, isInside }: Assignment,
  progress: AssignmentProgress,
): Promise<void> {
  const doctorId = doctor.userId || doctor._id;
  if (progress.doctorId !== doctorId) {
    await careTeamService
      .assignDoctor(patientId, {
        doctorId,
        ...(facilityId && { facilityId }),
        ...(department?.id && { departmentId: department.id }),
        role: 'primary',
      })
      .catch(error => {
        // The doctor looks after the patient already.
        if (statusOf(error) !== 409) throw error;
      });
    progress.doctorId = doctorId;
  }
  if (isInside || progress.visitFor === doctorId) return;
  await outpatientVisitsService.create({
    patientId,
    clinicianId: doctorId,
    visitType: 'new_consultation',
    department: department?.name || 'General',
    clinic: 'Main Clinic',
  });
  progress.visitFor = doctorId;
}
