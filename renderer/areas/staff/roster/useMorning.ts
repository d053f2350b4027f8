import { useLoaded } from '#ui/data/useLoaded';
import { ROSTERS, rosterService } from '../services/rosterService';
import { morningOf } from './onCallRules';

/** When the first morning shift of this facility begins. */
export function useMorning(): string {
  const shifts = useLoaded({
    load: signal => rosterService.getShiftDefinitions(signal),
    changes: [ROSTERS],
    remember: 'first morning shift',
  });
  return morningOf(shifts.data ?? []);
}
