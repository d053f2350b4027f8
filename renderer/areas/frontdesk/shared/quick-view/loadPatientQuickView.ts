import { PLATFORM_PATIENT_ID_PATTERN, patientService } from '#areas/patients/services/patientService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { asText, type Fields } from '#core/kit/answers';
import { buildQuickView, type PatientQuickViewRecord, type QuickViewSource } from './quickViewRecord';

/** Which list the row comes from: the two name their patients differently. */
export type QuickViewList = 'dashboard' | 'patients';

/** The patient's record behind a row; empty for a row that names none. */
export function patientIdOfRow(row: Fields, list: QuickViewList): string {
  const ids = list === 'patients' ? [row.patientId, row.id, row._id] : [row.id, row._id];
  const isRecordId = (id: string) => id !== '' && id !== 'N/A' && !PLATFORM_PATIENT_ID_PATTERN.test(id);
  return ids.map(asText).find(isRecordId) ?? '';
}

/**
 * Reads what the quick view says besides who the patient is and where they are now. What fails leaves its fields to
 * the other sources.
 */
export async function loadPatientQuickView(
  id: string,
  signal?: AbortSignal,
): Promise<PatientQuickViewRecord> {
  // Without a record to ask for, every field would be empty and look like "none".
  if (!id) throw new Error('There is no patient record behind this entry yet.');
  const [patient, summary, history, orders, conditions] = await Promise.allSettled([
    patientService.getByIdWithDiagnoses(id, signal),
    patientService.getLatestVitals(id, signal),
    patientService.getVitalsHistory(id, signal),
    medicationOrdersService.getByPatient(id, { _noMerge: true }, signal),
    patientService.getConditions(id, signal),
  ]);
  const results = { patient, summary, history, orders, conditions };
  const notLoaded = (Object.keys(results) as QuickViewSource[]).filter(
    name => results[name].status === 'rejected',
  );
  const answerOf = <Value>(result: PromiseSettledResult<Value>) =>
    result.status === 'fulfilled' ? result.value : undefined;
  return buildQuickView(
    {
      patient: answerOf(patient),
      summary: answerOf(summary),
      history: answerOf(history),
      orders: answerOf(orders),
      conditions: answerOf(conditions),
    },
    notLoaded,
  );
}
