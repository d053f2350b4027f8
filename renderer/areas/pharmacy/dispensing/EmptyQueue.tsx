import { EmptyState } from '#ui/feedback/EmptyState';

/** Nothing waits, or nothing of what waits was searched for. */
export const EmptyQueue = ({ isSearching }: { isSearching: boolean }) => (
  <EmptyState
    type="prescription"
    size="small"
    title="No Prescriptions in Queue"
    description={
      isSearching ? 'No prescription matches this search.' : 'No prescriptions waiting to be dispensed.'
    }
  />
);
