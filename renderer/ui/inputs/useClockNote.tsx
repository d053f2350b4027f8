import { type ReactNode, useSyncExternalStore } from 'react';
import { facilityClockNote, otherClockNote } from '#core/display/facilityTime';
import { followHospitalClock, hospitalZone } from '#core/session/sessionStore';
import { useMinute } from '../data/useMinute';

/** By which clock a typed time is read: a moment by this computer's, as it is shown again; what stays as typed by the hospital's. */
export type FieldClock = 'computer' | 'hospital';

/**
 * What stands beside a field for a time. Where this computer is set to another time zone than the hospital, it says which clock
 * counts: somebody who reads the one on the wall would enter a dose of hours ago.
 */
export function useClockNote(clock: FieldClock | undefined, description?: ReactNode): ReactNode {
  useMinute();
  const zone = useSyncExternalStore(followHospitalClock, hospitalZone);
  const note = clock && (clock === 'hospital' ? facilityClockNote(zone) : otherClockNote(zone));
  if (!note) return description;
  return (
    <>
      {description}
      <strong className="clock-note">{note}</strong>
    </>
  );
}
