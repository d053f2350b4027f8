import { VisuallyHidden } from '@mantine/core';
import type { ReactNode, Ref, SyntheticEvent } from 'react';
import './data.css';

interface FormerRowsProps {
  ref?: Ref<HTMLDivElement>;
  /** What is shown answers the search or page before this one. */
  former: boolean;
  busy?: boolean;
  children: ReactNode;
}

const disabled = { role: 'group', 'aria-disabled': true };

/** Pages stay within reach: somebody may want the one after next. */
const isPager = (event: SyntheticEvent) =>
  event.target instanceof Element && event.target.closest('.ui-table-foot, nav') !== null;

/**
 * Rows that no longer belong to what is typed or chosen: dimmed, and nothing in them can be opened, or the
 * person would open somebody else's record.
 */
export function FormerRows({ ref, former, busy = former, children }: FormerRowsProps) {
  const refuse = (event: SyntheticEvent) => {
    if (!former || isPager(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div
      ref={ref}
      className="ui-loaded"
      data-former={former || undefined}
      {...(former && disabled)}
      aria-busy={busy}
      onClickCapture={refuse}
      onKeyDownCapture={event => (event.key === 'Enter' || event.key === ' ') && refuse(event)}
    >
      {former && <VisuallyHidden role="status">Loading</VisuallyHidden>}
      {children}
    </div>
  );
}
