import type { ReactNode } from 'react';
import './cell-lines.css';

/**
 * A cell of several lines: what it is, in `<b>` where it names the row, and below in `<small>` what belongs to it.
 * Everything wraps, nothing is cut.
 */
export const CellLines = ({ children }: { children: ReactNode }) => (
  <span className="ui-lines">{children}</span>
);
