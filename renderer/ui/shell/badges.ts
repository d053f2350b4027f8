import { useEffect, useState } from 'react';

/** The counts that frames show beside their entries; each belongs to a subsystem that provides it. */
export type BadgeName = 'tasks' | 'formRequests' | 'postmortems' | 'chat';

/** Starts counting, reports every new count, and returns the way to stop. */
export type BadgeSource = (report: (count: number) => void) => () => void;

const sources = new Map<BadgeName, BadgeSource>();
const waiting = new Set<() => void>();

/** A subsystem calls this when it loads; frames already on screen begin to show the count. */
export function provideBadge(name: BadgeName, source: BadgeSource): void {
  sources.set(name, source);
  for (const start of [...waiting]) start();
}

/** The current count, 0 while nobody provides it or while switched off. */
export function useBadgeCount(name: BadgeName, enabled = true): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    if (!enabled) return;
    let stop: (() => void) | undefined;
    const start = () => {
      const source = sources.get(name);
      if (stop || !source) return;
      stop = source(setCount);
    };
    waiting.add(start);
    start();
    return () => {
      waiting.delete(start);
      stop?.();
      setCount(0);
    };
  }, [name, enabled]);
  return count;
}

/** Badge text: nothing at 0, "99+" above 99. */
export function badgeText(count: number | undefined): string {
  if (!count || count < 1) return '';
  return count > 99 ? '99+' : String(count);
}
