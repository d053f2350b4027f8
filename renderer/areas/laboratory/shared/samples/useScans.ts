import { useEffect, useRef } from 'react';

/** Nobody types so fast; a scanner sends a code within a few hundredths of a second. */
const FAST_MS = 40;
const SHORTEST = 6;

/**
 * Tells a scan from typing while a form is open: a scanner types like a keyboard, into whatever has the focus, and ends
 * with Enter. `begin` is called before each first key, to remember what stood there; `onScan` has to put it back.
 * A slow scanner, or a code typed by hand, is known by `isCode`: then the code is all that stands in its field.
 */
export function useScans(
  begin: () => void,
  onScan: (code: string, isSlow: boolean) => void,
  isCode: (typed: string) => boolean,
): void {
  const latest = useRef({ begin, onScan, isCode });
  useEffect(() => {
    latest.current = { begin, onScan, isCode };
  });
  useEffect(() => {
    let code = '';
    let last = 0;
    const take = (event: KeyboardEvent) => {
      const isFast = event.timeStamp - last < FAST_MS;
      const isScan = isFast && code.length >= SHORTEST;
      const typed = event.target instanceof HTMLInputElement ? event.target.value.trim() : '';
      if (event.key === 'Enter' && (isScan || (typed.length >= SHORTEST && latest.current.isCode(typed)))) {
        event.preventDefault();
        event.stopPropagation();
        latest.current.onScan(isScan ? code : typed, !isScan);
        code = '';
      } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
        if (!isFast) {
          code = '';
          latest.current.begin();
        }
        code += event.key;
        last = event.timeStamp;
      }
    };
    window.addEventListener('keydown', take, { capture: true });
    return () => window.removeEventListener('keydown', take, { capture: true });
  }, []);
}
