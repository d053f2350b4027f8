import { useMemo } from 'react';
import { type Fields, inside } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import type { OpenRecord } from '../services/patientParts';
import { patientService } from '../services/patientService';
import { useLatestWeight } from '../services/useLatestWeight';
import { useAllergyRecords } from '../services/usePatientAllergies';
import { Observations } from '../shared/patientParts';
import { isPatientDeceased } from '../shared/patientState';
import { loadMedicalVisits } from '../shared/record/recordReads';
import { usePiece, useRecordPieces } from '../shared/record/useRecordPieces';
import { latestVitals } from '../shared/vitals/latestVitals';
import { buildProfileView, candidateIdsOf, patientOfRow } from './profileView';
import { resolveProfilePatient } from './resolvePatient';

/** Everything about the patient of a list row. Mount it anew for another row: nothing may pass over. */
export function useProfile(row: Fields) {
  const candidates = useMemo(() => candidateIdsOf(row), [row]);
  const identity = useLoaded({
    choice: candidates,
    when: candidates.length > 0,
    load: signal => resolveProfilePatient(candidates, signal),
  });
  // Nearly always the first one is the patient: what belongs to it is asked for while that is found out.
  const patientId = identity.data?.patientId ?? (identity.loading ? (candidates[0] ?? '') : '');
  const isSettled = identity.waiting || identity.data !== undefined || !identity.loading;

  const allergies = useAllergyRecords(patientId);
  const record = usePiece(patientId, patientService.getByIdWithDiagnoses, [
    'patients',
    'encounters',
    'emergency',
    'admissions',
    'care-assignments',
    'visits',
  ]);
  const readings = usePiece(
    patientId,
    (id, signal) => patientService.getAllVitals(id, { page: 1, limit: 10 }, signal),
    ['patient-vitals'],
  );
  const known = useMemo(() => patientOfRow(row), [row]);
  const told = record.data ?? known;
  const naming = useMemo(
    () => ({ allergies: told.allergies ?? known.allergies, clinical: inside(row.clinical) }),
    [told, known, row],
  );
  const pieces = useRecordPieces({
    patientId,
    allergies,
    patient: naming,
    named: told.visit,
    loadVisits: loadMedicalVisits,
  });
  const { latest, history, visits, conditions, medicines, admissions, emergencies } = pieces;

  const vitals = useMemo(
    () => latestVitals(latest.data, history.data, readings.data),
    [latest.data, history.data, readings.data],
  );
  // Elsewhere than among the vital signs children are weighed too.
  const weight = useLatestWeight(patientId);
  const view = useMemo(
    () =>
      buildProfileView({
        row: known,
        record: record.data,
        summary: latest.data,
        allergies: allergies.data,
        conditions: conditions.data,
        vitals,
        weight: weight.data?.kg,
      }),
    [known, record.data, latest.data, allergies.data, conditions.data, vitals, weight.data],
  );
  const openId = isSettled ? patientId : '';
  const who: OpenRecord = {
    patientId: openId,
    name: view.name,
    patient: { ...view },
    encounter: pieces.encounter,
    visit: pieces.visit,
    readOnly: openId === '' || isPatientDeceased(view),
    Observations,
  };

  const loads = [record, latest, visits, allergies, conditions, medicines, admissions, emergencies];
  const reload = async () => {
    await Promise.all(loads.map(each => each.reload()));
  };
  return {
    ...pieces,
    row,
    candidates,
    identity,
    patientId: openId,
    name: view.name,
    patient: who.patient,
    /** The same as other areas' parts of the record are given it. */
    who,
    /** Until the first load has ended. */
    loading: !isSettled || (patientId !== '' && record.loading),
    view,
    vitals,
    record,
    readings,
    reload,
  };
}

export type Profile = ReturnType<typeof useProfile>;
