import { Button, CloseButton } from '@mantine/core';
import { IconPackage } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { unparted } from '#core/display/measures';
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
  /** Left out where the notice stands for its row: those below would move up under the pointer. */
  onClose?: () => void;
  /** Puts what is left of the row back into its place. */
  onRest?: () => void;
}

const batchText = ({ batchNumber, quantity, expiryDate }: BatchAllocation) =>
  `${batchNumber || 'a batch without a number'}${quantity === undefined ? '' : `: ${quantity}`} (expires ${formatDay(expiryDate.slice(0, 10))})`;

/** What has left the shelf: the patient stands at the counter and takes it along, or is told later. */
export function JustDispensedNotice({
  of: { row, entries, taken },
  user,
  onClose,
  onRest,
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
    onClose?.();
  };
  const notice = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The button that was pressed has gone with its row: the keyboard goes on here, not at the top of the page.
    if (entries.length > 0 && document.activeElement === document.body)
      notice.current?.focus({ preventScroll: true });
  }, [entries]);
  const others = taken.filter(({ insteadOf }) => insteadOf);
  const whats = entries.map(
    ({ quantity, unit, medications }) => `${countText(quantity, unit)} of ${medications}`,
  );
  const isTracked = entries.some(({ dispensingId }) => dispensingId);
  return (
    <div
      ref={notice}
      tabIndex={-1}
      role="status"
      className="dq-just"
      data-other={others.length > 0 || undefined}
    >
      <IconPackage size={18} />
      <div>
        <b>
          {row.patient}: dispensed {unparted(whats.join(', '))}
        </b>
        {others.map(({ line, batches, insteadOf }) => (
          <p key={line.orderId} role="alert">
            <b>
              {line.name}: take it from {batches.map(batchText).join(', ')}. {insteadOf} is not to be used.
            </b>
          </p>
        ))}
        {taken
          .filter(({ batches, insteadOf }) => batches.length > 0 && !insteadOf)
          .map(({ line, batches }) => (
            <p key={line.orderId}>
              {taken.length > 1 && `${line.name}: `}from {batches.map(batchText).join(', ')}
            </p>
          ))}
        <ActionErrors of={collecting.errors} />
      </div>
      {/* It comes later than the steps: after them, it would push another one under the pointer. */}
      {onRest && (
        <Button size="xs" variant="default" onClick={onRest}>
          Show the rest
        </Button>
      )}
      {left[0] ? (
        <span className="dq-just-steps">
          <Button
            size="xs"
            loading={left.some(entry => collecting.isCollecting(entry.dispensingId))}
            onClick={collectAll}
          >
            Mark Collected
          </Button>
          <Button
            size="xs"
            variant="default"
            loading={collecting.isNotifying(left[0].dispensingId)}
            onClick={() => collecting.notify(left[0]!.dispensingId)}
          >
            Notify
          </Button>
        </span>
      ) : (
        isTracked && <b>Collected</b>
      )}
      {onClose && <CloseButton size="sm" aria-label="Close message" onClick={onClose} />}
    </div>
  );
}
