/*
 * Loads the patients of the signed-in nurse for the current shift and hands the last result to the
 * next load, so that orLastKnown can fall back on it.
 */
import { useEffect, useRef } from 'react';
import { idOf } from '#core/kit/answers';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { type MyPatientsResult, orLastKnown, resolveMyPatients } from '../services/myPatients';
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
  // A ref, because `load` needs the latest result while `loaded` is still being defined.
  const known = useRef<MyPatientsResult>(undefined);
  const loaded = useLoaded({
    remember: 'nursing.mine',
    choice: [nurseId, shift.shiftDate, shift.shiftType],
    when: nurseId !== '',
    load: async signal => {
      const asked = { ...shift, facilityId: getFacilityId() ?? undefined };
      return orLastKnown(await resolveMyPatients(nurseId, asked, signal), known.current);
    },
    changes: CHANGES,
  });
  const { data } = loaded;
  useEffect(() => {
    known.current = data;
  }, [data]);
  return loaded;
}
