import {
  IconAdjustments,
  IconArrowsLeftRight,
  IconBed,
  IconCalendarTime,
  IconChartBar,
  IconForms,
  IconHistory,
  IconHome,
  IconId,
  IconStethoscope,
  IconUsers,
} from '@tabler/icons-react';
import type { MyDepartment } from '#areas/departments/services/workspace/access';
import { departmentScreensFor } from '#areas/departments/vocabulary';
import { asText, type Fields, inside } from '#core/kit/answers';
import type { EntryIcon } from '#ui/shell/areaViews';
import type { ShellNavItem } from '#ui/shell/navItems';
import { notifiedPatient, notifiedReferral } from '#ui/shell/notificationRules';

/** Which screen of which department is open. */
export interface DepartmentPlace {
  departmentId?: string;
  screen?: string;
}

/** "dept:ID" is a department, "dept:ID:KEY" one of its screens. */
export const navIdOf = ({ departmentId, screen }: DepartmentPlace): string =>
  ['dept', departmentId, screen].filter(Boolean).join(':');

export function placeOfNav(id: string): DepartmentPlace | undefined {
  const [, departmentId, screen] = /^dept:([^:]+)(?::(.+))?$/.exec(id) ?? [];
  return departmentId ? { departmentId, screen: screen ?? 'overview' } : undefined;
}

/** What waits in the open department, by the key of the screen on which it is answered. */
export type Waiting = Readonly<
  Record<string, { count: number; title: string; critical?: boolean } | undefined>
>;

/** They stand for the screens in a folded sidebar. */
const ICONS: Readonly<Record<string, EntryIcon>> = {
  overview: IconHome,
  patients: IconUsers,
  queue: IconCalendarTime,
  referrals: IconArrowsLeftRight,
  staff: IconId,
  beds: IconBed,
  specialty: IconStethoscope,
  forms: IconForms,
  reports: IconChartBar,
  audit: IconHistory,
  settings: IconAdjustments,
};

/** The person's departments; the screens of the open one stand under it. */
export function departmentEntries(
  departments: readonly MyDepartment[],
  open: string | undefined,
  waiting: Waiting = {},
): ShellNavItem[] {
  return [
    {
      id: 'dashboard',
      label: 'My departments',
      icon: 'dashboard-square-01-dark.svg',
      iconActive: 'dashboard-square-01.svg',
      ungated: true,
    },
    ...departments.flatMap(department => [
      {
        id: navIdOf({ departmentId: department._id }),
        label: department.name,
        icon: '',
        ungated: true,
      },
      ...(department._id === open ? departmentScreensFor(department) : []).map(({ key, label }) => ({
        id: navIdOf({ departmentId: department._id, screen: key }),
        label,
        icon: ICONS[key] ?? '',
        sub: true,
        ungated: true,
        badge: waiting[key]?.count,
        badgeTitle: waiting[key]?.title,
        badgeCritical: waiting[key]?.critical,
      })),
    ]),
  ];
}

/** Where the dashboard begins: where somebody was sent, else in the department that they head or their only one. */
export function firstPlace(
  departments: readonly MyDepartment[],
  { target, tab }: { target?: string; tab?: string },
): (DepartmentPlace & { tab?: string }) | undefined {
  const headed = departments.filter(({ access }) => access.source === 'head_of_department');
  const [own, ...others] = headed.length > 0 ? headed : departments;
  const department = departments.find(({ _id }) => _id === target) ?? (others.length === 0 ? own : undefined);
  if (!department) return undefined;
  const isManager = departmentScreensFor(department).some(({ key }) => key === 'staff');
  return tab === 'access' && isManager
    ? { departmentId: department._id, screen: 'staff', tab }
    : { departmentId: department._id, screen: 'overview' };
}

/** Where notices about a department's people are followed up by whoever runs it: the part of its staff screen. */
const STAFF_PARTS: Readonly<Record<string, string>> = { access: 'access', staff: 'requests' };

/** The screen on which a notice is followed up: a referral in the department that is asked, else in the one that is open. */
export function noticePlace(notice: Fields, departments: readonly MyDepartment[], open?: MyDepartment) {
  const referralId = notifiedReferral(notice);
  const { departmentId, subtype } = inside(notice.data);
  const about = departments.find(({ _id }) => _id === departmentId);
  if (referralId) {
    const department = about ?? open ?? departments[0];
    return department && { departmentId: department._id, screen: 'referrals', asked: { referralId } };
  }
  if (notice.type === 'administrative' && subtype === 'form')
    return about && { departmentId: about._id, screen: 'forms', asked: { requests: 'all' } };
  // A single patient is opened instead.
  if (notice.type !== 'department' || !about || notifiedPatient(notice)) return undefined;
  // The clinic's register has its monthly return beside it.
  if (subtype === 'return') return { departmentId: about._id, screen: 'specialty', asked: {} };
  const view = STAFF_PARTS[asText(subtype)];
  return view && about.access.canManageMembers
    ? { departmentId: about._id, screen: 'staff', asked: { view } }
    : { departmentId: about._id, screen: 'overview', asked: {} };
}
