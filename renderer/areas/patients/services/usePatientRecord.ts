import { useLoaded } from '#ui/data/useLoaded';
import { PATIENT_RECORD } from '#ui/people/patientWarnings';
import { patientService } from './patientService';

/** What others found out (a critical result, a risk of suicide) comes with the record, and can't wait half a minute. */
const SOON = 12_000;

/** One patient's record, kept up to date while the screen is open; whoever shows the same one asks once. */
export const usePatientRecord = (patientId: string) =>
  useLoaded({
    remember: PATIENT_RECORD,
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getById(patientId, signal),
    // What a clinic has just assessed or measured stands at the head, too.
    changes: [
      'patients',
      'growth',
      'lab-results',
      'imaging-requests',
      'enrolments',
      'clinical-form-entries',
      'custom-form-entries',
    ],
    every: SOON,
  });
