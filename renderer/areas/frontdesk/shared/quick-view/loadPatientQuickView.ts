import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { PLATFORM_PATIENT_ID_PATTERN, patientService } from '#areas/patients/services/patientService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { asText, type Fields } from '#core/kit/answers';
import {
  buildQuickView,
  MOST_ADMISSIONS,
  type PatientQuickViewRecord,
  type QuickViewSource,
} from './quickViewRecord';

/** Which list the row comes from: the two name their patients differently, and only one knows of the beds. */
export type QuickViewList = 'dashboard' | 'patients';

/** The patient's record behind a row; empty for a row that names none. */
export function patientIdOfRow(row: Fields, list: QuickViewList): string {
  const ids = list === 'patients' ? [row.patientId, row.id, row._id] : [row.id, row._id];
  const isRecordId = (id: string) => id !== '' && id !== 'N/A' && !PLATFORM_PATIENT_ID_PATTERN.test(id);
  return ids.map(asText).find(isRecordId) ?? '';
}

/** Reads everything that the quick view shows of one row. What fails leaves its fields to the other sources. */
export async function loadPatientQuickView(
  row: Fields,
  list: QuickViewList,
  signal?: AbortSignal,
): Promise<PatientQuickViewRecord> {
  const id = patientIdOfRow(row, list);
  // Without a record to ask for, every field would be empty and look like "none".
  if (!id) throw new Error('There is no patient record behind this entry yet.');
  const isInpatient = asText(row.type).toUpperCase() === 'IPD';
  const [search = ''] = asText(row.name).trim().split(' ');
  const reads: Partial<Record<QuickViewSource, Promise<unknown>>> = {
    patient: patientService.getByIdWithDiagnoses(id, signal),
    latest: patientService.getLatestVitals(id, signal),
    history: patientService.getVitalsHistory(id, signal),
    orders: medicationOrdersService.getByPatient(id, { _noMerge: true }, signal),
    ...(isInpatient &&
      search && {
        admissions: inpatientAdmissionsService.getAll(
          { search, status: 'active', limit: MOST_ADMISSIONS },
          signal,
        ),
      }),
    ...(isInpatient &&
      list === 'patients' && {
        allocations: bedManagementService.getAllocations({ limit: 100 }, signal),
      }),
  };

  const names = Object.keys(reads) as QuickViewSource[];
  const results = await Promise.allSettled(names.map(name => reads[name]));
  const answers = Object.fromEntries(
    results.flatMap((result, at) => (result.status === 'fulfilled' ? [[names[at], result.value]] : [])),
  );
  const notLoaded = names.filter((_, at) => results[at]?.status === 'rejected');
  return buildQuickView(row, id, answers, notLoaded);
}
