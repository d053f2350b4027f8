import { useMemo } from 'react';
import type { Fields } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { allergiesNamedBy } from '../../services/healthLists';
import type { NamedVisit } from '../../services/patient';
import type { MergedList } from '../../services/patientChart';
import { patientService } from '../../services/patientService';
import type { PatientVisit } from '../../services/patientVisit';
import { useAllergyState } from '../../services/usePatientAllergies';
import { useMedicineSafety } from '../medicines/useMedicineSafety';
import { type PresentEncounter, presentEncounter, presentVisit } from '../presentVisit';
import { useCriticalResults } from '../results/useCriticalResults';
import { useAdmissions, useEmergencyVisits } from '../usePresentVisit';
import { loadMedicationOrders } from './recordReads';

/** One piece of a record: each loads by itself, so that a slow or failing one holds back no other. */
export const usePiece = <T>(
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

interface RecordSources {
  patientId: string;
  /**
   * A view asks for them first of all: a browser asks a server only a few things at a time, and behind a dozen others they
   * would come seconds later.
   */
  allergies: LoadedState<Fields[]>;
  /** What is known of the patient so far: it may name allergies that have no record of their own. */
  patient: { allergies?: unknown; clinical?: Fields };
  /** The visit as the record, or the row that was opened, names it. */
  named: NamedVisit;
  /** The summary of all records, where the view has one. */
  summary?: Fields;
  loadVisits: (patientId: string, signal: AbortSignal) => Promise<MergedList<PatientVisit>>;
}

/** What is read of a patient alike, whether a doctor opens the chart or the desk the profile. */
export function useRecordPieces({
  patientId,
  allergies,
  patient,
  named,
  summary,
  loadVisits,
}: RecordSources) {
  const latest = usePiece(patientId, patientService.getLatestVitals, ['patient-vitals']);
  const history = usePiece(patientId, patientService.getVitalsHistory, ['patient-vitals']);
  const visits = usePiece(patientId, loadVisits, ['visits', 'encounters', 'emergency', 'admissions']);
  const results = usePiece(patientId, patientService.getMedicalLabResults, ['lab-results']);
  const medicines = usePiece(patientId, loadMedicationOrders, ['medications', 'medication-orders']);
  const conditions = usePiece(patientId, patientService.getConditions, ['conditions']);
  const admissions = useAdmissions(patientId);
  const emergencies = useEmergencyVisits(patientId);
  const criticals = useCriticalResults(patientId);

  const listed = useMemo(
    () => allergiesNamedBy(patient, summary, latest.data),
    [patient, summary, latest.data],
  );
  const { allergies: allergyState, onRetry: retryAllergies } = useAllergyState(patientId, allergies, listed);
  const safety = useMedicineSafety(patientId, allergyState, medicines.data);

  const { encounter, visit } = useMemo(() => {
    const sources = {
      named,
      admissions: admissions.data,
      emergencyVisits: emergencies.data,
      visits: visits.data?.rows,
    };
    const present = presentEncounter(sources);
    const open = presentVisit(sources);
    // A row may say nothing of an outpatient visit that is open.
    const known: PresentEncounter = present.type || !open ? present : { type: 'OPD' };
    return { encounter: known, visit: open };
  }, [named, admissions.data, emergencies.data, visits.data]);

  return {
    patientId,
    latest,
    history,
    visits,
    results,
    medicines,
    conditions,
    admissions,
    emergencies,
    criticals,
    allergies,
    allergyState,
    retryAllergies,
    safety,
    encounter,
    /** What is recorded now belongs to it. */
    visit,
  };
}
