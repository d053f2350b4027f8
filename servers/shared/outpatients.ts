import type { Call } from '../kit/routes';
import type { Encounter } from '../sample/encounters';
import type { Department } from '../sample/places';
import { isSwitchedOff } from './departmentFigures';
import { enrolOnce } from './enrolments';

interface Arrival {
  patientId: string;
  departmentId?: string;
  doctorId?: string;
  doctorName?: string;
  sourceType: 'appointment' | 'assignment';
}

/** Makes somebody a patient of a department; who is not in the hospital yet has a visit from then on. */
export function receivePatient(call: Call, arrival: Arrival): void {
  const { patientId, departmentId, doctorId, doctorName, sourceType } = arrival;
  const startedAt = new Date().toISOString();
  const stays = call.table<Encounter>('encounters');
  const department = call.table<Department>('departments').get(departmentId);
  if (!stays.by('patientId', patientId).some(each => each.status === 'active')) {
    const visit: Partial<Encounter> = {
      patientId,
      type: 'OPD',
      status: 'active',
      startedAt,
      doctorId,
      doctorName,
      departmentId,
      department: department?.name,
      facilityId: call.facilityId,
      openedBy: sourceType,
    };
    stays.add(visit);
  }
  if (departmentId && department && !isSwitchedOff(department))
    enrolOnce(call, {
      patientId,
      departmentId,
      sourceType: 'walk_in',
      sourceRecordType: sourceType === 'appointment' ? 'appointment' : 'care_assignment',
      assignedOfficerId: doctorId,
    });
}
