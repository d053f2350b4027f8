import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';

type Stay = Encounter & Row;

const staysOf = (call: Call) => call.table<Encounter>('ehr:encounters');
const RANK: Record<Encounter['type'], number> = { IPD: 0, ED: 1, OPD: 2 };

/** Who is in the hospital now, each once: whoever lies in a ward is an inpatient, also while they see a clinic. */
export function presentStays(call: Call, isMeant: (stay: Stay) => boolean = () => true): Stay[] {
  const present = new Map<string, Stay>();
  for (const stay of staysOf(call).by('status', 'active')) {
    if (stay.facilityId !== call.facilityId || !isMeant(stay)) continue;
    const other = present.get(stay.patientId);
    if (!other || RANK[stay.type] < RANK[other.type]) present.set(stay.patientId, stay);
  }
  return [...present.values()];
}

/** Every stay that ended with somebody going home, or elsewhere, from a moment on. Whoever dies later had gone home. */
export function dischargesIn(call: Call, from: string, before = '~'): Stay[] {
  const patients = call.table<Patient>('ehr:patients');
  return staysOf(call)
    .by('status', 'discharged')
    .filter(({ facilityId, endedAt = '', dischargeOutcome, patientId }) => {
      const isThen = facilityId === call.facilityId && endedAt >= from && endedAt < before;
      if (!isThen || dischargeOutcome === 'died') return false;
      const patient = patients.get(patientId);
      const deceasedDate = patient?.isDeceased && patient.deceasedDate;
      return !deceasedDate || deceasedDate > endedAt;
    });
}

/** Who has gone home since, each once. */
export const discharged = (call: Call, from: string, before?: string): Stay[] => [
  ...new Map(dischargesIn(call, from, before).map(stay => [stay.patientId, stay])).values(),
];

export const died = (call: Call, from: string): (Patient & Row)[] =>
  call
    .table<Patient>('ehr:patients')
    .by('isDeceased', true)
    .filter(each => each.facilityId === call.facilityId && String(each.deceasedDate ?? '') >= from);
