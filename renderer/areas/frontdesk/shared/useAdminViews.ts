import { startTransition, useEffect, useRef, useState } from 'react';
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
  const shown = useRef(new Set<string>());
  useEffect(() => {
    shown.current.add(state.view);
  }, [state.view]);

  const navigate = (view: string, options?: ViewOptions | null) => {
    const enabled = { births: isBirthManagementEnabled(), deaths: isDeathManagementEnabled() };
    latest.current = navigateAdminView(latest.current, view, options, enabled);
    const next: AdminNavigation = latest.current;
    // A transition gives way to every answer that the former view still gets, and begins anew after each.
    if (shown.current.has(next.view)) setState(next);
    // The former view stays until the next one's code is there.
    else startTransition(() => setState(next));
  };

  return { ...state, navigate };
}

export type AdminViewsState = ReturnType<typeof useAdminViews>;
