/*
 * Turns wheel events on a box into an eased sideways scroll, each event moving a target towards
 * which an animation runs.
 */
import { type RefObject, useEffect } from 'react';

const STEP = 0.35;
const DURATION_MS = 500;

/**
 * Lets the mouse wheel move a wide schedule sideways, softly. At either end the page scrolls on, or nobody
 * could wheel past it.
 */
export function useSidewaysWheel(box: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = box.current;
    if (!element) return;
    // Where the running slide will end, undefined at rest. Quick turns add to it: two of 100 aim
    // at 35 and then 70 pixels.
    let target: number | undefined;
    let frame = 0;

    const slide = (to: number) => {
      cancelAnimationFrame(frame);
      const from = element.scrollLeft;
      const began = performance.now();
      const draw = (now: number) => {
        const part = Math.min(1, (now - began) / DURATION_MS);
        // Fast at first, then slowing: halfway through the time, 87.5% of the way is done.
        element.scrollLeft = from + (to - from) * (1 - (1 - part) ** 3);
        if (part < 1) frame = requestAnimationFrame(draw);
        else target = undefined;
      };
      frame = requestAnimationFrame(draw);
    };
    const onWheel = (event: WheelEvent) => {
      const room = element.scrollWidth - element.clientWidth;
      // With nothing to scroll, or with Ctrl held for zooming, the browser keeps the event.
      if (room <= 0 || event.ctrlKey) return;
      const { deltaX, deltaY } = event;
      const movement = Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY;
      const before = target ?? element.scrollLeft;
      const next = Math.min(room, Math.max(0, before + STEP * movement));
      if (Math.abs(next - before) < 1) return;
      event.preventDefault();
      target = next;
      slide(next);
    };
    // Must not be passive, or preventDefault would have no effect and the page would scroll too.
    element.addEventListener('wheel', onWheel, { passive: false });
    return () => {
      cancelAnimationFrame(frame);
      element.removeEventListener('wheel', onWheel);
    };
  }, [box]);
}
