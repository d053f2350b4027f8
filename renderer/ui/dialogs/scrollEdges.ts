type Strip = Pick<HTMLElement, 'scrollLeft' | 'clientWidth' | 'scrollWidth'>;

/** Whether more lies to the left and to the right of what a sideways strip shows. */
export function scrollEdgeState(strip: Strip | null | undefined): { left: boolean; right: boolean } {
  if (!strip) return { left: false, right: false };
  return {
    left: strip.scrollLeft > 2,
    right: strip.scrollLeft + strip.clientWidth < strip.scrollWidth - 2,
  };
}

/** How far one click on a strip's arrow scrolls; negative to the left. */
export function scrollStepPx(strip: Pick<HTMLElement, 'clientWidth'>, direction: -1 | 1): number {
  return direction * strip.clientWidth * 0.6;
}
