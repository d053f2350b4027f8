import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import './register.css';

interface ChosenBarProps {
  /** Nothing is shown while nothing is chosen. */
  count: number;
  onClear: () => void;
  /** What can be done with all of them. */
  children: ReactNode;
}

/** What can be done with several chosen rows; stands over the end of their list, whatever part of it is seen. */
export function ChosenBar({ count, onClear, children }: ChosenBarProps) {
  if (count === 0) return null;
  return (
    <section className="ui-chosen" aria-label="Chosen rows">
      <b role="status">{count} selected</b>
      {children}
      <Button size="xs" variant="subtle" color="gray" onClick={onClear}>
        Clear
      </Button>
    </section>
  );
}
