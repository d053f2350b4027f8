import { useLoaded } from '#ui/data/useLoaded';
import { latestWeight } from './latestWeight';

/** The newest weighing of a patient whose record is open, wherever it was done and whoever does it meanwhile. */
export const useLatestWeight = (patientId: string) =>
  useLoaded({
    remember: 'latest weight',
    choice: [patientId],
    when: patientId !== '',
    load: signal => latestWeight(patientId, signal),
    changes: ['patient-vitals', 'growth'],
  });
