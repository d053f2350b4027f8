import { createContext } from 'react';

/**
 * A dashboard whose frame stays while its views change. Screens that bring a frame of their own, as those of
 * the administrators do, then only say where they are.
 */
export const StandingFrame = createContext<{ showPlace: (place: readonly string[]) => void } | null>(null);
