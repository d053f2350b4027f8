import type { ReactNode } from 'react';
import { EmptyState } from '#ui/feedback/EmptyState';

interface NoRowsProps {
  empty: ReactNode;
  filtered: boolean;
  onClearFilters?: () => void;
}

/** "There is none yet" and "nothing matches" call for different steps, so they read differently. */
export function NoRows({ empty, filtered, onClearFilters }: NoRowsProps) {
  if (!filtered) return typeof empty === 'string' ? <EmptyState title={empty} size="small" /> : empty;
  return (
    <EmptyState
      type="search"
      size="small"
      title="Nothing matches"
      description="Try other words or fewer filters."
      action={onClearFilters && { label: 'Clear filters', onClick: onClearFilters }}
    />
  );
}
