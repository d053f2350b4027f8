import { type ContextType, createContext, useMemo, useState } from 'react';
import type { Navigation } from './navigation';
import type { ViewName } from './views';

/** Whether an entry that was not saved may be shown with all that it holds: research names no patients. */
export const MayNamePeople = createContext<(write: { collection: string }) => boolean>(() => true);

/** What a screen's own frame would show of it, besides the breadcrumb. */
export interface ScreenPlace {
  activePage: string;
  className?: string;
  backPage?: ViewName;
}

/**
 * A dashboard whose frame stays while its views change. Screens that bring a frame of their own, as those of
 * the administrators do, then only say where they are.
 */
export const StandingFrame = createContext<{
  showPlace: (breadcrumb: readonly string[], place?: ScreenPlace) => void;
} | null>(null);

/** Where the screen says that it is, until another one has really taken its place. */
export function useStandingPlace(navigation: Navigation) {
  const [shown, show] = useState<{ of: Navigation; breadcrumb: readonly string[] }>();
  // Another one for each call of a view: a screen that stays says its place anew.
  const standing = useMemo<ContextType<typeof StandingFrame>>(
    () => ({ showPlace: breadcrumb => show({ of: navigation, breadcrumb }) }),
    [navigation],
  );
  return { standing, place: shown?.of === navigation ? shown.breadcrumb : [] };
}
