import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { ENCOUNTER_TYPES, type Encounter } from '../sample/encounters';
import { presentEncounter } from './patientNow';
import { refuseLeft } from './staffPerson';

export interface CareAssignment {
  patientId: string;
  doctorId: string;
  facilityId: string;
  role: string;
  assignedAt: string;
  unassignedAt?: string;
  reason?: string;
  encounterType?: string;
  departmentId?: string;
  [more: string]: unknown;
}

const teamOf = (call: Call) => call.table<CareAssignment>('ehr:care-assignments');

/** Who looks after a patient at this facility now. */
export const presentTeam = (call: Call, patientId: unknown): (CareAssignment & Row)[] =>
  teamOf(call)
    .by('patientId', String(patientId))
    .filter(each => !each.unassignedAt && each.facilityId === call.facilityId);

/**
 * One doctor is responsible: the stay or visit and the care team name the same, and whoever was it before is so no
 * longer. Whatever changes one of the two calls this.
 */
export function changeDoctor(
  call: Call,
  stay: Encounter & Row,
  doctor: { userId: string; name: string },
  more: Fields = {},
): Encounter & Row {
  refuseLeft(call, doctor.userId);
  const stays = call.table<Encounter>('ehr:encounters');
  const named = { doctorId: doctor.userId, doctorName: doctor.name };
  // While somebody lies in a ward, that ward's doctor is the responsible one, whoever sees them in a clinic.
  const present = presentEncounter(call, stay.patientId, stay.facilityId);
  if (stay.type !== 'IPD' && present?.type === 'IPD') return stays.update(stay._id, named);
  const now = new Date().toISOString();
  const primary = presentTeam(call, stay.patientId).filter(each => each.role === 'primary');
  for (const each of primary)
    if (each.doctorId !== doctor.userId)
      teamOf(call).update(each._id, { unassignedAt: now, reason: 'Replaced' });
  if (!primary.some(each => each.doctorId === doctor.userId))
    teamOf(call).add({
      patientId: stay.patientId,
      doctorId: doctor.userId,
      role: 'primary',
      assignedAt: now,
      facilityId: call.facilityId,
      encounterType: ENCOUNTER_TYPES[stay.type],
      departmentId: stay.departmentId,
      ...more,
    });
  return stays.update(stay._id, named);
}
