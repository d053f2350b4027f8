import { useEffect, useState } from 'react';

/** The counts that frames show beside their entries; each belongs to a subsystem that provides it. */
export type BadgeName =
  | 'tasks'
  | 'formRequests'
  /** Autopsies that wait for an administrator. */
  | 'postmortems'
  /** Autopsies that a doctor has in hand. */
  | 'ownPostmortems'
  | 'chat'
  | 'sharedDocuments';

/** Starts counting, reports every new count, and returns the way to stop. */
export type BadgeSource = (report: (count: number) => void) => () => void;

const sources = new Map<BadgeName, BadgeSource>();
const waiting = new Set<() => void>();

const LATER_MS = 3_000;
let later: Promise<void> | undefined;
/** What the first screen of a page asks for goes first: a connection carries few requests at a time. */
const afterFirstScreen = () => {
  later ??= new Promise(done => setTimeout(done, LATER_MS));
  return later;
};

/** A subsystem calls this when it loads; frames already on screen begin to show the count. */
export function provideBadge(name: BadgeName, source: BadgeSource): void {
  sources.set(name, source);
  for (const start of [...waiting]) start();
}

/** The current count, 0 while nobody provides it or while switched off. A new `refreshKey` counts anew. */
export function useBadgeCount(name: BadgeName, enabled = true, refreshKey?: unknown): number {
  const [count, setCount] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key only starts the counting anew
  useEffect(() => {
    if (!enabled) return;
    let isShown = true;
    let stop: (() => void) | undefined;
    const start = () => {
      const source = sources.get(name);
      if (stop || !source) return;
      stop = source(setCount);
    };
    void afterFirstScreen().then(() => {
      if (!isShown) return;
      waiting.add(start);
      start();
    });
    return () => {
      isShown = false;
      waiting.delete(start);
      stop?.();
    };
  }, [name, enabled, refreshKey]);
  return enabled ? count : 0;
}

/** Badge text: nothing at 0, "99+" above 99. */
export function badgeText(count: number | undefined): string {
  if (!count || count < 1) return '';
  return count > 99 ? '99+' : String(count);
}
