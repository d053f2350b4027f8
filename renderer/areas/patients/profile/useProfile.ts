import { useMemo, useState } from 'react';
import { type EmergencyVisit, emergencyService } from '#areas/doctor/services/emergencyService';
import {
  admissionsOf,
  inpatientAdmissionsService,
} from '#areas/inpatient/services/inpatientAdmissionsService';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { expectList, type Fields, listOf, recordOf } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { newestFirst } from '../chart/chartDates';
import { patientOf } from '../services/patientRecord';
import { patientService } from '../services/patientService';
import { latestVitals } from '../shared/vitals/latestVitals';
import { presentEncounter } from './presentEncounter';
import { buildProfileView, candidateIdsOf, encounterTypeOf, withMeasuredSize } from './profileView';
import { resolveProfilePatient } from './resolvePatient';
import { visitDateOf } from './sections/visitDate';

/** A part of the profile: loaded by itself, so that one failure leaves the others as they are. */
function usePart<T>(
  patientId: string,
  load: (patientId: string, signal: AbortSignal) => Promise<T>,
  changes: readonly string[] = [],
  when = true,
): LoadedState<T> {
  return useLoaded({
    choice: [patientId],
    when: when && patientId !== '',
    load: signal => load(patientId, signal),
    changes,
  });
}

/** The beginning of the list, as the server sends it. */
const asList =
  <T = Fields>(...keys: string[]) =>
  (answer: unknown): T[] =>
    listOf<T>(answer, ...keys);

const readRecord = async (id: string, signal: AbortSignal): Promise<Fields> => {
  const record = patientOf(await patientService.getByIdWithDiagnoses(id, signal));
  if (!record) throw new Error('The server sent an answer that could not be read. Please try again.');
  return record;
};
const visitsFrom = (answer: unknown) => newestFirst(listOf(answer, 'visits'), visitDateOf);
const resultsFrom = asList('labResults');
const ordersFrom = asList<MedicationOrder>('orders', 'medications');
const emergenciesFrom = asList<EmergencyVisit>('visits');

/** Everything about the patient of a list row. Mount it anew for another row: nothing may pass over. */
export function useProfile(row: Fields) {
  // What was saved here counts as known, or a field that was cleared would come back from the row.
  const [saved, setSaved] = useState<Fields>();
  const candidates = useMemo(() => candidateIdsOf(row), [row]);
  const identity = useLoaded({
    choice: candidates,
    when: candidates.length > 0,
    load: signal => resolveProfilePatient(candidates, signal),
  });
  // Nearly always the first one is the patient: what belongs to it is asked for while that is found out.
  const patientId = identity.data?.patientId ?? (identity.loading ? (candidates[0] ?? '') : '');
  const isSettled = identity.waiting || identity.data !== undefined || !identity.loading;

  const isEmergencyRow = encounterTypeOf(row.type) === 'ED';
  const encounters = ['encounters', 'emergency', 'admissions', 'care-assignments', 'visits'];
  const record = usePart(patientId, readRecord, ['patients', ...encounters]);
  const summary = usePart(patientId, patientService.getLatestVitals, ['patient-vitals']);
  const history = usePart(patientId, patientService.getVitalsHistory, ['patient-vitals']);
  const readings = usePart(
    patientId,
    (id, signal) => patientService.getAllVitals(id, { page: 1, limit: 10 }, signal),
    ['patient-vitals'],
  );
  const visits = usePart(
    patientId,
    async (id, signal) => visitsFrom(await patientService.getMedicalVisits(id, signal)),
    encounters,
  );
  const results = usePart(patientId, async (id, signal) =>
    resultsFrom(await patientService.getMedicalLabResults(id, signal)),
  );
  const allergies = usePart(
    patientId,
    async (id, signal) => expectList(await patientService.getAllergies(id, signal)),
    ['allergies'],
  );
  const conditions = usePart(
    patientId,
    async (id, signal) => expectList(await patientService.getConditions(id, signal)),
    ['conditions'],
  );
  const medicines = usePart(
    patientId,
    async (id, signal) => ordersFrom(await medicationOrdersService.getByPatient(id, undefined, signal)),
    ['medications', 'medication-orders'],
  );
  const admissions = usePart(
    patientId,
    async (id, signal) =>
      admissionsOf(
        await inpatientAdmissionsService.getAll(
          { patientId: id, limit: 50, status: 'all', _noMerge: true },
          signal,
        ),
      ),
    ['admissions', 'allocations'],
  );
  const emergencies = usePart(
    patientId,
    async (id, signal) =>
      emergenciesFrom(await emergencyService.getAll({ patientId: id, _noMerge: true }, signal)),
    ['emergency'],
    !isEmergencyRow,
  );

  const vitals = useMemo(
    () => latestVitals(summary.data, history.data, readings.data),
    [summary.data, history.data, readings.data],
  );
  const view = useMemo(() => {
    const built = buildProfileView({
      previous: { ...row, ...saved },
      record: record.data,
      summary: recordOf(summary.data),
      allergies: allergies.data,
      conditions: conditions.data,
    });
    return withMeasuredSize(built, vitals);
  }, [row, saved, record.data, summary.data, allergies.data, conditions.data, vitals]);
  const encounter = useMemo(
    () => presentEncounter({ view, admissions: admissions.data, emergencyVisits: emergencies.data }),
    [view, admissions.data, emergencies.data],
  );

  const loads = [record, summary, visits, allergies, conditions, medicines, admissions, emergencies];
  const reload = async () => {
    await Promise.all(loads.map(each => each.reload()));
  };
  return {
    row,
    candidates,
    identity,
    patientId: isSettled ? patientId : '',
    /** Until the first load has ended. */
    loading: !isSettled || (patientId !== '' && record.loading),
    view,
    encounter,
    vitals,
    record,
    summary,
    history,
    readings,
    visits,
    results,
    allergies,
    conditions,
    medicines,
    admissions,
    emergencies,
    reload,
    remember: (fields: Fields) => setSaved(known => ({ ...known, ...fields })),
  };
}

export type Profile = ReturnType<typeof useProfile>;
