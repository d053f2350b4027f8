import { Suspense } from 'react';
import {
  isBirthManagementEnabled,
  isDeathManagementEnabled,
  type StoredSessionUser,
} from '#core/session/sessionStore';
import type { ScreenProps } from '#ui/shell/screen';
import { drawAdminView } from './adminViews';
import { PageErrorBoundary } from './PageErrorBoundary';
import type { AdminViewsState } from './useAdminViews';

interface AdminViewSwitchProps {
  user: StoredSessionUser;
  /** From `useAdminViews`, in the page's root. */
  views: AdminViewsState;
  onLogout: ScreenProps['onLogout'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
  /** Where the root has more to do at each navigation than to show the view. */
  onNavigate?: ScreenProps['onNavigate'];
}

/** The view that an administrator or the front desk has chosen, in either of their two pages. */
export function AdminViewSwitch({ user, views, onLogout, onUserUpdate, onNavigate }: AdminViewSwitchProps) {
  const { navigate, ...navigation } = views;
  const go = onNavigate ?? navigate;
  return (
    <PageErrorBoundary view={navigation.view} onHome={() => go('dashboard')}>
      <Suspense fallback={null}>
        {drawAdminView(
          { user, onNavigate: go, onLogout },
          { navigation, onNavigate: go, onUserUpdate },
          { births: isBirthManagementEnabled(), deaths: isDeathManagementEnabled() },
        )}
      </Suspense>
    </PageErrorBoundary>
  );
}
