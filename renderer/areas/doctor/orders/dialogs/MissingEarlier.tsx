import { Alert } from '@mantine/core';
import type { LoadedState } from '#ui/data/useLoaded';

/** Without them nothing tells that the same was ordered this morning. */
export const MissingEarlier = ({ from }: { from: Pick<LoadedState<unknown>, 'data' | 'error'> }) =>
  from.error && !from.data ? (
    <Alert color="warning" p="xs" mb="sm">
      Earlier orders could not be loaded: ask whether this was ordered already.
    </Alert>
  ) : null;
