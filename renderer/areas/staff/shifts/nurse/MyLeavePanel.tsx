/*
 * Puts the nurse's leave requests beside what is left of each kind of leave that is tracked. Both
 * lists load on their own, so one can fail while the other is shown. A new request is made from
 * the balances card, and afterwards both lists and the parent's data are read again.
 */
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type LeaveBalance, rosterService } from '../../services/rosterService';
import { ABSENCES, OwnLeaveRows, useOwnLeave } from '../../shared/my-shifts/OwnLeave';
import { RequestLeaveButton } from '../../shared/my-shifts/RequestLeaveButton';
import './nurse-shifts.css';

interface MyLeavePanelProps {
  user: StoredSessionUser;
  /** Sick leave takes her off her shifts. */
  onChanged: () => Promise<void>;
}

/**
 * Standing outside the component, this keeps the same identity on every render. Kinds of leave
 * that are not tracked are dropped here, so their figures never show as a balance.
 */
const loadTracked = async (signal: AbortSignal): Promise<LeaveBalance[]> =>
  (await rosterService.getMyLeaveBalances(signal)).filter(({ tracked }) => tracked);

/** What a nurse has left of her leave, what she has asked for, and the way to ask for more. */
export function MyLeavePanel({ user, onChanged }: MyLeavePanelProps) {
  // Tied to the ABSENCES changes as well as to the reload below, since balances depend on absences
  // that can be changed elsewhere.
  const balances = useLoaded({ load: loadTracked, changes: ABSENCES });
  const requests = useOwnLeave(user);
  // The three run side by side and the promise settles as done only when all have finished. If one
  // rejects, the whole rejects, though the others still run on.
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
            {rows => <OwnLeaveRows label="My leave requests" rows={rows} />}
          </Loaded>
        </PageCard>
      </div>
      <div className="mys-aside">
        <PageCard title="My leave" flush tools={<RequestLeaveButton onDone={reload} />}>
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
    </div>
  );
}
