import { useSyncExternalStore } from 'react';
import { facilityClockNote, otherClockNote } from '#core/display/facilityTime';
import { followHospitalClock, hospitalZone } from '#core/session/sessionStore';
import { useMinute } from '../data/useMinute';
import type { TypedFieldProps } from './TypedInput';

/** By which clock a typed time is read: a moment by this computer's, as it is shown again; what stays as typed by the hospital's. */
export type FieldClock = 'computer' | 'hospital';

/**
 * A field for a time, with what stands below it. Where this computer is set to another time zone than the hospital, it says which clock
 * counts: somebody who reads the one on the wall would enter a dose of hours ago.
 */
export function useClockNote<Field extends TypedFieldProps>(
  clock: FieldClock | undefined,
  field: Field,
): Field {
  useMinute();
  const zone = useSyncExternalStore(followHospitalClock, hospitalZone);
  const note = clock && (clock === 'hospital' ? facilityClockNote(zone) : otherClockNote(zone));
  if (!note) return field;
  const description = (
    <>
      {field.description}
      <strong className="clock-note">{note}</strong>
    </>
  );
  // Boxes that stand in a row stay in it.
  return { ...field, description, inputWrapperOrder: ['label', 'input', 'description', 'error'] };
}
