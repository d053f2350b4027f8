import { createContext } from 'react';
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
