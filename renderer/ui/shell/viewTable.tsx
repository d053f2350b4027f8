import { type ComponentType, createElement, type ReactNode } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { backViewOf, type HabitsOf, type Navigation, optionsOf, type ViewHabits } from './navigation';
import type { ScreenProps } from './screen';
import type { Navigate, OptionsOf, ViewName } from './views';

/** What a view may ask of the dashboard around it, besides the props that every screen gets. */
export interface ViewContext {
  navigation: Navigation;
  habitsOf: HabitsOf;
  onNavigate: Navigate;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

export interface ViewRow extends ViewHabits {
  draw: (props: ScreenProps, context: ViewContext) => ReactNode;
}

interface ViewRules<P> extends ViewHabits {
  /** What the screen gets besides the props of every screen. */
  props?: (context: ViewContext) => Omit<P, keyof ScreenProps>;
  /** When this changes, the screen starts anew: nothing of the former choice may stay on it. */
  fresh?: (context: ViewContext) => unknown;
}

/** A row of a dashboard's table: `wards: view(inpatientScreens.wards, { props: initialOptions('wards') })`. */
export function view<P extends ScreenProps>(
  Screen: ComponentType<P>,
  { props: more, fresh, ...habits }: ViewRules<P> = {},
): ViewRow {
  return {
    ...habits,
    draw: (props, context) => (
      <Screen key={String(fresh?.(context) ?? '')} {...({ ...props, ...more?.(context) } as P)} />
    ),
  };
}

/** Views by their identifier, as `onNavigate` names them. */
export type ViewTable = Readonly<Partial<Record<ViewName, ViewRow>>>;

/** What the last call asked of a view. */
export const given = <Name extends ViewName>({ navigation, habitsOf }: ViewContext, name: Name) =>
  optionsOf(navigation, name, habitsOf) as Partial<OptionsOf<Name>> | null;
export const initialOptions =
  <Name extends ViewName>(name: Name) =>
  (context: ViewContext) => ({ initialOptions: given(context, name) });
export const visits = (name: ViewName) => (context: ViewContext) => context.navigation.visits[name];
export const backPage = ({ navigation }: ViewContext): ViewName => backViewOf(navigation);

/** What stands around all views of a role gets: alerts, notices and data that several of them share. */
export interface AroundViewsProps {
  user: StoredSessionUser;
  view: ViewName;
  onNavigate: Navigate;
  children?: ReactNode;
}

/** What an area's `adminViews.tsx`, `doctorViews.tsx` … may export. */
export interface AreaViews {
  views: ViewTable;
  around?: ComponentType<AroundViewsProps>;
}

/** One dashboard's own views with those that the areas add by a file of their own. */
export function joinViews(own: ViewTable, added: Record<string, AreaViews>): ViewTable {
  const givenBy = new Map<string, string>();
  for (const [file, { views }] of Object.entries(added)) {
    for (const name of Object.keys(views)) {
      const other = givenBy.get(name);
      if (other)
        console.error(`The view "${name}" is given by ${other} and ${file}: nobody sees the first one.`);
      givenBy.set(name, file);
    }
  }
  return Object.assign({}, own, ...Object.values(added).map(area => area.views));
}

/** Everything that areas put around a role's views, one inside the other. */
export function joinAround(added: Record<string, AreaViews>): ComponentType<AroundViewsProps> {
  const layers = Object.values(added).flatMap(area => area.around ?? []);
  return ({ children, ...props }) =>
    layers.reduceRight<ReactNode>((inside, Layer) => createElement(Layer, props, inside), children);
}
