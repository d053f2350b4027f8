import type { Icon } from '@tabler/icons-react';
import type { ComponentType } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { backViewOf, type HabitsOf, type Navigation, optionsOf, type ViewHabits } from './navigation';
import type { ScreenProps } from './screen';
import type { Navigate, OptionsOf, ViewName } from './views';

export type DashboardName =
  | 'admin'
  | 'catering'
  | 'department'
  | 'doctor'
  | 'laboratory'
  | 'maintenance'
  | 'nurse'
  | 'pharmacy'
  | 'radiology'
  | 'research';

/** One of Tabler's, or the name of a picture file of the kit; with an empty one the first letters of the name. */
export type EntryIcon = Icon | string;

/** What a view may ask of the dashboard around it, besides the props that every screen gets. */
export interface ViewContext {
  navigation: Navigation;
  habitsOf: HabitsOf;
  onNavigate: Navigate;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

interface ShownView<P> extends ViewHabits {
  /** Its entry in the sidebar; without one, other screens lead to the view. */
  label?: string;
  icon?: EntryIcon;
  iconActive?: EntryIcon;
  /** The entry counts the person's new tasks. */
  taskBadge?: true;
  /** The entry is shown without the right that opens the screen elsewhere. */
  ungated?: true;
  /** Loads the screen when it is first opened. An entry without it leads to a page of its own. */
  open?: () => Promise<ComponentType<P>>;
  /** People begin on it: it is loaded while they are still being signed in. */
  early?: true;
  /** What the screen gets besides the props of every screen. */
  props?: (context: ViewContext) => Omit<P, keyof ScreenProps>;
  /** When this changes, the screen starts anew: nothing of the former choice may stay on it. */
  fresh?: (context: ViewContext) => unknown;
}

export interface AreaView<P = never> extends ShownView<P> {
  /** The dashboards that have it. */
  for: readonly DashboardName[];
  /** What some of them have differently: `but: { nurse: { label: 'Beds' } }`. */
  but?: Partial<Record<DashboardName, Partial<ShownView<P>>>>;
}

export type AreaViews = Readonly<Partial<Record<ViewName, AreaView>>>;

/** The screens that an area gives to the dashboards, by the names under which `onNavigate` opens them. */
export const areaViews = <Props extends { [Name in ViewName]?: unknown }>(
  views: {
    [Name in keyof Props]: AreaView<Props[Name]>;
  },
) => views as AreaViews;

export interface AboveViewsProps {
  user: StoredSessionUser;
  onNavigate: Navigate;
}

/** What reaches people on every view, such as alerts. */
export interface AboveViews {
  for: readonly DashboardName[];
  offered?: () => boolean;
  open: () => Promise<ComponentType<AboveViewsProps>>;
}

/** What an area's `views.ts` exports; every dashboard finds it by its being there. */
export interface AreaFile {
  views: AreaViews;
  above?: AboveViews;
}

/** What the last call asked of a view. */
export const given = <Name extends ViewName>({ navigation, habitsOf }: ViewContext, name: Name) =>
  optionsOf(navigation, name, habitsOf) as Partial<OptionsOf<Name>> | null;
export const initialOptions =
  <Name extends ViewName>(name: Name) =>
  (context: ViewContext) => ({ initialOptions: given(context, name) });
export const backPage = ({ navigation }: ViewContext): ViewName => backViewOf(navigation);
