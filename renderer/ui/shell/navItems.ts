import type { EntryIcon } from './areaViews';
import type { ViewName } from './views';

/** One entry of a dashboard's sidebar; with `ViewName`, a mistyped identifier does not compile. */
export interface ShellNavItem<Id extends string = string> {
  /** Page identifier: reported on selection, checked for access, and looked up for its facility feature. */
  id: Id;
  label: string;
  icon: EntryIcon;
  iconActive?: EntryIcon;
  hidden?: boolean;
  /** Shown without the screen check. */
  ungated?: boolean;
  /** Indented under the entry above it. */
  sub?: boolean;
  taskBadge?: boolean;
  badge?: number;
  badgeTitle?: string;
  /** Somebody is in danger while it waits. */
  badgeCritical?: boolean;
}

const adminEntries: ShellNavItem<ViewName>[] = [];

/** The administrators' sidebar. Their screens bring its frame themselves, and their dashboard the entries. */
export const ADMIN_NAV_ITEMS: readonly ShellNavItem<ViewName>[] = adminEntries;
export const provideAdminEntries = (entries: readonly ShellNavItem<ViewName>[]): void => {
  adminEntries.splice(0, adminEntries.length, ...entries);
};
