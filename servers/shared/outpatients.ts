import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import type { Department } from '../sample/places';
import { isSwitchedOff } from './departmentFigures';
import { endForgottenVisits } from './emergencyVisits';
import { enrolOnce } from './enrolments';
import { presentEncounter } from './patientNow';

interface Arrival {
  patientId: string;
  departmentId?: string;
  doctorId?: string;
  doctorName?: string;
  sourceType: 'appointment' | 'assignment';
  appointmentId?: string;
}

/** Who went home: the visit that their check-in opened ends with the appointment, unless a doctor works in it. */
export function endOwnVisit(
  call: Call,
  patientId: string,
  status: 'completed' | 'cancelled' = 'completed',
  isOver = (_visit: Encounter) => true,
): void {
  const stays = call.table<Encounter>('encounters');
  for (const visit of stays.by('patientId', patientId))
    if (
      visit.status === 'active' &&
      visit.facilityId === call.facilityId &&
      visit.openedBy === 'appointment' &&
      !visit.isOpenVisit &&
      !visit.draft &&
      isOver(visit)
    )
      stays.update(visit._id, { status, endedAt: new Date().toISOString() });
}

/** Says who looks after somebody in a department: nobody has come by that. */
export function enrolAt(call: Call, { patientId, departmentId, doctorId, sourceType }: Arrival): void {
  const department = call.table<Department>('departments').get(departmentId);
  if (departmentId && department && !isSwitchedOff(department))
    enrolOnce(call, {
      patientId,
      departmentId,
      sourceType: 'walk_in',
      sourceRecordType: sourceType === 'appointment' ? 'appointment' : 'care_assignment',
      assignedOfficerId: doctorId,
    });
}

/** Makes somebody a patient of a department; who is not in the hospital yet has a visit from then on. */
export function receivePatient(call: Call, arrival: Arrival): void {
  const { patientId, departmentId, doctorId, doctorName, sourceType, appointmentId } = arrival;
  // One of another day would hide that they came again.
  endOwnVisit(call, patientId, 'completed', visit => dayThere(call, visit.startedAt) < todayOf(call));
  endForgottenVisits(call, patientId);
  const startedAt = new Date().toISOString();
  const stays = call.table<Encounter>('encounters');
  const department = call.table<Department>('departments').get(departmentId);
  if (!presentEncounter(call, patientId)) {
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
      appointmentId,
    };
    stays.add(visit);
  }
  enrolAt(call, arrival);
}
