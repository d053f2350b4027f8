/*
 * Loads a person's leave and absences and shows what lies ahead in a card. useOwnLeave joins two
 * sources, the requests the server knows and the writes still waiting on this device, and sorts
 * them newest first. ComingLeave keeps what has not ended, turns the order round and hands the
 * rows to OwnLeaveRows; a request made with the button in the card reloads the list.
 */
import { Text } from '@mantine/core';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { idOf } from '#core/kit/answers';
import { newestFirst } from '#core/kit/words';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { getSessionOwner } from '#core/session/sessionUser';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { type LeaveRequest, leaveRequestOf } from '../../services/leaveRequest';
import { staffService } from '../../services/staffService';
import { LEAVE_REQUEST_STATUS_LABELS } from '../../vocabulary';
import { leaveText, shortRange } from './absenceRules';
import { RequestLeaveButton } from './RequestLeaveButton';

/**
 * Changes under these names concern useOwnLeave, which passes them on as the reason to load again.
 */
export const ABSENCES = ['leave-requests', 'absences', 'staff'];

/** What they have asked for on this device, also as sick: else they would ask again. */
const loadWaiting = async () =>
  (await waitingWrites()).changes
    .filter(change => change.kind === 'new' && ['leave-requests', 'absences'].includes(change.collection))
    .filter(change => change.userId === getSessionOwner() && !change.refused && !isTaken(change))
    .map(({ fields }) => leaveRequestOf({ ...fields, status: 'pending' }));

/** The leave and the absences of whoever is signed in, newest first. */
export function useOwnLeave(user: StoredSessionUser) {
  const staffId = idOf(user);
  return useLoaded({
    choice: [staffId],
    // Both sources have to succeed: if either fails, the whole load does, rather than giving a
    // list with gaps that nobody notices.
    load: async signal => {
      const known = leaveRequestOf.list(await staffService.getLeaveRequests({ staffId }, signal));
      return newestFirst([...(await loadWaiting()), ...known], row => row.startDate);
    },
    changes: ABSENCES,
  });
}

/**
 * Keeps the order of the rows it is given, so sorting is up to the caller.
 */
export const OwnLeaveRows = ({ label, rows }: { label: string; rows: readonly LeaveRequest[] }) => (
  <Rows label={label} rows={rows} pageSize={10}>
    {row => (
      <Row
        key={row._id}
        title={shortRange(row)}
        detail={[leaveText(row), row.reviewNotes].filter(Boolean).join(' · ')}
      >
        <SyncPendingBadge item={row} />
        <LEAVE_REQUEST_STATUS_LABELS.Badge of={row.status} />
      </Row>
    )}
  </Rows>
);

/** When this person is away, now and later: without it they only see that there are no shifts. */
export function ComingLeave({ user }: { user: StoredSessionUser }) {
  const today = useToday();
  const leave = useOwnLeave(user);
  // Days compare as text, which needs both written year first; leave that ends today still counts.
  // The source is newest first, so turning it round puts the soonest on top: if today is 2 May,
  // starts of 20 May, 3 May and an April leave that is over become 3 May, 20 May. Without data the
  // list is empty, and the count is left out as it is for 0.
  const coming = leave.data?.filter(({ endDate }) => endDate >= today).toReversed() ?? [];
  return (
    <PageCard
      title="My leave requests"
      count={coming.length || undefined}
      flush
      tools={<RequestLeaveButton withSick={false} onDone={leave.reload} />}
    >
      <Loaded
        from={leave}
        failed="Your leave could not be loaded."
        isEmpty={() => coming.length === 0}
        empty={
          <Text size="sm" c="gray.7" p="md">
            No leave ahead.
          </Text>
        }
      >
        {() => <OwnLeaveRows label="My leave requests" rows={coming} />}
      </Loaded>
    </PageCard>
  );
}
