import { type PatientRecord, patientOf } from '#areas/patients/services/patientRecord';
import { patientService } from '#areas/patients/services/patientService';
import { loadActiveShift } from '../services/activeShift';

/** A bed on the nurse's way, with whoever lies in it. */
export interface RoundStop {
  bed: string;
  wardName: string;
  patient: PatientRecord & { _id: string };
}

/** A patient's record; where it cannot be read, what the ward's list says. */
export async function loadStopPatient(
  id: string,
  known: PatientRecord = {},
  signal?: AbortSignal,
): Promise<RoundStop['patient']> {
  const answer = await patientService.getById(id, signal).catch(() => undefined);
  return { ...known, ...patientOf(answer), _id: id };
}

const byBed = (a: RoundStop, b: RoundStop) => a.bed.localeCompare(b.bed, undefined, { numeric: true });

/** The patients whom a nurse looks after in this shift, in the order of their beds. */
export async function loadRound(userId: string, signal?: AbortSignal): Promise<RoundStop[]> {
  const shift = await loadActiveShift(userId, {}, signal);
  if (shift.failed) throw shift.failed;
  const taken = shift.beds.filter(bed => bed.patientId);
  const stops = await Promise.all(
    taken.map(async bed => ({
      bed: bed.bedNumber,
      wardName: bed.wardName,
      patient: await loadStopPatient(bed.patientId, { ...bed.patient, name: bed.patientName }, signal),
    })),
  );
  return stops.sort(byBed);
}
