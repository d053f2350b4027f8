import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { type IncomingRequestRow, requestState, requestStatusPill, type StatusPill } from './inboxRules';

interface OfRequest {
  of: IncomingRequestRow;
}

/** What is most worth knowing, where it stands alone. */
export const StatusPillBadge = ({ of }: OfRequest) => <Pill of={of} pill={requestStatusPill(of)} />;

/** How far it is, in lists that say by themselves how soon it is needed. */
export const RequestState = ({ of }: OfRequest) => <Pill of={of} pill={requestState(of)} />;

function Pill({ of, pill: { label, detail, color } }: OfRequest & { pill: StatusPill }) {
  return (
    <span className="lab-two">
      <Tag color={color}>{label}</Tag>
      {detail && <small>{detail}</small>}
      <SyncPendingBadge item={of} />
    </span>
  );
}
