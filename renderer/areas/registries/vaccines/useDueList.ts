import { useMemo } from 'react';
import { idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { type DueListGroup, immunizationService } from '../services/immunizationService';
import { useImmunizationVisible } from '../services/vaccinationRights';
import { withWaitingGroups } from './worklistRows';

export interface DueListOptions {
  enabled?: boolean;
  /** Only these children; everybody when left out. */
  onlyPatientIds?: ReadonlySet<string>;
}

/** The figures of the children that are shown; the server's own count everybody. */
function dueSummary(groups: readonly DueListGroup[]) {
  const sum = (count: (group: DueListGroup) => number | undefined) =>
    groups.reduce((total, group) => total + (count(group) ?? 0), 0);
  return {
    children: groups.length,
    dosesDue: sum(group => group.dueCount),
    dosesOverdue: sum(group => group.overdueCount),
    defaulters: groups.filter(group => group.isDefaulter).length,
  };
}

/** Who needs a vaccine now, with the figures of those that are shown. */
export function useDueList({ enabled = true, onlyPatientIds }: DueListOptions = {}) {
  const isVisible = useImmunizationVisible();
  const loaded = useLoaded({
    when: enabled && isVisible,
    load: signal => immunizationService.getDueList({}, signal),
    changes: ['immunization', 'births', 'deaths'],
  });
  const waiting = useWaitingWrites(['immunization'], { withRefused: true });
  const groups = useMemo(() => {
    const all = withWaitingGroups(loaded.data?.list ?? [], waiting);
    return onlyPatientIds ? all.filter(({ patient }) => onlyPatientIds.has(idOf(patient))) : all;
  }, [loaded.data, onlyPatientIds, waiting]);
  const summary = useMemo(() => dueSummary(groups), [groups]);
  return { loaded, groups, summary, onlyPatientIds, isVisible, reload: loaded.reload };
}
export type DueList = ReturnType<typeof useDueList>;

/** The other two lists; each keeps its last answer while somebody looks at another one. */
export function useVaccinationView(
  view: 'upcoming' | 'given',
  isSeen: boolean,
  onlyPatientIds?: ReadonlySet<string>,
) {
  const isVisible = useImmunizationVisible();
  const loaded = useLoaded({
    when: isSeen && isVisible,
    load: signal => immunizationService.getDueList({ view }, signal),
    changes: ['immunization', 'births', 'deaths'],
  });
  const groups = useMemo(() => {
    const all = loaded.data?.list ?? [];
    return onlyPatientIds ? all.filter(({ patient }) => onlyPatientIds.has(idOf(patient))) : all;
  }, [loaded.data, onlyPatientIds]);
  return { loaded, groups };
}
