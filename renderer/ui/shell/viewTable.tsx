import { type ComponentType, type ReactNode, useLayoutEffect } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { mainPart, scrollBack } from '../data/scrolled';
import type {
  AboveViews,
  AboveViewsProps,
  AreaFile,
  AreaView,
  DashboardName,
  ViewContext,
} from './areaViews';
import type { ShellNavItem } from './navItems';
import type { ViewHabits } from './navigation';
import { type ScreenProps, screen } from './screen';
import type { Navigate, ViewName } from './views';

export interface ViewRow extends ViewHabits {
  draw: (props: ScreenProps, context: ViewContext) => ReactNode;
}

/** Views by their identifier, as `onNavigate` names them. */
export type ViewTable = Readonly<Partial<Record<ViewName, ViewRow>>>;

/** Each place begins at its top. Before the screen itself: a list that is opened again then goes back to where it was. */
function FromTheTop() {
  useLayoutEffect(() => {
    scrollBack(mainPart(), 0);
  }, []);
  return null;
}

/** A view as the dashboards draw it. */
export function view<P extends ScreenProps>(
  Screen: ComponentType<P>,
  { props: more, fresh, ...habits }: Pick<AreaView<P>, 'props' | 'fresh' | keyof ViewHabits> = {},
): ViewRow {
  return {
    ...habits,
    draw: (props, context) => {
      const { view, visits } = context.navigation;
      const place = `${visits[view] ?? 0} ${fresh?.(context) ?? ''}`;
      return (
        <>
          <FromTheTop key={`${view}: ${place}`} />
          <Screen key={place} {...({ ...props, ...more?.(context) } as P)} />
        </>
      );
    },
  };
}

/** What a dashboard puts around its views. */
export interface AroundViewsProps {
  user: StoredSessionUser;
  view: ViewName;
  onNavigate: Navigate;
  children?: ReactNode;
}

interface Above extends Pick<AboveViews, 'offered'> {
  Shown: ComponentType<AboveViewsProps>;
}

/** Everything that areas give to one dashboard. */
export interface DashboardViews {
  table: ViewTable;
  /** The sidebar; an entry leads to the view of its identifier. */
  entries: ShellNavItem<ViewName>[];
  above: Above[];
}

/**
 * The views of a dashboard from the areas' `views.ts`. Its own file lists the names in the sidebar in their order;
 * entries that it does not name follow at the end.
 */
export function dashboardViews(
  dashboard: DashboardName,
  files: Record<string, AreaFile>,
  order: readonly ViewName[],
): DashboardViews {
  const table: Partial<Record<ViewName, ViewRow>> = {};
  const entries: ShellNavItem<ViewName>[] = [];
  const above: Above[] = [];
  const givenBy = new Map<string, string>();
  // Rules are also read where nothing is drawn.
  const loadEarly = ({ load }: { load: () => Promise<unknown> }) => {
    if (typeof document !== 'undefined') load().catch(() => {});
  };
  for (const [file, area] of Object.entries(files)) {
    for (const [name, row] of Object.entries(area.views) as [ViewName, AreaView<ScreenProps>][]) {
      if (!row.for.includes(dashboard)) continue;
      const other = givenBy.get(name);
      if (other)
        console.error(`The view "${name}" is given by ${other} and ${file}: nobody sees the first one.`);
      givenBy.set(name, file);
      const own = { ...row, ...row.but?.[dashboard] };
      const { label, icon = '', iconActive, taskBadge, ungated, open, early, ...more } = own;
      if (label) entries.push({ id: name, label, icon, iconActive, taskBadge, ungated });
      if (!open) continue;
      const Screen = screen(open);
      table[name] = view(Screen, more);
      if (early) loadEarly(Screen);
    }
    if (!area.above?.for.includes(dashboard)) continue;
    const Shown = screen(area.above.open);
    above.push({ offered: area.above.offered, Shown });
    // What comes above a page that stands there already would push it down.
    loadEarly(Shown);
  }
  for (const name of order) {
    if (!entries.some(({ id }) => id === name))
      console.error(`The sidebar of "${dashboard}" lists "${name}", and no area gives it that entry.`);
  }
  const placeOf = ({ id }: ShellNavItem<ViewName>) => (order.includes(id) ? order.indexOf(id) : order.length);
  return { table, entries: entries.sort((one, other) => placeOf(one) - placeOf(other)), above };
}
