import { useState } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import type { ActiveShift } from '../services/activeShift';
import { getCurrentShift } from '../services/shifts';
import { loadLeftShift } from './leftShift';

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

/**
 * Nurses hand over while the next shift begins: neither what they wrote nor whom it is about may change then, and
 * whoever comes to it late still can.
 */
export function useHandover(
  user: StoredSessionUser,
  shift: ActiveShift | undefined,
  tasks: HandedOver['tasks'],
) {
  const [begun, setBegun] = useState<HandedOver>();
  const current = getCurrentShift();
  const left = useLoaded({
    remember: 'nursing.leftShift',
    choice: [idOf(user), current],
    when: shift !== undefined && !shift.isActive && !shift.failed,
    load: signal => loadLeftShift(user, current, signal),
    changes: ['nurse-ward-assignments'],
  });
  const now = shift?.isActive ? { shift, tasks } : (left.data ?? undefined);
  return {
    open: begun && latestOfShift(begun, now ?? {}),
    /** None while she has nothing to hand over. */
    begin: now && (() => setBegun(now)),
    label: shift?.isActive || !now ? 'Hand over shift' : `Hand over ${now.shift.shiftType} shift`,
    end: () => setBegun(undefined),
  };
}
