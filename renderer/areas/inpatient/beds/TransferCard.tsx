/*
 * Draws one transfer request as a card: who it concerns, where the patient comes from and goes to,
 * and what can be done about it. The raw transfer passes through viewTransfer, which yields the
 * names, places and texts shown, while the status helpers look at the transfer itself. A pending
 * request gets an urgency tag and buttons; a decided one gets a line with its outcome instead. The
 * card keeps no state: the buttons hand the same transfer object back to the callbacks of its
 * owner.
 */
import { Button } from '@mantine/core';
import { formatDateTime12h } from '#core/display/dates';
import { withDoctorTitle } from '#core/display/names';
import { isRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import type { InpatientTransfer, Ward } from '../services/bedManagementService';
import { priority, transferStatus } from './queueWords';
import {
  agoText,
  isAdmissionRequest,
  isDirect,
  isPending,
  originText,
  type TransferEnd,
  viewTransfer,
} from './transferRules';

interface TransferCardProps {
  transfer: InpatientTransfer;
  /**
   * Needed to turn ward ids into names and to look up the free beds of the target ward.
   */
  wards: readonly Ward[];
  /** In the narrow column beside the beds: without what its place says already. */
  brief?: boolean;
  /**
   * Blocks Approve and Reject while a decision is running; Details stays usable.
   */
  busy?: boolean;
  /**
   * Without this right a pending card still offers Details, but neither of the two decisions.
   */
  mayDecide: boolean;
  onApprove: (transfer: InpatientTransfer) => void;
  onReject: (transfer: InpatientTransfer) => void;
  onDetails: (transfer: InpatientTransfer) => void;
}

/**
 * The bed is optional: a request for a ward alone shows just the ward, with no dangling separator.
 */
const End = ({ end }: { end: TransferEnd }) => (
  <>
    {end.ward}
    {end.bed && ` · Bed ${end.bed}`}
  </>
);

/** One wish for a bed, or what became of it. */
export function TransferCard(props: TransferCardProps) {
  const { transfer, wards, brief, busy, mayDecide, onApprove, onReject, onDetails } = props;
  const view = viewTransfer(transfer, wards);
  // Steers the whole card. While pending, the CSS class carries the priority, so a high one gets
  // bw-transfer-high; afterwards it carries the status, as in bw-transfer-approved. The free beds
  // and the doctor's "Requested by" line also show just while a decision is open, since the
  // outcome line names the doctor later.
  const pending = isPending(transfer);
  const target = wards.find(({ id }) => id === view.to.wardId);
  // Undefined if the target ward is not in the list or has no count, and then no figure is shown.
  // Zero is a real answer: it appears as "0 free" and sets data-none.
  const free = target?.availableBeds;
  return (
    <article className={`bw-task bw-transfer-${pending ? view.priority : transfer.status}`}>
      <div className="bw-task-head">
        <strong>{view.patientName}</strong>
        <SyncPendingBadge item={transfer} />
        {!brief && (
          <>
            <transferStatus.Badge of={transfer.status} />
            <Tag>{isAdmissionRequest(transfer) ? 'NEW ADMISSION' : 'WARD TRANSFER'}</Tag>
            <Tag>{isDirect(transfer) ? 'DIRECT' : 'DOCTOR REQUEST'}</Tag>
          </>
        )}
        <span className="bw-detail">{agoText(view.at)}</span>
        {pending && <Tag color={priority.color(view.priority)}>{view.priority.toUpperCase()}</Tag>}
      </div>
      <p className="bw-detail">
        {[
          namesakeFacts({ ...transfer }),
          patientDeath({ ...(isRecord(transfer.patient) && transfer.patient) }),
        ]
          .filter(Boolean)
          .join(' · ')}
      </p>
      <dl className="bw-route">
        <dt>{isAdmissionRequest(transfer) ? 'Source' : 'From'}</dt>
        <dd>{originText(transfer, view)}</dd>
        <dt>To</dt>
        <dd>
          <strong>
            <End end={view.to} />
          </strong>
          {pending && free !== undefined && (
            <span className="bw-free" data-none={free === 0 || undefined}>
              {free} free
            </span>
          )}
        </dd>
      </dl>
      {view.reason && (
        <p className="bw-detail">
          {!brief && 'Reason: '}
          {view.reason}
        </p>
      )}
      {!brief && view.doctor && !isDirect(transfer) && pending && (
        <p className="bw-detail">Requested by {withDoctorTitle(view.doctor)}</p>
      )}
      {view.requirements.map(need => (
        <Tag key={need}>{need}</Tag>
      ))}
      {!brief && view.notes && <p className="bw-detail">{view.notes}</p>}
      {pending ? (
        <div className="bw-task-actions">
          {mayDecide && (
            <>
              <Button size="compact-sm" variant="light" disabled={busy} onClick={() => onApprove(transfer)}>
                Approve
              </Button>
              <Button size="compact-sm" variant="default" disabled={busy} onClick={() => onReject(transfer)}>
                Reject
              </Button>
            </>
          )}
          <Button size="compact-sm" variant="default" onClick={() => onDetails(transfer)}>
            Details
          </Button>
        </div>
      ) : (
        <p className="bw-detail bw-outcome">
          <span>{isDirect(transfer) ? 'Admin direct transfer' : withDoctorTitle(view.doctor)}</span>
          <span>
            {['approved', 'completed'].includes(transfer.status) ? (
              <b data-level="good">Completed</b>
            ) : (
              <b data-level="high">Rejected</b>
            )}{' '}
            {view.at && formatDateTime12h(view.at)}
          </span>
        </p>
      )}
    </article>
  );
}
