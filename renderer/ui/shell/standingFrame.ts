import { createContext } from 'react';

/** Whether an entry that was not saved may be shown with all that it holds: research names no patients. */
export const MayNamePeople = createContext<(write: { collection: string }) => boolean>(() => true);

/**
 * A dashboard whose frame stays while its views change. Screens that bring a frame of their own, as those of
 * the administrators do, then only say where they are.
 */
export const StandingFrame = createContext<{ showPlace: (place: readonly string[]) => void } | null>(null);
