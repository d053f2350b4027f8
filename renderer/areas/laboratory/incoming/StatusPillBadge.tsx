import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { type IncomingRequestRow, requestStatusPill } from './inboxRules';

export function StatusPillBadge({ of }: { of: IncomingRequestRow }) {
  const { label, color } = requestStatusPill(of);
  return (
    <span className="lab-two">
      <Tag color={color}>{label}</Tag>
      <SyncPendingBadge item={of} />
    </span>
  );
}
