import { patientService } from '#areas/patients/services/patientService';
import { recordOrNone } from '#core/kit/answers';
import { type BilledPatient, billedPatientOf } from './billedPatient';

/** A patient by their record; nobody where the server knows none. */
export async function readBilledPatient(
  id: string,
  signal?: AbortSignal,
): Promise<BilledPatient | undefined> {
  const patient = recordOrNone(await patientService.getById(id, signal), 'patient');
  return patient && { ...billedPatientOf({ patient }), _id: id };
}

interface Nameless {
  patientId: string;
  patientName: string;
}

/**
 * Some servers name the patient of a row by the record alone. Only that record may say who it is: names repeat. What
 * can't be read is left out.
 */
export async function patientsOfNameless(rows: readonly Nameless[], signal?: AbortSignal) {
  const ids = new Set(rows.filter(row => !row.patientName && row.patientId).map(row => row.patientId));
  return new Map(
    await Promise.all(
      [...ids].map(async id => [id, await readBilledPatient(id, signal).catch(() => undefined)] as const),
    ),
  );
}
