import { useState } from 'react';
import { onHospitalClock } from '#core/kit/dates';
import { useMinute } from '#ui/data/useMinute';
import { getCurrentShift, type Shift } from '../services/shifts';

/**
 * The shift that a screen is about: the one that somebody chose, else that of now. On a screen that stays open while shifts
 * change, beds would else go to nurses in a shift that is over, and the next one would have nobody. What is open (`isBusy`)
 * stays with the shift for which it was opened.
 */
export function useShownShift(isBusy: boolean): [Shift, (chosen: Shift) => void] {
  const present = getCurrentShift(onHospitalClock(useMinute()));
  const [chosen, choose] = useState<Shift>();
  const [followed, follow] = useState(present);
  const isOver = followed.shiftDate !== present.shiftDate || followed.shiftType !== present.shiftType;
  if (isOver && !isBusy) follow(present);
  return [chosen ?? followed, choose];
}
