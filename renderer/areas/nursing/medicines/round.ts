import { type Patient, patientOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import type { ShiftBed } from '../services/activeShift';

/** A bed on the nurse's way, with whoever lies in it. */
export interface RoundStop {
  bed: string;
  wardName: string;
  patient: Patient;
  /** Something waits there that no round can wait for. */
  isUrgent?: boolean;
}

/** A patient's record; where it cannot be read, what the ward's list says. */
export async function loadStopPatient(
  id: string,
  known: object = {},
  signal?: AbortSignal,
): Promise<Patient> {
  const record = await patientService.getById(id, signal).catch(() => undefined);
  return { ...(record ?? patientOf({ ...known })), _id: id };
}

const byBed = (a: RoundStop, b: RoundStop) => a.bed.localeCompare(b.bed, undefined, { numeric: true });

/** The patients in a nurse's beds, in the order in which she comes by. */
export const stopsOf = (beds: readonly ShiftBed[]): RoundStop[] =>
  beds
    .filter(bed => bed.patientId)
    .map(bed => ({
      bed: bed.bedNumber,
      wardName: bed.wardName,
      isUrgent: bed.atOnce !== undefined,
      patient: patientOf({ ...bed.patient, name: bed.patientName, _id: bed.patientId }),
    }))
    .sort(byBed);

/** Whether it is known whose medicines these are: "Sex not recorded" must not stand there while that loads. */
export const isIdentified = ({ dateOfBirth, gender, mrn }: Patient): boolean =>
  Boolean(dateOfBirth && gender && mrn);
