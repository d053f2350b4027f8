import { Alert, Button, Group } from '@mantine/core';
import { IconPackage } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { formatDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionErrors } from '#ui/data/ActionError';
import { countText } from '../services/countedUnits';
import type { BatchAllocation } from '../services/dispensingCalls';
import { useUncollectedEntries } from './uncollectedEntries';
import { useCollect } from './useCollect';
import type { JustDispensed } from './useDispense';

interface JustDispensedNoticeProps {
  of: JustDispensed;
  user: StoredSessionUser;
  onClose: () => void;
}

const batchText = ({ batchNumber, quantity, expiryDate }: BatchAllocation) =>
  `${batchNumber || 'a batch without a number'}${quantity === undefined ? '' : `: ${quantity}`} (expires ${formatDay(expiryDate.slice(0, 10))})`;

/** What has left the shelf: the patient stands at the counter and takes it along, or is told later. */
export function JustDispensedNotice({
  of: { row, entries, taken },
  user,
  onClose,
}: JustDispensedNoticeProps) {
  const waiting = useUncollectedEntries();
  const collecting = useCollect(user);
  const left = entries.filter(({ dispensingId }) =>
    waiting.some(entry => entry.dispensingId === dispensingId),
  );
  const collectAll = async () => {
    for (const entry of left) {
      const { patient, medications: medication, dispensedAt } = entry;
      const orderId = taken[entries.indexOf(entry)]?.line.orderId ?? '';
      const bag = { orderId, patientId: row.patientId, patient, medication, dispensedAt };
      if (!(await collecting.collect({ ...entry, bag }))) return;
    }
    onClose();
  };
  const notice = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The button that was pressed has gone with its row: the keyboard goes on here, not at the top of the page.
    if (entries.length > 0 && document.activeElement === document.body)
      notice.current?.focus({ preventScroll: true });
  }, [entries]);
  const others = taken.filter(({ insteadOf }) => insteadOf);
  return (
    <Alert
      ref={notice}
      tabIndex={-1}
      role="status"
      color={others.length > 0 ? 'critical' : 'good'}
      mb="sm"
      icon={<IconPackage size={18} />}
      withCloseButton
      closeButtonLabel="Close message"
      onClose={onClose}
      title={`${row.patient}: ${entries.map(each => `${countText(each.quantity, each.unit)} of ${each.medications}`).join(', ')}`}
    >
      <ActionErrors of={collecting.errors} />
      {others.map(({ line, batches, insteadOf }) => (
        <p key={line.orderId} role="alert">
          <b>
            {line.name}: take it from {batches.map(batchText).join(', ')}. {insteadOf} is not to be used.
          </b>
        </p>
      ))}
      <Group gap="sm">
        {taken
          .filter(({ batches }) => batches.length > 0)
          .map(({ line, batches }) => (
            <span key={line.orderId}>
              {taken.length > 1 && `${line.name}: `}from {batches.map(batchText).join(', ')}
            </span>
          ))}
        {left.length > 0 && (
          <Button
            size="xs"
            loading={left.some(entry => collecting.isCollecting(entry.dispensingId))}
            onClick={collectAll}
          >
            Mark Collected
          </Button>
        )}
        {left[0] && (
          <Button
            size="xs"
            variant="default"
            loading={collecting.isNotifying(left[0].dispensingId)}
            onClick={() => collecting.notify(left[0]!.dispensingId)}
          >
            Notify
          </Button>
        )}
      </Group>
    </Alert>
  );
}
