import { patientService } from '#areas/patients/services/patientService';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';

/** What is known of somebody's allergies at this moment; `listed` is what the screen knows of their own list. */
export async function readAllergies(
  patientId: string,
  listed?: unknown,
  signal?: AbortSignal,
): Promise<AllergyState> {
  const [entries, patient] = await Promise.all([
    patientService.getAllergies(patientId, signal).catch(() => null),
    patientService.getById(patientId, signal).catch(() => undefined),
  ]);
  return allergyState({
    entries,
    listed: patient?.allergies ?? listed,
    beside: patient?.allergiesBeside ?? null,
  });
}
