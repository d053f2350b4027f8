import { Text } from '@mantine/core';
import { LateNote } from '#ui/data/LateNote';
import { useLoaded } from '#ui/data/useLoaded';
import { cashierShiftsService } from '../services/cashierShiftsService';

interface ShiftHintProps {
  method: string;
  /** Its place is kept free: nothing has to wait for it. */
  hasRoom?: boolean;
}

/** Cash that is taken without an open shift is missing from every drawer's count. */
export function ShiftHint({ method, hasRoom = false }: ShiftHintProps) {
  const current = useLoaded({
    load: signal => cashierShiftsService.getCurrentCashierShift(signal),
    changes: ['cashier-shifts'],
  });
  const hint = method === 'cash' && current.data === null && (
    <Text size="sm" c="yellow.8" mb="md" role="status">
      You have no open shift, so no drawer counts this cash. Open one under “Cashier shift” first.
    </Text>
  );
  return hasRoom ? hint : <LateNote of={[current]}>{hint}</LateNote>;
}
