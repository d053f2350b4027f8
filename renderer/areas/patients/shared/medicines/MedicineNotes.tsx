import { Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { medicineState, partHandedOut } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { formatDay } from '#core/kit/dates';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import type { MedicineSafety } from './useMedicineSafety';

interface MedicineNotesProps {
  /** Those of one medicine: it may have been ordered again. */
  orders: readonly MedicationOrder[];
  safety: MedicineSafety;
}

/** "Stopped 5 Mar 2026: rash on both arms": who thinks of ordering it again has to know. */
function whenStopped(order: MedicationOrder): string {
  const { stoppedAt, endReason } = order;
  if (medicineState(order) !== 'past' || !(stoppedAt || endReason)) return '';
  const stopped = ['Stopped', formatDay(stoppedAt, 'short', '')].filter(Boolean).join(' ');
  return [stopped, endReason].filter(Boolean).join(': ');
}

/** Under a medicine: whether others know of it yet, what speaks against it, what is missing of it, and its last dose. */
export function MedicineNotes({ orders, safety }: MedicineNotesProps) {
  const dangers = [safety.allergyTo, safety.harmInPregnancy].flatMap(
    of => orders.map(of).find(Boolean) ?? [],
  );
  const missing = orders.filter(order => medicineState(order) !== 'past').map(partHandedOut);
  const notes = new Set(
    [...missing, ...orders.map(safety.lastDose), ...orders.map(whenStopped)].filter(Boolean),
  );
  return (
    <>
      {orders.map(order => (
        <SyncPendingBadge key={order._id} item={order} />
      ))}
      {dangers.map(danger => (
        <Text key={danger} span display="block" size="xs" fw={600} c="red.8">
          <IconAlertTriangle size={13} aria-hidden="true" /> {danger}
        </Text>
      ))}
      {[...notes].map(text => (
        <Text key={text} span display="block" size="xs" c="dimmed">
          {text}
        </Text>
      ))}
    </>
  );
}
