import { useMemo } from 'react';
import { type EmergencyVisit, emergencyService } from '#areas/emergency/services/emergencyService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { expectList, type Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type PresentVisit, presentVisit } from './presentVisit';

export const loadAdmissions = (patientId: string, signal?: AbortSignal) =>
  inpatientAdmissionsService.getAll({ patientId, limit: 50, status: 'all', _noMerge: true }, signal);

export const loadEmergencyVisits = async (patientId: string, signal?: AbortSignal) =>
  expectList<EmergencyVisit>(await emergencyService.getAll({ patientId, _noMerge: true }, signal), 'visits');

/** The visit or stay of now of somebody whose row was opened, and of the visits that are known of them. */
export function usePresentVisit(
  patientId: string,
  view: Fields,
  visits?: readonly Fields[],
): PresentVisit | undefined {
  const when = patientId !== '';
  const admissions = useLoaded({
    choice: [patientId],
    when,
    load: signal => loadAdmissions(patientId, signal),
    changes: ['admissions', 'allocations'],
  });
  const emergencies = useLoaded({
    choice: [patientId],
    when,
    load: signal => loadEmergencyVisits(patientId, signal),
    changes: ['emergency'],
  });
  return useMemo(
    () => presentVisit({ view, admissions: admissions.data, emergencyVisits: emergencies.data, visits }),
    [view, admissions.data, emergencies.data, visits],
  );
}
