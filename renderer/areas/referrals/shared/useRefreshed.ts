import { useEffect, useRef } from 'react';

/** Loads anew when something else of the same case has changed; what is being typed or chosen stays as it is. */
export function useRefreshed({ reload }: { reload: () => Promise<void> }, refreshKey: unknown): void {
  const seen = useRef(refreshKey);
  useEffect(() => {
    if (seen.current === refreshKey) return;
    seen.current = refreshKey;
    void reload();
  }, [refreshKey, reload]);
}
