import { criticalResultsOf } from '#areas/laboratory/services/criticalResults';
import { useLoaded } from '#ui/data/useLoaded';

/** The dangerous results of a patient of which nobody has taken note, also before their report was sent. */
export const useCriticalResults = (patientId: string) =>
  useLoaded({
    remember: 'critical results',
    choice: [patientId],
    when: patientId !== '',
    load: signal => criticalResultsOf(patientId, signal),
    changes: ['lab-results', 'imaging-requests'],
  });
