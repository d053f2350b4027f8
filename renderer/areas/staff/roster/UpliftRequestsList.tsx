/*
 * Shows wards' requests for extra nurses and lets a planner grant or refuse each one. Granting
 * sends the decision at once, while refusing first opens a dialog for the reason. Both use the
 * same service call with a different approve value, and both are given the request list to reload.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { rosterService, type UpliftRequest } from '../services/rosterService';
import { weekdayAndDay } from './rosterRules';

/**
 * Empty parts are dropped before joining, so a request without a unit name starts with its date.
 * The text names the request in its row and again in the refusal dialog.
 */
const textOf = ({ unitName, shiftDate, shiftLabel, extraCount }: UpliftRequest) =>
  [unitName, weekdayAndDay(shiftDate), shiftLabel, `${extraCount} more`].filter(Boolean).join(' · ');

/** Wards that ask for more nurses than they usually need. Takes no room while none waits. */
export function UpliftRequestsList({ requests }: { requests: LoadedState<UpliftRequest[]> }) {
  // Holds the whole request and not just its id, so the dialog can describe it and send the
  // decision without searching the list.
  const [refused, setRefused] = useState<UpliftRequest>();
  // One action serves all rows: while a grant is running, the buttons of every row are disabled,
  // and its error stands once above the list.
  const grant = useAction(({ _id }: UpliftRequest) => rosterService.decideUplift(_id, { approve: true }), {
    reload: requests,
    done: 'Granted: the extra shifts are on the roster and need somebody.',
  });
  // These early returns must stay below the hooks, which React needs to run in the same order on
  // every render. A failed refresh does not hide requests that have already loaded.
  if (!requests.data)
    return requests.error ? (
      <LoadFailed
        error={requests.error}
        what="Requests for extra nurses could not be loaded."
        onRetry={requests.reload}
        busy={requests.refreshing}
      />
    ) : null;
  if (requests.data.length === 0) return null;
  return (
    <PageCard flush title="Requests for extra nurses" count={requests.data.length}>
      <ActionError of={grant} m="sm" />
      <Rows label="Requests for extra nurses" rows={requests.data} pageSize={5}>
        {request => (
          <Row
            key={request._id}
            title={textOf(request)}
            detail={[request.requestedBy, request.reason].filter(Boolean).join(': ')}
          >
            <Button size="xs" disabled={grant.busy} onClick={() => grant.run(request)}>
              Grant
            </Button>
            <Button
              size="xs"
              variant="subtle"
              color="red"
              disabled={grant.busy}
              onClick={() => setRefused(request)}
            >
              Refuse
            </Button>
          </Row>
        )}
      </Rows>
      {refused && (
        <ReasonDialog
          title="Refuse the extra nurses?"
          sub={textOf(refused)}
          message="Whoever asked is told, with the reason."
          confirmLabel="Refuse"
          danger
          reload={requests}
          done="Request refused."
          onConfirm={notes => rosterService.decideUplift(refused._id, { approve: false, notes })}
          onClose={() => setRefused(undefined)}
        />
      )}
    </PageCard>
  );
}
