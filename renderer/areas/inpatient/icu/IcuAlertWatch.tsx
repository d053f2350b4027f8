import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import type { AroundViewsProps } from '#ui/shell/viewTable';
import { icuAdmissionsService } from '../services/icuAdmissionsService';
import { useCriticalVitalsAlerts } from './useCriticalVitalsAlerts';

/** Whoever looks after intensive care hears of a critical value on every view, not only beside the list. */
export function IcuAlertWatch({ user }: Pick<AroundViewsProps, 'user'>) {
  const coverage = useLoaded({
    load: icuAdmissionsService.getMyCoverage,
    changes: ['nurse-ward-assignments', 'care-assignments'],
    every: 300_000,
  });
  const { scope, unitIds = [] } = coverage.data ?? {};
  const covers = coverage.data !== undefined && scope !== 'none';
  // A server that names no units tells of the whole facility.
  const facilityId = getFacilityId() ?? (user.facilityId as string);
  useCriticalVitalsAlerts({ ...(unitIds.length > 0 ? { unitIds } : { facilityId }), when: covers });
  return null;
}
