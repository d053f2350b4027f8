import { useCallback, useState } from 'react';

/** Where a frame remembers that its sidebar is folded; the two kinds of frame keep different words. */
export interface SidebarMemory {
  key: string;
  folded: string;
  open: string;
}

function readFolded(memory: SidebarMemory | null): boolean {
  try {
    return memory !== null && localStorage.getItem(memory.key) === memory.folded;
  } catch {
    return false;
  }
}

/** The folded state of a sidebar, kept on this device; without a memory it never folds. */
export function useSidebarState(memory: SidebarMemory | null) {
  const [folded, setFolded] = useState(() => readFolded(memory));
  // From the first turn on: a restored folded sidebar must not fold itself before everybody's eyes.
  const [animated, setAnimated] = useState(false);

  const toggle = useCallback(() => {
    if (!memory) return;
    const next = !folded;
    setFolded(next);
    setAnimated(true);
    try {
      localStorage.setItem(memory.key, next ? memory.folded : memory.open);
    } catch {
      // The choice then lasts as long as the frame.
    }
    // Charts and tables measure themselves again once the sidebar has moved.
    setTimeout(() => window.dispatchEvent(new Event('resize')), 310);
  }, [folded, memory]);

  return { folded: memory !== null && folded, animated, toggle };
}
