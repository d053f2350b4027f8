import { useLoaded } from '#ui/data/useLoaded';
import { patientService } from './patientService';

/** One patient's record, kept up to date while the screen is open; whoever shows the same one asks once. */
export const usePatientRecord = (patientId: string) =>
  useLoaded({
    remember: 'patient record',
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getById(patientId, signal),
    changes: ['patients'],
  });
