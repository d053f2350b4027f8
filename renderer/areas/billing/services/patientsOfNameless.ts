import { patientOf, patientService } from '#areas/patients/services/patientService';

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
      [...ids].map(async id => {
        const answer = await patientService.getById(id, signal).catch(() => undefined);
        return [id, patientOf(answer)] as const;
      }),
    ),
  );
}
