import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';

type Stay = Encounter & Row;

const staysOf = (call: Call) => call.table<Encounter>('ehr:encounters');
const RANK: Record<Encounter['type'], number> = { IPD: 0, ED: 1, OPD: 2 };

/** Who is in the hospital now, each once: whoever lies in a ward is an inpatient, also while they see a clinic. */
export function presentStays(call: Call): Stay[] {
  const present = new Map<string, Stay>();
  for (const stay of staysOf(call).by('status', 'active')) {
    if (stay.facilityId !== call.facilityId) continue;
    const other = present.get(stay.patientId);
    if (!other || RANK[stay.type] < RANK[other.type]) present.set(stay.patientId, stay);
  }
  return [...present.values()];
}

/** The stays that ended with somebody going home, or elsewhere, from a moment on; the dead have not. */
export function discharged(call: Call, from: string, before = '~'): Stay[] {
  const patients = call.table<Patient>('ehr:patients');
  const left = new Map<string, Stay>();
  for (const stay of staysOf(call).by('status', 'discharged')) {
    const at = stay.endedAt ?? '';
    if (stay.facilityId !== call.facilityId || at < from || at >= before) continue;
    if (stay.dischargeOutcome !== 'died' && !patients.get(stay.patientId)?.isDeceased)
      left.set(stay.patientId, stay);
  }
  return [...left.values()];
}

export const died = (call: Call, from: string): (Patient & Row)[] =>
  call
    .table<Patient>('ehr:patients')
    .by('isDeceased', true)
    .filter(each => each.facilityId === call.facilityId && String(each.deceasedDate ?? '') >= from);
