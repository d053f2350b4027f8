import { Text } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { cashierShiftsService } from '../services/cashierShiftsService';

/** Cash that is taken without an open shift is missing from every drawer's count. */
export function ShiftHint({ method }: { method: string }) {
  const current = useLoaded({
    when: method === 'cash',
    load: signal => cashierShiftsService.getCurrentCashierShift(signal),
    changes: ['cashier-shifts'],
  });
  if (current.data !== null) return null;
  return (
    <Text size="sm" c="yellow.8" mb="md" role="status">
      You have no open shift, so no drawer counts this cash. Open one under “Cashier shift” first.
    </Text>
  );
}
