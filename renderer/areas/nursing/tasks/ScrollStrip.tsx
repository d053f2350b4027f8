/*
 * Keeps its children in one scrolling line and draws an arrow on a side only while scrollEdgeState
 * reports that side as open. Scrolling and resizing both end in look, which reads the strip
 * element and stores the two edges. An arrow scrolls that same element, so its press comes back
 * through onScroll and may remove the arrow.
 */
import { ActionIcon } from '@mantine/core';
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { scrollEdgeState, scrollStepPx } from '#ui/dialogs/scrollEdges';

/** Filters in one line, with arrows where there are more than fit: under a second line fewer tasks would stand. */
export function ScrollStrip({ children }: { children: ReactNode }) {
  const strip = useRef<HTMLDivElement>(null);
  const [edges, setEdges] = useState({ left: false, right: false });
  const look = useCallback(() => setEdges(scrollEdgeState(strip.current)), []);
  useEffect(() => {
    if (!strip.current) return;
    const observer = new ResizeObserver(look);
    // A child that grows changes what overflows without resizing the strip itself, so the children
    // are observed beside it.
    for (const box of [strip.current, ...strip.current.children]) observer.observe(box);
    return () => observer.disconnect();
  }, [look]);
  const arrow = (label: string, direction: -1 | 1) => (
    <ActionIcon
      variant="default"
      size="sm"
      aria-label={label}
      onClick={() =>
        strip.current?.scrollBy({ left: scrollStepPx(strip.current, direction), behavior: 'smooth' })
      }
    >
      {direction < 0 ? <IconChevronLeft size={14} /> : <IconChevronRight size={14} />}
    </ActionIcon>
  );
  return (
    <div className="nt-strip">
      {edges.left && arrow('Show earlier filters', -1)}
      <div ref={strip} onScroll={look}>
        {children}
      </div>
      {edges.right && arrow('Show more filters', 1)}
    </div>
  );
}
