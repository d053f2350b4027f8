import { useEffect, useRef } from 'react';

/** Tells the list of sections how high the patient's bar above it is, so that it stays below while both stick. */
export function useBarHeight() {
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const bar = body.current?.previousElementSibling;
    if (!bar) return;
    const observer = new ResizeObserver(() =>
      body.current?.style.setProperty('--pd-bar', `${bar.getBoundingClientRect().height}px`),
    );
    observer.observe(bar);
    return () => observer.disconnect();
  }, []);
  return body;
}
