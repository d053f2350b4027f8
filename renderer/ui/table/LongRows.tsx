import { useVirtualizer } from '@tanstack/react-virtual';
import { Fragment, type ReactNode, type RefObject, useLayoutEffect } from 'react';

interface LongRowsOptions {
  count: number;
  long: boolean;
  rowHeight: number;
  scroller: RefObject<HTMLElement | null>;
  /** Rows that are drawn wherever the table is scrolled to. */
  kept: readonly number[];
}

/** Knows which rows of a long table are in view. */
export function useLongRows({ count, long, rowHeight, scroller, kept }: LongRowsOptions) {
  return useVirtualizer({
    count,
    enabled: long,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: 6,
    // The sticky head covers the top of the scrolled part.
    scrollPaddingStart: 36,
    rangeExtractor: ({ startIndex, endIndex, overscan }) => {
      const from = Math.max(0, startIndex - overscan);
      const to = Math.min(count - 1, endIndex + overscan);
      const range = Array.from({ length: to - from + 1 }, (_, offset) => from + offset);
      const others = kept.filter(index => index < count && (index < from || index > to));
      return others.length > 0 ? [...range, ...others].sort((a, b) => a - b) : range;
    },
  });
}

/** Names that wrap make some rows higher than the others; watching each row would cost more than drawing it. */
export function useRowHeights(
  virtual: ReturnType<typeof useLongRows>,
  long: boolean,
  body: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    if (!long || !body.current) return;
    const heights = new Map<number, number>();
    for (const row of body.current.querySelectorAll<HTMLElement>('tr[data-index]')) {
      const below = row.nextElementSibling;
      const isOpen = below instanceof HTMLElement && below.className === 'ui-table-below';
      heights.set(Number(row.dataset.index), row.offsetHeight + (isOpen ? below.offsetHeight : 0));
    }
    for (const { index, size } of virtual.getVirtualItems()) {
      const height = heights.get(index);
      if (height && Math.abs(height - size) > 1) virtual.resizeItem(index, height);
    }
  });
}

interface LongRowsProps {
  virtual: ReturnType<typeof useLongRows>;
  draw: (index: number) => ReactNode;
}

/** The rows in view, with empty rows as high as what is left out between them. */
export function LongRows({ virtual, draw }: LongRowsProps) {
  let end = 0;
  const gap = (height: number) => height > 0 && <tr aria-hidden style={{ height }} />;
  const rows = virtual.getVirtualItems().map(item => {
    const before = gap(item.start - end);
    end = item.end;
    return (
      <Fragment key={item.index}>
        {before}
        {draw(item.index)}
      </Fragment>
    );
  });
  return (
    <>
      {rows}
      {gap(virtual.getTotalSize() - end)}
    </>
  );
}
