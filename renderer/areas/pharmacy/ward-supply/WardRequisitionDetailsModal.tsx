/*
 * Shows one ward requisition, read-only, with the requested and the issued amount of each item
 * side by side. The heading carries the status of the whole requisition and its sync badge, while
 * each row gets a status of its own from itemStatus. A reason is passed on only when the
 * requisition was cancelled.
 */
import { Button, Text } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import type { SuppliedWard, WardRecord } from '../services/wardSupplyCalls';
import { amountText, itemStatus, WARD_REQUISITION_STATUSES, wardNameOf } from './wardSupplyWords';
import './ward-supply.css';

interface WardRequisitionDetailsModalProps {
  /**
   * Null draws nothing, so a caller may keep this mounted while no requisition is chosen.
   */
  requisition: WardRecord | null;
  wardData: readonly SuppliedWard[];
  onClose: () => void;
}

/** What a ward has asked for, and how much of it has come. */
export function WardRequisitionDetailsModal(props: WardRequisitionDetailsModalProps) {
  const { requisition, wardData, onClose } = props;
  if (!requisition) return null;
  // A missing urgency is treated like 'routine' and gets no priority line. Of the others, 'stat'
  // is drawn in the critical colour and the rest in the warning colour.
  const { urgency, items, notes, status, reason } = requisition;
  return (
    <Dialog
      title={
        <>
          {requisition.number || 'Request Details'} <WARD_REQUISITION_STATUSES.Badge of={status} />{' '}
          <SyncPendingBadge item={requisition} />
        </>
      }
      sub={`${wardNameOf(requisition, wardData, 'Unknown Ward')} · ${formatDateTime(requisition.createdAt)}`}
      size={640}
      onClose={onClose}
      foot={<Button onClick={onClose}>Close</Button>}
    >
      {urgency && urgency !== 'routine' && (
        <Text size="sm" fw={600} c={urgency === 'stat' ? 'critical.7' : 'warning.8'} mb="sm">
          Priority: {urgency.toUpperCase()}
        </Text>
      )}
      <table className="ws-lines">
        <thead>
          <tr>
            <th>Medicine</th>
            <th>Requested</th>
            <th>Issued</th>
            <th>Status</th>
          </tr>
        </thead>
        <tbody>
          {items.map(item => {
            // Worked out from the item alone, so rows of one requisition can stand at different
            // stages whatever the status in the heading says.
            const { label, color } = itemStatus(item);
            // The row's key falls back from the id to the drug code and then to the name, with ||
            // so that an empty string is passed over as well. Items without an id therefore have
            // to differ in their drug code.
            return (
              <tr key={item.id || item.drugCode || item.medicineName}>
                <td>
                  {item.medicineName || '—'}
                  <small>{item.drugCode}</small>
                </td>
                <td>{amountText(item.quantity, item.unit)}</td>
                <td>{amountText(item.issued, item.unit)}</td>
                <td>
                  <Tag color={color}>{label}</Tag>
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
      <FactList
        facts={[
          ['Notes:', notes, true],
          ['Cancellation Reason:', status === 'cancelled' && reason, true],
        ]}
      />
    </Dialog>
  );
}
