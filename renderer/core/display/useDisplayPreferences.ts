import { useSyncExternalStore } from 'react';
import { type DisplayPreferences, displayPreferences, watchDisplayPreferences } from './preferences';

/**
 * Draws a component anew when the person chooses other units or dates. `useLoaded` does it already; only what
 * remembers texts (`memo`, `useMemo`) needs this, among its dependencies.
 */
export const useDisplayPreferences = (): DisplayPreferences =>
  useSyncExternalStore(watchDisplayPreferences, displayPreferences);
