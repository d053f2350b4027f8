import { useMemo, useSyncExternalStore } from 'react';
import { dosesInTheatre, type TheatreMedicines } from '#areas/theatre/services/dosesInTheatre';
import { getIsNetworkAvailable, subscribe } from '#core/offline/availability';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import {
  arrangeDoses,
  type DoseKey,
  type NotedDose,
  type PatientDoses,
} from '../services/medicationAdministrationRules';
import {
  ADMINISTRATIONS,
  getNotedDoses,
  loadPatientMedicines,
  type PatientMedicines,
  watchNotedDoses,
} from '../services/medicationAdministrations';

export interface ShownMedicines {
  loaded: LoadedState<PatientMedicines>;
  doses: PatientDoses | undefined;
  now: number;
}

const NONE: readonly TheatreMedicines[] = [];

/**
 * A patient's doses as everybody on the page sees them: the round and the open patient share one answer. A dose whose
 * form is open stays where it is while it is being recorded, and after a failure. `changes` are those that concern what is
 * shown beside the doses.
 */
export function usePatientMedicines(
  patientId: string,
  inForm?: DoseKey,
  operations: readonly TheatreMedicines[] = NONE,
  changes: readonly string[] = [],
): ShownMedicines {
  const loaded = useLoaded({
    remember: 'nursing.medicines',
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadPatientMedicines(patientId, signal),
    changes: [ADMINISTRATIONS, 'medications', ...changes],
  });
  const noted = useSyncExternalStore(watchNotedDoses, getNotedDoses);
  const now = useMinute().getTime();
  const { data } = loaded;
  const doses = useMemo(() => {
    const isInForm = (dose: NotedDose) =>
      dose.state === 'sending' && dose.orderId === inForm?.orderId && dose.slotId === inForm.slotId;
    const others = noted.filter(dose => !isInForm(dose));
    if (!data) return undefined;
    const inTheatre = dosesInTheatre(operations, data.sources.view.timezone);
    return arrangeDoses(data.orders, { ...data.sources, noted: others, inTheatre }, patientId, now);
  }, [data, noted, patientId, now, inForm, operations]);
  return { loaded, doses, now };
}

export const useIsOnline = (): boolean => useSyncExternalStore(subscribe, getIsNetworkAvailable);
