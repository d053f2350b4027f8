import { useState } from 'react';
import type { ActivePatient } from '#areas/patients/services/activePatient';
import type { AnalyticsPeriod } from '#areas/reports/services/dashboardAnalyticsService';
import { getPendingCount } from '#core/offline/pendingCounts';
import { useLoaded } from '#ui/data/useLoaded';
import { loadWorklist, type WorklistScope, type WorklistTab } from './activePatients';
import { canBeDischarged } from './discharge';

/** Over a month or a year the same person stands there once for each visit. */
export const stayOf = ({ _id, visit }: ActivePatient): string =>
  visit._id || visit.admissionId || visit.emergencyVisitId || _id;

/** The worklist of a period; a new tab starts empty, so that nobody stands under another tab's name. */
export function useWorklist(period: AnalyticsPeriod, every: number) {
  const [tab, setTab] = useState<WorklistTab>('all');
  const [scope, setScope] = useState<WorklistScope>('all');
  const [page, setPage] = useState(1);
  // Offline the list goes on showing them, and nobody is to be sent home twice.
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set());
  const state = useLoaded({
    choice: [period, tab, scope],
    view: [page],
    load: signal => loadWorklist({ period, tab, scope, page }, signal),
    changes: ['patients', 'admissions', 'emergency', 'encounters', 'visits', 'appointments'],
    every,
  });
  // Refused later, the discharge has to be made again.
  const isSettled = !state.fromCache && getPendingCount('ehr') === 0;
  const fromStart =
    <Value>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value);
      setPage(1);
    };
  return {
    state,
    tab,
    scope,
    page,
    setPage,
    setTab: fromStart(setTab),
    setScope: fromStart(setScope),
    canLeave: (row: ActivePatient) => canBeDischarged(row) && (isSettled || !left.has(stayOf(row))),
    noteDischarge: (row: ActivePatient) => setLeft(before => new Set(before).add(stayOf(row))),
    clear: () => {
      setTab('all');
      setScope('all');
      setPage(1);
    },
  };
}

export type WorklistState = ReturnType<typeof useWorklist>;
