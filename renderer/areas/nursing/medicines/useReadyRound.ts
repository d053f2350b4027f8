import { useEffect, useRef } from 'react';
import { patientService } from '#areas/patients/services/patientService';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { useLoaded } from '#ui/data/useLoaded';
import type { ShiftBed } from '../services/activeShift';
import { handoverService } from '../services/handoverService';
import { loadPatientMedicines } from '../services/medicationAdministrations';
import { stopsOf } from './round';

const OFTEN_MS = 10 * 60_000;
/** Whoever comes back to her list does not read it all again. */
const FRESH_MS = 5 * 60_000;

async function readRound(ids: readonly string[], signal: AbortSignal): Promise<void> {
  for (const id of ids) {
    signal.throwIfAborted();
    await Promise.allSettled([
      loadPatientMedicines(id, signal),
      patientService.getAllergies(id),
      patientService.getById(id, signal),
      patientService.getLatestVitals(id, signal),
      patientService.getConditions(id, signal),
      handoverService.getForPatient(id, undefined, signal),
    ]);
  }
}

/**
 * Reads the medicines, allergies, vitals and handovers of her patients before she opens them: a line that is lost on
 * the way to the first bed must not take them along. One patient after the other, so that nothing she waits for comes later.
 */
export function useReadyRound(beds: readonly ShiftBed[] | undefined): void {
  const ids = stopsOf(beds ?? []).map(({ patient }) => patient._id);
  const readAt = useRef(0);
  const { data } = useLoaded({
    remember: 'nursing.readyRound',
    choice: [ids],
    when: ids.length > 0,
    every: OFTEN_MS,
    load: async signal => {
      // What was read before is known only once the screen stands.
      await Promise.resolve();
      if (Date.now() - readAt.current < FRESH_MS) return readAt.current;
      const { fromDevice } = await watchDeviceAnswers(() => readRound(ids, signal));
      return fromDevice ? 0 : Date.now();
    },
  });
  useEffect(() => {
    readAt.current = data ?? 0;
  }, [data]);
}
