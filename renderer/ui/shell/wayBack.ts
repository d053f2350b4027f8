import { useEffect, useEffectEvent } from 'react';

const ways: (() => void)[] = [];

/** What is open inside a view, and how it is left: the view's own entry in the sidebar leads back too. */
export function useWayBack(onBack: (() => void) | undefined): void {
  const back = useEffectEvent(() => onBack?.());
  const isInside = onBack !== undefined;
  useEffect(() => {
    if (!isInside) return;
    const way = () => back();
    ways.push(way);
    return () => {
      ways.splice(ways.indexOf(way), 1);
    };
  }, [isInside]);
}

/** False where nothing is open: the view stands at its beginning. */
export function goBack(): boolean {
  const way = ways.at(-1);
  way?.();
  return way !== undefined;
}
