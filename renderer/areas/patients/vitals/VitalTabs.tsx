import { ActionIcon } from '@mantine/core';
import { IconChevronLeft, IconChevronRight, IconCircleCheckFilled } from '@tabler/icons-react';
import { type KeyboardEvent, type PointerEvent, useCallback, useEffect, useRef, useState } from 'react';
import { scrollEdgeState, scrollStepPx } from '#ui/dialogs/scrollEdges';
import type { LastVitals } from './useLastVitals';
import { type EntryType, enteredText, VITAL_KINDS, type VitalsDraft } from './vitalsEntryRules';

interface VitalTabsProps {
  draft: VitalsDraft;
  last: LastVitals;
  saved: readonly EntryType[];
  active: EntryType;
  /** `isPicked`: chosen with a press, and not passed by with the arrows. */
  onChoose: (type: EntryType, isPicked: boolean) => void;
}

const DRAG = 4;

/** The seven vitals, each with what was entered; the strip scrolls by its arrows and by dragging. */
export function VitalTabs({ draft, last, saved, active, onChoose }: VitalTabsProps) {
  const strip = useRef<HTMLDivElement>(null);
  const drag = useRef({ from: 0, scroll: 0, held: false, moved: false });
  const [edges, setEdges] = useState({ left: false, right: false });

  const look = useCallback(() => setEdges(scrollEdgeState(strip.current)), []);
  useEffect(() => {
    if (!strip.current) return;
    const observer = new ResizeObserver(look);
    observer.observe(strip.current);
    return () => observer.disconnect();
  }, [look]);
  useEffect(() => {
    strip.current?.querySelector(`[data-vital="${active}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [active]);

  const scroll = (direction: -1 | 1) =>
    strip.current?.scrollBy({ left: scrollStepPx(strip.current, direction), behavior: 'smooth' });
  const grab = (event: PointerEvent<HTMLDivElement>) => {
    if (event.pointerType !== 'mouse') return;
    drag.current = {
      from: event.clientX,
      scroll: event.currentTarget.scrollLeft,
      held: true,
      moved: false,
    };
  };
  const pull = (event: PointerEvent<HTMLDivElement>) => {
    const { held, from, scroll: start } = drag.current;
    if (!held || event.buttons === 0) return;
    const way = event.clientX - from;
    if (Math.abs(way) > DRAG) drag.current.moved = true;
    if (drag.current.moved) event.currentTarget.scrollLeft = start - way;
  };
  const step = (event: KeyboardEvent) => {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!by) return;
    const place = VITAL_KINDS.findIndex(kind => kind.type === active);
    const next = VITAL_KINDS.at((place + by) % VITAL_KINDS.length)!;
    onChoose(next.type, false);
    strip.current?.querySelector<HTMLElement>(`[data-vital="${next.type}"]`)?.focus();
  };
  const choose = (type: EntryType) => {
    if (!drag.current.moved) onChoose(type, true);
    drag.current.moved = false;
  };

  return (
    <div className="ve-tabs">
      {edges.left && (
        <ActionIcon variant="default" aria-label="Earlier vitals" onClick={() => scroll(-1)} tabIndex={-1}>
          <IconChevronLeft size={16} />
        </ActionIcon>
      )}
      <div
        ref={strip}
        className="ve-strip"
        role="tablist"
        aria-label="Vital signs"
        onScroll={look}
        onPointerDown={grab}
        onPointerMove={pull}
        onKeyDown={step}
      >
        {VITAL_KINDS.map(({ type, tab }) => {
          const entered = enteredText(draft, type);
          const isSaved = !entered && saved.includes(type);
          return (
            <button
              key={type}
              type="button"
              role="tab"
              id={`ve-tab-${type}`}
              aria-controls="ve-panel"
              aria-selected={type === active}
              tabIndex={type === active ? 0 : -1}
              data-vital={type}
              onClick={() => choose(type)}
            >
              {tab}
              <small data-entered={Boolean(entered) || undefined}>
                {isSaved ? (
                  <>
                    <IconCircleCheckFilled size={12} /> Saved
                  </>
                ) : (
                  entered || '--'
                )}
              </small>
              {last?.[type] && <small className="ve-last">last {last[type]}</small>}
            </button>
          );
        })}
      </div>
      {edges.right && (
        <ActionIcon variant="default" aria-label="More vitals" onClick={() => scroll(1)} tabIndex={-1}>
          <IconChevronRight size={16} />
        </ActionIcon>
      )}
    </div>
  );
}
