import { patientService } from '#areas/patients/services/patientService';
import { useLoaded } from '#ui/data/useLoaded';
import type { ShiftBed } from '../services/activeShift';
import { loadPatientMedicines } from '../services/medicationAdministrations';
import { stopsOf } from './round';

const OFTEN_MS = 10 * 60_000;

/**
 * Reads the medicines and allergies of her patients before she opens the round: a line that is lost on the way to the
 * first bed must not take them along. One patient after the other, so that nothing she waits for comes later.
 */
export function useReadyRound(beds: readonly ShiftBed[] | undefined): void {
  const ids = stopsOf(beds ?? []).map(({ patient }) => patient._id);
  useLoaded({
    remember: 'nursing.readyRound',
    choice: [ids],
    when: ids.length > 0,
    every: OFTEN_MS,
    load: async signal => {
      let read = 0;
      for (const id of ids) {
        signal.throwIfAborted();
        const found = await Promise.allSettled([
          loadPatientMedicines(id, signal),
          patientService.getAllergies(id),
          patientService.getById(id, signal),
        ]);
        if (found[0]?.status === 'fulfilled') read += 1;
      }
      return read;
    },
  });
}
