import { useEffect, useRef } from 'react';

/** Tells what sticks below the patient's bar how high that is: names and allergies may need several lines. */
export function useBarHeight<Element extends HTMLElement = HTMLDivElement>() {
  const body = useRef<Element>(null);
  useEffect(() => {
    const bar = body.current?.parentElement?.querySelector('.pt-bar');
    if (!bar) return;
    const observer = new ResizeObserver(() =>
      // The bar covers the padding above it.
      body.current?.style.setProperty('--pd-bar', `${bar.getBoundingClientRect().height - 20}px`),
    );
    observer.observe(bar);
    return () => observer.disconnect();
  }, []);
  return body;
}
