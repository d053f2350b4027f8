import { idOf } from '#core/kit/answers';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { type MyPatientsResult, resolveMyPatients } from '../services/myPatients';
import { getCurrentShift } from '../services/shifts';

const CHANGES = [
  'nurse-ward-assignments',
  'care-assignments',
  'beds',
  'allocations',
  'admissions',
  'medication-administrations',
  'patient-vitals',
];

/** A nurse's shift and patients, asked for once by all screens of the page. */
export function useMyPatients(user: StoredSessionUser): LoadedState<MyPatientsResult> {
  const nurseId = idOf(user);
  const shift = getCurrentShift();
  return useLoaded({
    remember: 'nursing.mine',
    choice: [nurseId, shift.shiftDate, shift.shiftType],
    when: nurseId !== '',
    load: signal =>
      resolveMyPatients(nurseId, { ...shift, facilityId: getFacilityId() ?? undefined }, signal),
    changes: CHANGES,
  });
}
