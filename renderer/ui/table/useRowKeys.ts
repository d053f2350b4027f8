import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';

interface RowKeys {
  count: number;
  body: RefObject<HTMLTableSectionElement | null>;
  /** Brings a row that is not drawn into view. */
  show: (index: number) => void;
  open?: (index: number) => void;
  menu?: (index: number, row: HTMLElement) => void;
}

const steps: Record<string, (at: number, count: number) => number> = {
  ArrowDown: at => at + 1,
  ArrowUp: at => at - 1,
  PageDown: at => at + 10,
  PageUp: at => at - 10,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** One row is in the tab order; arrows move it, Enter opens it, the menu key shows its actions. */
export function useRowKeys({ count, body, show, open, menu }: RowKeys) {
  const [current, setCurrent] = useState(0);
  const wanted = useRef<number | undefined>(undefined);
  const at = Math.min(current, Math.max(0, count - 1));

  // A row far away is drawn one or two paints after it was asked for.
  useEffect(() => {
    if (wanted.current === undefined) return;
    const row = body.current?.querySelector<HTMLElement>(`tr[data-index="${wanted.current}"]`);
    if (!row) return;
    wanted.current = undefined;
    row.focus({ preventScroll: true });
  });

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const row = event.target as HTMLElement;
    // Keys pressed in a field or on a button of the row belong to that.
    if (row.tagName !== 'TR') return;
    // Others may have come above it since it got the focus.
    const own = Number(row.dataset.index);
    const step = steps[event.key];
    if (step) {
      const next = Math.max(0, Math.min(count - 1, step(own, count)));
      wanted.current = next;
      setCurrent(next);
      show(next);
    } else if (event.key === 'Enter' && open) {
      open(own);
    } else if ((event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) && menu) {
      menu(own, row);
    } else {
      return;
    }
    event.preventDefault();
  };

  const onFocus = (event: FocusEvent<HTMLElement>) => {
    const index = event.target.closest<HTMLElement>('tr[data-index]')?.dataset.index;
    if (index !== undefined) setCurrent(Number(index));
  };

  return { current: at, onKeyDown, onFocus };
}
