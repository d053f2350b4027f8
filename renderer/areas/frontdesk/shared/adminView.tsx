import type { ComponentType, ReactNode } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { ScreenProps } from '#ui/shell/screen';
import { type AdminNavigation, backViewOf, optionsOf } from './adminNavigationRules';

/** What a view may ask of the page around it, besides the props that every screen gets. */
export interface AdminViewContext {
  navigation: AdminNavigation;
  onNavigate: ScreenProps['onNavigate'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

export type DrawView = (props: ScreenProps, context: AdminViewContext) => ReactNode;

/**
 * A view of the table: its screen, what it gets besides the usual props, and what makes it start afresh.
 */
export function view<P extends ScreenProps>(
  Screen: ComponentType<P>,
  more?: (context: AdminViewContext) => Omit<P, keyof ScreenProps>,
  freshFor?: (context: AdminViewContext) => unknown,
): DrawView {
  return (props, context) => (
    <Screen key={String(freshFor?.(context) ?? '')} {...({ ...props, ...more?.(context) } as P)} />
  );
}

export const given = (context: AdminViewContext, name: string) => optionsOf(context.navigation, name);
export const initialOptions = (name: string) => (context: AdminViewContext) => ({
  initialOptions: given(context, name),
});
export const visits = (name: string) => (context: AdminViewContext) => context.navigation.visits[name];
export const backPage = ({ navigation }: AdminViewContext) => backViewOf(navigation);

/** Views by their identifier, as `onNavigate` names them. */
export type AdminViews = Readonly<Record<string, DrawView>>;
