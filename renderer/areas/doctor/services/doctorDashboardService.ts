import { readOfPatient } from '#areas/patients/services/patientReads';
import { path } from '#core/kit/paths';

/** What one patient's record comes to, as the doctor's screens show it. */
const summaryOf = (kind: string) => (patientId: unknown, signal?: AbortSignal) => {
  if (typeof patientId !== 'string' || patientId === '')
    return Promise.reject(new Error('Valid patient ID required'));
  return readOfPatient(patientId, id => `${path`/dashboard/patient/${id}`}/${kind}`, { signal });
};

/** The doctor dashboard's own figures and summaries. */
export const doctorDashboardService = {
  getPatientSummary: summaryOf('summary'),
  getPatientAllSummary: summaryOf('all-summary'),
};
