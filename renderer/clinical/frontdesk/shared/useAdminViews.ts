import { startTransition, useRef, useState } from 'react';
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import {
  type AdminNavigation,
  firstNavigation,
  navigateAdminView,
  type ViewOptions,
} from './adminNavigationRules';

/** Which administrators' view is on screen, with what, and where a toggle leads back to. */
export function useAdminViews(first = 'dashboard') {
  const [state, setState] = useState(() => firstNavigation(first));
  // Two calls in one event must build on each other, though nothing has been drawn between them.
  const latest = useRef(state);

  const navigate = (view: string, options?: ViewOptions | null) => {
    const enabled = { births: isBirthManagementEnabled(), deaths: isDeathManagementEnabled() };
    latest.current = navigateAdminView(latest.current, view, options, enabled);
    const next: AdminNavigation = latest.current;
    // The former view stays until the next one's code is there.
    startTransition(() => setState(next));
  };

  return { ...state, navigate };
}

export type AdminViewsState = ReturnType<typeof useAdminViews>;
