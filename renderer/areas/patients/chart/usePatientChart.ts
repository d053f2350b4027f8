/*
 * Gathers a patient's records and what is derived from them into one object that the chart's
 * sections read. Each source is loaded as a piece with its own data, loading and error, so one can
 * fail without the others. Readings saved in this chart are kept in `local` and merged with the
 * server's answers, once as `vitalSources` for the trends and once as `vitals` for the newest
 * values. The alert chips are then built from those `vitals`, the conditions and the summary.
 */
import { useCallback, useMemo, useState } from 'react';
import { doctorDashboardService } from '#areas/doctor/services/doctorDashboardService';
import { FORM_ENTRY_CHANGES } from '#areas/forms/services/clinicalFormsService';
import { type Fields, recordOf } from '#core/kit/answers';
import { patientName } from '#ui/people/patientFacts';
import { useAppEvent } from '#ui/shell/useAppEvent';
import { namedVisitOf } from '../services/patient';
import { patientService } from '../services/patientService';
import { useAllergyRecords } from '../services/usePatientAllergies';
import type { VitalsReading } from '../services/vitalTypes';
import { usePiece, useRecordPieces } from '../shared/record/useRecordPieces';
import { useWholePatient } from '../shared/useWholePatient';
import { vitalHistories } from '../shared/vitals/latestVitals';
import { loadNotes, loadVisits } from './chartReads';
import type { ChartPatient } from './chartTypes';
import { patientSummaryOf } from './clinicalTexts';
import { buildAlertChips } from './header/alertChips';
import {
  currentVitals,
  type LocalVitalReading,
  toLocalVitalReading,
  type VitalSources,
  withLocalReading,
} from './overview/currentVitals';

/** All that the chart's sections share. Mount it anew for another patient. */
export function usePatientChart(row: ChartPatient) {
  const patientId = String(row._id || row.id || '');
  const patient = useWholePatient(row);
  const name = patientName(patient);
  // Nothing here empties this list when `row` changes, which is why another patient needs a new
  // mount: the readings would otherwise be drawn in the wrong chart.
  const [local, setLocal] = useState<LocalVitalReading[]>([]);

  const allergies = useAllergyRecords(patientId);
  const timeline = usePiece(patientId, patientService.getMedicalTimeline, ['encounters', 'visits']);
  const notes = usePiece(patientId, loadNotes, ['patient-notes', ...FORM_ENTRY_CHANGES]);
  // An answer without a usable summary becomes an empty object, so that undefined data keeps
  // meaning 'not loaded', as `ChartOverview` takes it.
  const summary = usePiece(
    patientId,
    async (id, signal) =>
      patientSummaryOf(recordOf(await doctorDashboardService.getPatientAllSummary(id, signal))) ?? {},
    ['patients', 'encounters'],
  );
  const named = useMemo(() => namedVisitOf(row as Fields), [row]);
  const pieces = useRecordPieces({
    patientId,
    allergies,
    patient,
    named,
    summary: summary.data,
    loadVisits: (id, signal) => loadVisits(id, patientName(row), signal),
  });
  const { latest, history, visits, conditions, visit } = pieces;

  // The history stays undefined until it has loaded; `trendRows` then falls back on visits, events
  // and the latest vitals.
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
  const vitals = useMemo(
    () => currentVitals(latest.data, history.data, local),
    [latest.data, history.data, local],
  );
  const stayBegan = visit?.began;
  // Since `vitals` includes the local readings, one that was just saved can change the chips
  // before the server answers.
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
    // A pain score, for one, belongs to no series and gives no row, so nothing is added.
    const row = reading && toLocalVitalReading(reading);
    if (row) setLocal(readings => withLocalReading(readings, row));
  }, []);

  // One of them may have been a slip: from now on the server's answer alone tells what was measured.
  useAppEvent('velto:data-changed', ({ collection, action }) => {
    // All local rows go, since they carry ids made here and cannot be matched to the entry that
    // was changed. Other actions leave them in place.
    if (collection === 'patient-vitals' && action === 'update') setLocal([]);
  });

  return {
    ...pieces,
    patient,
    name,
    timeline,
    notes,
    summary,
    vitalSources,
    vitals,
    stayBegan,
    chips,
    addReading,
  };
}

export type PatientChartData = ReturnType<typeof usePatientChart>;
