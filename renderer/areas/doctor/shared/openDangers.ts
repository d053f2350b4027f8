import { patientService } from '#areas/patients/services/patientService';
import { warningInWords } from '#core/clinical/patientWarnings';
import { askPerson } from '#ui/dialogs/usePrompt';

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

export const VISIT_STAYS_OPEN = 'Not saved: the visit is still open.';

/** With the visit an outpatient goes home, and leaves every list on which somebody would see it. */
export async function isVisitEndMeant(
  patientId: string,
  name: string,
  isMeasuredAnew = false,
): Promise<boolean> {
  const dangers = await openDangersOf(patientId, isMeasuredAnew);
  if (dangers.length === 0) return true;
  return askPerson({
    title: `End the visit of ${name} all the same?`,
    message: `${dangers.join(' ')} Make sure that somebody takes care of it before ${name} leaves.`,
    confirmLabel: 'End visit',
    cancelLabel: 'Go on with it',
    danger: true,
  });
}
