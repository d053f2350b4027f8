import { Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import type { MedicineSafety } from './useMedicineSafety';

interface MedicineNotesProps {
  /** Those of one medicine: it may have been ordered again. */
  orders: readonly MedicationOrder[];
  safety: MedicineSafety;
}

/** Under a medicine: the allergy that speaks against it, and what came of the last dose. */
export function MedicineNotes({ orders, safety }: MedicineNotesProps) {
  const allergy = orders.map(safety.allergyTo).find(Boolean);
  const doses = new Set(orders.map(safety.lastDose).filter(Boolean));
  return (
    <>
      {allergy && (
        <Text span display="block" size="xs" fw={600} c="red.8">
          <IconAlertTriangle size={13} aria-hidden="true" /> {allergy}
        </Text>
      )}
      {[...doses].map(text => (
        <Text key={text} span display="block" size="xs" c="dimmed">
          {text}
        </Text>
      ))}
    </>
  );
}
