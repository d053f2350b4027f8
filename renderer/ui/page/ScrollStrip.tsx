/*
 * Draws a row that scrolls sideways, with an arrow at each end that still hides something.
 * Scrolling and changes of size both lead to one measurement, which decides on the arrows. A mouse
 * drag goes from press through moves to the click the browser sends at the end, and that click is
 * stopped before a choice hears it.
 */
import { ActionIcon } from '@mantine/core';
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import {
  type ComponentProps,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { scrollEdgeState, scrollStepPx } from '../dialogs/scrollEdges';
import './scroll-strip.css';

interface ScrollStripProps extends Omit<ComponentProps<'div'>, 'ref'> {
  /** What lies there: "filters" gives "Earlier filters" and "More filters". */
  what: string;
  /**
   * For a caller that needs the scrolling element itself; without it the component uses a ref of
   * its own.
   */
  strip?: RefObject<HTMLDivElement | null>;
}

const DRAG = 4;

/** One line of choices, with arrows where there are more than fit. It also moves by being dragged, which chooses nothing. */
export function ScrollStrip({ what, strip: given, className = '', children, ...rest }: ScrollStripProps) {
  const own = useRef<HTMLDivElement>(null);
  const strip = given ?? own;
  // A ref, since no change during a drag needs drawing.
  const drag = useRef({ from: 0, scroll: 0, held: false, moved: false });
  const [edges, setEdges] = useState({ left: false, right: false });
  const look = useCallback(() => setEdges(scrollEdgeState(strip.current)), [strip]);
  useEffect(() => {
    if (!strip.current) return;
    const observer = new ResizeObserver(look);
    // The children are watched too: a choice can grow while the strip's own box keeps its size.
    // The observer also reports once at the start, which sets the first arrows.
    for (const box of [strip.current, ...strip.current.children]) observer.observe(box);
    return () => observer.disconnect();
  }, [look, strip]);

  const grab = ({ pointerType, clientX, currentTarget }: PointerEvent<HTMLDivElement>) => {
    // Touch and pen leave this false, so their moves are not handled here.
    const held = pointerType === 'mouse';
    drag.current = { from: clientX, scroll: currentTarget.scrollLeft, held, moved: false };
  };
  const pull = (event: PointerEvent<HTMLDivElement>) => {
    const { held, from, scroll } = drag.current;
    // No release is listened for, so held outlives it; a move with no button down must not scroll.
    if (!held || event.buttons === 0) return;
    const way = event.clientX - from;
    // Once past 4px it stays a drag, even when the pointer comes back to where it began. Pressed
    // at 20 with scrollLeft 100, a move to 60 gives 100 - 40 = 60.
    if (Math.abs(way) > DRAG) drag.current.moved = true;
    if (drag.current.moved) event.currentTarget.scrollLeft = scroll - way;
  };
  const arrow = (label: string, direction: -1 | 1) => (
    <ActionIcon
      variant="default"
      size="sm"
      aria-label={label}
      // The choices themselves are reached by the keyboard, and come into sight then.
      tabIndex={-1}
      onClick={() =>
        strip.current?.scrollBy({ left: scrollStepPx(strip.current, direction), behavior: 'smooth' })
      }
    >
      {direction < 0 ? <IconChevronLeft size={14} /> : <IconChevronRight size={14} />}
    </ActionIcon>
  );
  return (
    <div className="scroll-strip">
      {edges.left && arrow(`Earlier ${what}`, -1)}
      <div
        {...rest}
        ref={strip}
        className={className}
        onScroll={look}
        onPointerDown={grab}
        onPointerMove={pull}
        onClickCapture={event => {
          // A key is no drag, whatever the pointer did before.
          if (drag.current.moved && event.detail > 0) {
            event.stopPropagation();
            event.preventDefault();
          }
          drag.current.moved = false;
        }}
      >
        {children}
      </div>
      {edges.right && arrow(`More ${what}`, 1)}
    </div>
  );
}
