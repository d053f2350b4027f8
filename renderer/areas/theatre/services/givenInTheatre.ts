import { recentOperations, type TheatreMedicines } from './dosesInTheatre';
import { operatingTheatresService } from './operatingTheatresService';

/** What a patient was given in theatre lately: no order of the ward knows of it. */
export async function givenInTheatre(patientId: string, signal?: AbortSignal): Promise<TheatreMedicines[]> {
  const recent = recentOperations(await operatingTheatresService.getBookingsOfPatient(patientId, signal));
  return Promise.all(
    recent.map(async booking => {
      try {
        const record = await operatingTheatresService.getAnaesthesiaByBooking(booking._id, signal);
        return { booking, agents: record?.agents.filter(({ drug }) => drug) ?? [] };
      } catch {
        return { booking };
      }
    }),
  );
}
