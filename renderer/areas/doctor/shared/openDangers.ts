import { patientService } from '#areas/patients/services/patientService';
import { warningInWords } from '#core/clinical/patientWarnings';

/** A newer reading stands beside its own limits. */
const MEASURED = ['reading', 'score'];

/** What somebody has to act on before an outpatient goes home; whoever lies in a bed stays. */
export async function openDangersOf(patientId: string, isMeasuredAnew = false): Promise<string[]> {
  const patient = await patientService.getById(patientId).catch(() => undefined);
  if (!patient || ['IPD', 'ED'].includes(patient.visit.type.toUpperCase())) return [];
  return (patient.warnings ?? [])
    .filter(({ isUrgent, kind }) => isUrgent && !(isMeasuredAnew && MEASURED.includes(kind)))
    .map(({ text }) => `${warningInWords(text)}.`);
}
