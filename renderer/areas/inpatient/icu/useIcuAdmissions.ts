import { useEffect, useRef, useState } from 'react';
import { staffingLiveUpdates } from '#areas/staff/services/rosterService';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { type IcuCoverage, icuAdmissionsService } from '../services/icuAdmissionsService';
import { type IcuScope, loadStays } from './loadStays';
import { findNextShift } from './nextShift';
import { isUnsentStay } from './unsentStays';
import { useCriticalVitalsAlerts } from './useCriticalVitalsAlerts';

const STAFFING = ['nurse-ward-assignments', 'care-assignments'];

/** Whoever was given a bed here becomes a stay of the server's once that is sent. */
const STAYS = ['icuAdmissions', 'icuVitals', 'admissions', 'transfers', ...STAFFING];

const coversUnits = (coverage: IcuCoverage | undefined): boolean =>
  coverage !== undefined &&
  coverage.scope !== 'none' &&
  ((coverage.unitIds?.length ?? 0) > 0 || (coverage.units?.length ?? 0) > 0);

/**
 * The stays of one's own beds; while there are none, those of the whole unit, until the person chooses for
 * themselves or is given a bed.
 */
export function useIcuAdmissions(user: StoredSessionUser) {
  const [picked, pick] = useState<IcuScope>();
  const coverage = useLoaded({ load: icuAdmissionsService.getMyCoverage, changes: STAFFING });
  const mine = useLoaded({
    choice: ['mine'],
    when: picked !== 'unit',
    load: signal => loadStays('mine', signal),
    changes: STAYS,
  });
  const isWidened = !picked && mine.data?.every(isUnsentStay) && !mine.error && coversUnits(coverage.data);
  const scope: IcuScope = picked ?? (isWidened ? 'unit' : 'mine');
  const unit = useLoaded({
    choice: ['unit'],
    when: scope === 'unit',
    load: signal => loadStays('unit', signal),
    changes: STAYS,
  });
  const nextShift = useLoaded({
    choice: [coverage.data?.scope],
    when: coverage.data?.scope === 'none',
    load: signal => findNextShift(coverage.data, signal),
  });
  const stays = scope === 'unit' ? unit : mine;
  const reload = () => {
    void mine.reload();
    void unit.reload();
  };
  useLive(staffingLiveUpdates, {
    refresh: () => {
      void coverage.reload();
      reload();
    },
  });
  const alerts = useCriticalVitalsAlerts({ facilityId: getFacilityId() ?? (user.facilityId as string) });
  // The list holds what the alert is about.
  const [newest] = alerts.alerts;
  const shownAlert = useRef(newest);
  const latest = useRef(reload);
  useEffect(() => {
    latest.current = reload;
  });
  useEffect(() => {
    if (newest && newest !== shownAlert.current) latest.current();
    shownAlert.current = newest;
  }, [newest]);
  return {
    scope,
    pick,
    isWidened,
    coverage,
    nextShift: nextShift.data,
    stays,
    reload,
    alerts,
  };
}
