import { startTransition, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { hasUnsaved, mayLeave } from '../dialogs/unsaved';
import { firstNavigation, type HabitsOf, navigateView, startAfresh } from './navigation';
import type { Navigate, ViewName } from './views';
import type { ViewTable } from './viewTable';

/** Which view of a dashboard is on screen, with what, and where it leads back to. */
export function useViews(table: ViewTable, first: ViewName = 'dashboard') {
  const habitsOf = useCallback<HabitsOf>(name => table[name as ViewName] ?? {}, [table]);
  const [navigation, setNavigation] = useState(() => firstNavigation(first));
  // Two calls in one event must build on each other, though nothing has been drawn between them.
  const latest = useRef(navigation);
  const shown = useRef(new Set<string>());
  useEffect(() => {
    shown.current.add(navigation.view);
  }, [navigation.view]);

  const navigate = useCallback<Navigate>(
    (view, options) => {
      const go = () => {
        latest.current = navigateView(latest.current, view, options as Fields | null | undefined, habitsOf);
        const next = latest.current;
        // A transition gives way to every answer that the former view still gets, and begins anew after each.
        if (shown.current.has(next.view)) setNavigation(next);
        // The former view stays until the next one's code is there.
        else startTransition(() => setNavigation(next));
      };
      if (!hasUnsaved()) return go();
      void mayLeave().then(agreed => {
        if (!agreed) return;
        // What somebody has agreed to discard is gone also where they stay: in the entry of the sidebar that they are in.
        if (hasUnsaved()) latest.current = startAfresh(latest.current);
        go();
      });
    },
    [habitsOf],
  );

  /** Where nothing else is to be shown. */
  const home = table.dashboard ? 'dashboard' : first;
  return useMemo(
    () => ({ table, home, habitsOf, navigation, navigate }),
    [table, home, habitsOf, navigation, navigate],
  );
}

export type ViewsState = ReturnType<typeof useViews>;
