import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useState } from 'react';

interface Widths {
  table: CSSProperties;
  columns: ReactNode;
}

/**
 * Columns take the width that their content needs. A long table draws other content with every step of the
 * wheel, so there the widths of the first rows stay, as shares of the table.
 */
export function useFixedWidths(
  scroller: RefObject<HTMLElement | null>,
  long: boolean,
  columns: readonly unknown[],
): Widths | undefined {
  const [fixed, setFixed] = useState<{ of: readonly unknown[]; widths: Widths }>();
  useLayoutEffect(() => {
    if (!long || fixed?.of === columns || !scroller.current?.querySelector('tbody tr[data-index]')) return;
    const cells = [...scroller.current.querySelectorAll<HTMLTableCellElement>('thead th')];
    const total = cells.reduce((sum, cell) => sum + cell.offsetWidth, 0);
    if (total === 0) return;
    const share = (cell: HTMLTableCellElement) => `${(100 * cell.offsetWidth) / total}%`;
    setFixed({
      of: columns,
      widths: {
        table: { tableLayout: 'fixed', minWidth: Math.round(total * 0.75) },
        columns: (
          <colgroup>
            {cells.map(cell => (
              <col key={cell.cellIndex} style={{ width: share(cell) }} />
            ))}
          </colgroup>
        ),
      },
    });
  });
  return long && fixed?.of === columns ? fixed.widths : undefined;
}
