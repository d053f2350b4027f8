import { useEffect, useRef } from 'react';
import { listen, type WindowEventName, type WindowEvents } from '#core/events/windowEvents';

/** Listens to an event of this page for as long as the component is on screen; always calls the newest listener. */
export function useAppEvent<Name extends WindowEventName>(
  name: Name,
  heard: (detail: WindowEvents[Name]) => void,
): void {
  const latest = useRef(heard);
  useEffect(() => {
    latest.current = heard;
  });
  useEffect(() => listen(name, detail => latest.current(detail)), [name]);
}
