import type { ReactNode } from 'react';
import { useAllThere } from './useAllThere';
import type { LoadedState } from './useLoaded';
import './data.css';

interface BelowProps {
  /** What stands above, and will take more or less room once it has come. */
  of: readonly Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>[];
  children: ReactNode;
}

/**
 * Figures, tabs and titles that need not load themselves: they are drawn at once, and seen once nothing above can push them
 * away any more. Pieces in `Loaded` wait by themselves.
 */
export const Below = ({ of, children }: BelowProps) => (
  <div className={useAllThere(...of) ? undefined : 'ui-below'}>{children}</div>
);
