import { useEffect, useRef } from 'react';

/** Listens to a window event for as long as the component is on screen; always calls the newest listener. */
export function useWindowEvent<Detail = Record<string, string>>(
  name: string,
  listener: (event: CustomEvent<Detail | undefined>) => void,
): void {
  const latest = useRef(listener);
  useEffect(() => {
    latest.current = listener;
  });
  useEffect(() => {
    const listen = (event: Event) => latest.current(event as CustomEvent<Detail | undefined>);
    window.addEventListener(name, listen);
    return () => window.removeEventListener(name, listen);
  }, [name]);
}
