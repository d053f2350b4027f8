import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { minusMoney } from '#core/kit/cents';
import { useLoaded } from '#ui/data/useLoaded';
import { type AmountOwed, amountOwed } from '../services/amountOwed';

/** The parts of what is owed, in the words of a counter; `here` is asked for already. */
const owedParts = ({ hospital, pharmacy, laboratory, notBilled }: AmountOwed, here = 0): string[] =>
  (
    [
      [minusMoney(hospital, here), here > 0 ? 'on other invoices' : 'on invoices'],
      [pharmacy ?? 0, 'at the pharmacy'],
      [laboratory ?? 0, 'at the laboratory'],
      [notBilled ?? 0, 'not billed yet'],
    ] as const
  ).flatMap(([amount, where]) => (amount > 0 ? [`${formatMoney(amount)} ${where}`] : []));

interface OwedElsewhereProps {
  patientId: string;
  /** Owed on the invoice that somebody pays just now. */
  here?: number;
}

/** Under this name it is loaded once for whoever has to know that it is there. */
export const OWED = 'owed elsewhere';

export const useOwed = (patientId: string) =>
  useLoaded({
    shared: OWED,
    choice: [patientId],
    when: patientId !== '',
    load: signal => amountOwed(patientId, signal),
    changes: ['invoices', 'charge-items', 'advance-deposits', 'pharmacy-sales'],
  });

/** What else a patient owes, for whoever sees them last: nothing where they owe nothing. */
export function OwedElsewhere({ patientId, here }: OwedElsewhereProps) {
  const owed = useOwed(patientId);
  if (owed.error && !owed.data) {
    return (
      <Text size="sm" c="dimmed" role="status">
        What the patient owes could not be loaded.
      </Text>
    );
  }
  const parts = owed.data ? owedParts(owed.data, here) : [];
  if (parts.length === 0) return null;
  const { deposits = 0 } = owed.data ?? {};
  return (
    <Text size="sm" c="yellow.8" role="status" mb={here === undefined ? 'sm' : undefined}>
      {here === undefined ? 'Still owed' : 'Also owed'}: {parts.join(', ')}
      {here === undefined && deposits > 0 && `; ${formatMoney(deposits)} was paid in advance`}.
    </Text>
  );
}
