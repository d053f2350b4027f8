import { useEffect, useRef } from 'react';

/** Nobody types so fast; a scanner sends a code within a few hundredths of a second. */
const FAST_MS = 40;
const SHORTEST = 6;

/**
 * Tells a scan from typing while a form is open: a scanner types like a keyboard, into whatever has the focus, and ends
 * with Enter. `begin` is called before each first key, to remember what stood there; `onScan` has to put it back.
 */
export function useScans(begin: () => void, onScan: (code: string) => void): void {
  const latest = useRef({ begin, onScan });
  useEffect(() => {
    latest.current = { begin, onScan };
  });
  useEffect(() => {
    let code = '';
    let last = 0;
    const take = (event: KeyboardEvent) => {
      const isFast = event.timeStamp - last < FAST_MS;
      if (event.key === 'Enter' && isFast && code.length >= SHORTEST) {
        event.preventDefault();
        event.stopPropagation();
        latest.current.onScan(code);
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
