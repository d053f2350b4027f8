import { patientChart } from './patientChart';
import { patientLists } from './patientLists';
import { patientRegistry } from './patientRegistry';
import { patientVitals } from './patientVitals';

export type { NextOfKin, SoapNote } from './patientChart';
export type {
  DirectoryQuery,
  DirectoryType,
  PatientSearchQuery,
  PatientTabCounts,
  PeriodQuery,
} from './patientLists';
export * from './patientRecord';
export type { DuplicateQuery, NewPatient } from './patientRegistry';
export type { BodyMetrics, BodyMetricsInput, GrowthMeasurement, SavedReadings } from './patientVitals';
export * from './vitalTypes';

/**
 * How every dashboard reads and writes patients. Reads answer what they name: a patient, rows, or a page with
 * `rows` and `total`; an answer that can't be read fails.
 */
export const patientService = {
  ...patientRegistry,
  ...patientLists,
  ...patientVitals,
  ...patientChart,
};
