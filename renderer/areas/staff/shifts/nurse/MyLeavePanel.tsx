import { Button } from '@mantine/core';
import { useState } from 'react';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { idOf } from '#core/kit/answers';
import { newestFirst } from '#core/kit/words';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { getSessionOwner } from '#core/session/sessionUser';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { leaveRequestOf } from '../../services/leaveRequest';
import { type LeaveBalance, rosterService } from '../../services/rosterService';
import { staffService } from '../../services/staffService';
import { LEAVE_REQUEST_STATUS_LABELS } from '../../vocabulary';
import { shortRange, USUAL_LEAVE } from './leaveRules';
import { RequestLeaveDialog } from './RequestLeaveDialog';
import './nurse-shifts.css';

interface MyLeavePanelProps {
  user: StoredSessionUser;
  /** Sick leave takes her off her shifts. */
  onChanged: () => Promise<void>;
}

const ABSENCES = ['leave-requests', 'absences', 'staff'];

const loadTracked = async (signal: AbortSignal): Promise<LeaveBalance[]> =>
  (await rosterService.getMyLeaveBalances(signal)).filter(({ tracked }) => tracked);

const leaveNamed = (code: string) => USUAL_LEAVE.find(each => each.code === code)?.name ?? 'Annual leave';

/** What she has asked for on this device, also as sick: else she would ask again. */
const loadWaiting = async () =>
  (await waitingWrites()).changes
    .filter(change => change.kind === 'new' && ['leave-requests', 'absences'].includes(change.collection))
    .filter(change => change.userId === getSessionOwner() && !change.refused && !isTaken(change))
    .map(({ fields }) => leaveRequestOf({ ...fields, status: 'pending' }));

/** What a nurse has left of her leave, what she has asked for, and the way to ask for more. */
export function MyLeavePanel({ user, onChanged }: MyLeavePanelProps) {
  const [isAsking, setAsking] = useState(false);
  const balances = useLoaded({ load: loadTracked, changes: ABSENCES });
  const types = useLoaded({ load: rosterService.getLeaveTypes });
  const staffId = idOf(user);
  const requests = useLoaded({
    choice: [staffId],
    load: async signal => {
      const known = leaveRequestOf.list(await staffService.getLeaveRequests({ staffId }, signal));
      return newestFirst([...(await loadWaiting()), ...known], row => row.startDate);
    },
    changes: ABSENCES,
  });
  const reload = async () => {
    await Promise.all([balances.reload(), requests.reload(), onChanged()]);
  };
  return (
    <div className="mys-page">
      <div className="mys-main">
        <PageCard title="My leave requests" count={requests.data?.length} flush>
          <Loaded
            from={requests}
            failed="Your leave requests could not be loaded."
            empty="You have not asked for leave yet"
          >
            {rows => (
              <Rows label="My leave requests" rows={rows} pageSize={10}>
                {row => (
                  <Row
                    key={row._id}
                    title={shortRange(row)}
                    detail={[row.reason || leaveNamed(row.leaveType), row.reviewNotes]
                      .filter(Boolean)
                      .join(' · ')}
                  >
                    <SyncPendingBadge item={row} />
                    <LEAVE_REQUEST_STATUS_LABELS.Badge of={row.status} />
                  </Row>
                )}
              </Rows>
            )}
          </Loaded>
        </PageCard>
      </div>
      <div className="mys-aside">
        <PageCard
          title="My leave"
          flush
          tools={
            <Button size="xs" loading={types.loading} onClick={() => setAsking(true)}>
              Request leave
            </Button>
          }
        >
          <Loaded
            from={balances}
            failed="Could not load your leave"
            empty="No leave entitlement is tracked yet — an administrator sets the accrual rules before balances can be shown. You can still request leave."
          >
            {rows =>
              rows.map(({ leaveTypeId, name, available, accrued, taken, pending }) => (
                <div key={leaveTypeId} className="nr-balance">
                  <b>{name}</b>
                  <span>{available.toFixed(1)} days</span>
                  <small>
                    {accrued.toFixed(1)} accrued · {taken.toFixed(1)} taken
                    {pending > 0 && ` · ${pending.toFixed(1)} pending`}
                  </small>
                </div>
              ))
            }
          </Loaded>
        </PageCard>
      </div>
      {isAsking && (
        <RequestLeaveDialog
          types={types.data?.length ? types.data : USUAL_LEAVE}
          onDone={reload}
          onClose={() => setAsking(false)}
        />
      )}
    </div>
  );
}
