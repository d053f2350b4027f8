import { useMemo } from 'react';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import type { Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { namedVisitOf } from '../services/patient';
import type { PatientVisit } from '../services/patientVisit';
import { type PresentVisit, presentVisit } from './presentVisit';

export const loadAdmissions = (patientId: string, signal?: AbortSignal) =>
  inpatientAdmissionsService.getAll({ patientId, limit: 50, status: 'all', _noMerge: true }, signal);

export const loadEmergencyVisits = (patientId: string, signal?: AbortSignal) =>
  emergencyService.getAll({ patientId, _noMerge: true }, signal);

/** The visit or stay of now of somebody whose row was opened, with ward, bed and doctor. */
export function usePresentVisit(
  patientId: string,
  row: object,
  /** Those that are known of them, where the screen has them anyway. */
  visits?: readonly PatientVisit[],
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
