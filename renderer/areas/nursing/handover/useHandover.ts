import { useState } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import type { ActiveShift } from '../services/activeShift';

export interface HandedOver {
  shift: ActiveShift;
  /** Undefined where they could not be read. */
  tasks: readonly ClinicalTask[] | undefined;
}

/** What she hands over: as it is now, and as it was when she began once another shift runs or nobody answers. */
export function latestOfShift(begun: HandedOver, now: Partial<HandedOver>): HandedOver {
  const { shift, tasks } = now;
  const isSame =
    shift?.shiftDate === begun.shift.shiftDate &&
    shift?.shiftType === begun.shift.shiftType &&
    !shift?.failed;
  return shift && isSame ? { shift, tasks: tasks ?? begun.tasks } : begun;
}

/** Nurses hand over while the next shift begins: neither what they wrote nor whom it is about may change then. */
export function useHandover(shift: ActiveShift | undefined, tasks: HandedOver['tasks']) {
  const [begun, setBegun] = useState<HandedOver>();
  return {
    open: begun && latestOfShift(begun, { shift, tasks }),
    begin: () => shift && setBegun({ shift, tasks }),
    end: () => setBegun(undefined),
  };
}
