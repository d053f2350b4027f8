import type { LabCounts } from '#areas/laboratory/shared/useLabCounts';
import type { AreaFile } from '#ui/shell/areaViews';
import type { ShellNavItem } from '#ui/shell/navItems';
import { dashboardViews } from '#ui/shell/viewTable';

/** The laboratory's views, and its sidebar in the order in which a sample goes through it. */
export const laboratoryViews = dashboardViews(
  'laboratory',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=laboratory' }),
  [
    'dashboard',
    'incoming-requests',
    'sample-collections',
    'results-dispatch',
    'labPatients',
    'bloodBank',
    'labEquipment',
    'qualityControl',
    'labInventory',
    'labStaff',
    'labCalendar',
    'labAnalytics',
    'labBilling',
  ],
);

const waiting = (count: number, one: string, many: string) => ({
  badge: count,
  badgeTitle: count === 1 ? `1 ${one}` : `${count} ${many}`,
});

/** The sidebar with what waits. */
export function laboratoryNav(counts: LabCounts): ShellNavItem[] {
  const { pending, awaiting, untold, blood, isBloodStat, unclear } = counts;
  const badges: Partial<Record<string, Partial<ShellNavItem>>> = {
    'incoming-requests': waiting(pending, 'request waits for approval', 'requests wait for approval'),
    'sample-collections': waiting(awaiting, 'sample to collect', 'samples to collect'),
    'results-dispatch': {
      ...waiting(untold, 'critical value to be told', 'critical values to be told'),
      badgeCritical: true,
    },
    bloodBank: {
      ...waiting(blood, 'request for blood waits', 'requests for blood wait'),
      badgeCritical: isBloodStat,
    },
    labPatients: waiting(
      unclear,
      'patient is not in the health records',
      'patients are not in the health records',
    ),
  };
  return laboratoryViews.entries.map(entry => ({ ...entry, ...badges[entry.id] }));
}

const RECEPTION = ['dashboard', 'incoming-requests', 'sample-collections', 'labPatients', 'labCalendar'];

/** What is left of it for whoever only takes requests and samples in. */
export const receptionOf = (entries: readonly ShellNavItem[]): ShellNavItem[] =>
  entries.filter(({ id }) => RECEPTION.includes(id));
