import type { Fields } from '#core/kit/answers';
import { type FoundPatient, searchPatients } from '#ui/inputs/PatientSearch';
import { mayBeMother } from './birthForm';

/** Men and children are nobody's mother. Who has died may be: the baby lives. */
export const findMothers = async (text: string, signal?: AbortSignal): Promise<FoundPatient[]> =>
  (await searchPatients(text, signal, 40)).filter(patient => mayBeMother(patient as Fields)).slice(0, 10);
