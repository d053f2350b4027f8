import { useMemo } from 'react';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import type { Stay } from '#areas/inpatient/services/stay';
import type { Fields } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { namedVisitOf } from '../services/patient';
import type { PatientVisit } from '../services/patientVisit';
import { newestFirst } from '../services/recordDates';
import { type PresentVisit, presentVisit } from './presentVisit';
import { ownOnly } from './record/ownRecords';

/** The stays of a patient in this hospital's wards, the last one first. */
export async function loadAdmissions(patientId: string, signal?: AbortSignal): Promise<Stay[]> {
  const query = { patientId, limit: 50, status: 'all', _noMerge: true };
  const stays = await inpatientAdmissionsService.getAll(query, signal);
  return newestFirst(await ownOnly(patientId, stays), stay => stay.admissionDate);
}

export const loadEmergencyVisits = async (
  patientId: string,
  signal?: AbortSignal,
): Promise<EmergencyVisit[]> =>
  ownOnly(patientId, await emergencyService.getAll({ patientId, _noMerge: true }, signal));

/** Several pieces of a patient's record need them at the same time: by one name they ask once. */
export const useAdmissions = (patientId: string): LoadedState<Stay[]> =>
  useLoaded({
    remember: 'admissions of a patient',
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadAdmissions(patientId, signal),
    changes: ['admissions', 'allocations'],
  });

export const useEmergencyVisits = (patientId: string): LoadedState<EmergencyVisit[]> =>
  useLoaded({
    remember: 'emergency visits of a patient',
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadEmergencyVisits(patientId, signal),
    changes: ['emergency'],
  });

/** The visit or stay of now of somebody whose row was opened, with ward, bed and doctor. */
export function usePresentVisit(
  patientId: string,
  row: object,
  /** Those that are known of them, where the screen has them anyway. */
  visits?: readonly PatientVisit[],
): PresentVisit | undefined {
  const admissions = useAdmissions(patientId);
  const emergencies = useEmergencyVisits(patientId);
  return useMemo(
    () =>
      presentVisit({
        named: namedVisitOf(row as Fields),
        admissions: admissions.data,
        emergencyVisits: emergencies.data,
        visits,
      }),
    [row, admissions.data, emergencies.data, visits],
  );
}
