import { useCallback, useMemo, useState } from 'react';
import { doctorDashboardService } from '#areas/doctor/services/doctorDashboardService';
import { FORM_ENTRY_CHANGES } from '#areas/forms/services/clinicalFormsService';
import { recordOf } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { patientName } from '#ui/people/patientFacts';
import { patientService } from '../services/patientService';
import { useAllergyRecords, useAllergyState } from '../services/usePatientAllergies';
import type { VitalsReading } from '../services/vitalTypes';
import { useMedicineSafety } from '../shared/medicines/useMedicineSafety';
import { useCriticalResults } from '../shared/results/useCriticalResults';
import { usePresentVisit } from '../shared/usePresentVisit';
import { useWholePatient } from '../shared/useWholePatient';
import { vitalHistories } from '../shared/vitals/latestVitals';
import { loadMedicationOrders, loadNotes, loadVisits } from './chartReads';
import type { ChartPatient } from './chartTypes';
import { patientSummaryOf } from './clinicalTexts';
import { allergiesNamedBy, buildAlertChips } from './header/alertChips';
import {
  currentVitals,
  type LocalVitalReading,
  toLocalVitalReading,
  type VitalSources,
  withLocalReading,
} from './overview/currentVitals';

/** One piece of the chart: each loads by itself, so that a slow or failing one holds back no other. */
const usePiece = <T>(
  patientId: string,
  load: (patientId: string, signal: AbortSignal) => Promise<T>,
  changes: readonly string[] = [],
): LoadedState<T> =>
  useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => load(patientId, signal),
    changes,
  });

/** All that the chart's sections share. Mount it anew for another patient. */
export function usePatientChart(row: ChartPatient) {
  const patientId = String(row._id || row.id || '');
  const patient = useWholePatient(row);
  const name = patientName(patient);
  const [local, setLocal] = useState<LocalVitalReading[]>([]);

  const latest = usePiece(patientId, patientService.getLatestVitals, ['patient-vitals']);
  const history = usePiece(patientId, patientService.getVitalsHistory, ['patient-vitals']);
  const timeline = usePiece(patientId, patientService.getMedicalTimeline, ['encounters', 'visits']);
  const visits = usePiece(patientId, (id, signal) => loadVisits(id, patientName(row), signal), [
    'visits',
    'encounters',
  ]);
  const notes = usePiece(patientId, loadNotes, ['patient-notes', ...FORM_ENTRY_CHANGES]);
  const results = usePiece(patientId, patientService.getMedicalLabResults, ['lab-results']);
  const medicines = usePiece(patientId, loadMedicationOrders, ['medications']);
  const summary = usePiece(
    patientId,
    async (id, signal) =>
      patientSummaryOf(recordOf(await doctorDashboardService.getPatientAllSummary(id, signal))) ?? {},
    ['patients', 'encounters'],
  );
  const allergies = useAllergyRecords(patientId);
  const listed = useMemo(() => allergiesNamedBy(patient, summary.data), [patient, summary.data]);
  const allergyState = useAllergyState(allergies, listed);
  const conditions = usePiece(patientId, patientService.getConditions, ['conditions']);
  const criticals = useCriticalResults(patientId);
  const safety = useMedicineSafety(patientId, allergyState);
  const visit = usePresentVisit(patientId, row, visits.data?.rows);

  const vitalSources = useMemo(
    (): VitalSources => ({
      history: history.data === undefined ? undefined : vitalHistories(history.data),
      local,
      latest: recordOf(latest.data),
      visits: visits.data?.rows,
      timeline: timeline.data,
    }),
    [history.data, local, latest.data, visits.data, timeline.data],
  );
  const vitals = useMemo(() => currentVitals(vitalSources), [vitalSources]);
  const stayBegan = visit?.began;
  const chips = useMemo(
    () =>
      buildAlertChips({
        patient,
        conditions: conditions.data,
        summary: summary.data,
        vitals,
        stayBegan,
      }),
    [patient, conditions.data, summary.data, vitals, stayBegan],
  );

  /** Draws a reading that was just saved, without waiting for the server's next answer. */
  const addReading = useCallback((reading: VitalsReading | undefined) => {
    const row = reading && toLocalVitalReading(reading);
    if (row) setLocal(readings => withLocalReading(readings, row));
  }, []);

  return {
    patient,
    patientId,
    name,
    latest,
    history,
    timeline,
    visits,
    notes,
    medicines,
    safety,
    results,
    criticals,
    summary,
    allergies,
    allergyState,
    conditions,
    /** What is recorded now belongs to it. */
    visit,
    vitalSources,
    vitals,
    stayBegan,
    chips,
    addReading,
  };
}

export type PatientChartData = ReturnType<typeof usePatientChart>;
