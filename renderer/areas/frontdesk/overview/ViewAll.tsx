import { Button } from '@mantine/core';

/** Leads from a card's first lines to all of them. */
export const ViewAll = ({ onClick }: { onClick: () => void }) => (
  <Button variant="subtle" size="compact-sm" onClick={onClick}>
    View all
  </Button>
);
