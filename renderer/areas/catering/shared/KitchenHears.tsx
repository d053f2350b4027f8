import { Alert } from '@mantine/core';
import type { ReactNode } from 'react';
import { useIsServerAvailable } from '#ui/shell/usePresence';

/** What the kitchen does about a change, which without a connection nobody can promise. */
export function KitchenHears({ children }: { children: ReactNode }) {
  if (useIsServerAvailable('ehr')) return children;
  return (
    <Alert color="warning" role="status">
      <b>There is no connection: phone the kitchen about this change.</b> It hears of it only once the line is
      back, and the next tray comes as before.
    </Alert>
  );
}
