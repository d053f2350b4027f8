import { useEffect, useRef } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { hasUnsaved } from '../dialogs/unsaved';
import { PageErrorBoundary } from './PageErrorBoundary';
import { Awaited, type ScreenProps } from './screen';
import type { ViewsState } from './useViews';

interface ViewSwitchProps {
  user: StoredSessionUser;
  /** From `useViews`, in the dashboard's root. */
  views: ViewsState;
  onLogout: ScreenProps['onLogout'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
  /** Where the root has more to do at each navigation than to show the view. */
  onNavigate?: ScreenProps['onNavigate'];
}

/** The view that somebody has chosen; one that the dashboard does not have is its home view. */
export function ViewSwitch({ user, views, onLogout, onUserUpdate, ...props }: ViewSwitchProps) {
  const { table, home, habitsOf, navigation } = views;
  const onNavigate = props.onNavigate ?? views.navigate;
  const asked = table[navigation.view];
  const shown = useRef<typeof asked>(undefined);
  // Whoever is in the middle of an entry finishes it, though an administrator has switched its module off meanwhile.
  const isOffered = asked?.offered?.() !== false || (asked === shown.current && hasUnsaved());
  const row = asked && isOffered ? asked : table[home];
  useEffect(() => {
    shown.current = row;
  }, [row]);
  return (
    <PageErrorBoundary view={navigation.view} isHome={row === table[home]} onHome={() => onNavigate(home)}>
      <Awaited fallback={null}>
        {row?.draw({ user, onNavigate, onLogout }, { navigation, habitsOf, onNavigate, onUserUpdate })}
      </Awaited>
    </PageErrorBoundary>
  );
}
