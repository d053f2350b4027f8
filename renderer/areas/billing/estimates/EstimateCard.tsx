/*
 * Shows one cost estimate in a dialog and prints the same content as a receipt. Both take the
 * lines, the percentages and the total from the one `CostEstimate` handed in, and neither loads
 * anything. Line amounts are worked out here from unit price and quantity, while the total is
 * taken over as it came. `percentages` feeds both, so a discount or a tax is left out of dialog
 * and paper under the same condition.
 */
import { Button, Table, Text } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { formatMoney } from '#core/display/money';
import { timesMoney } from '#core/kit/cents';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import type { CostEstimate } from '../services/estimatesService';
import { type Figure, Figures } from '../shared/Figures';
import { PatientLine } from '../shared/PatientLine';
import { printReceipt, receiptBody, receiptDate, thanksLine } from '../shared/printReceipt';

/**
 * Shared by dialog and paper, so that the two can't come to word it differently.
 */
const NO_BILL = 'An estimate is not a bill.';

const printEstimate = (estimate: CostEstimate): Promise<boolean> => {
  const { lineItems, discountPercentage, taxPercentage, notes } = estimate;
  // With a quantity of 2 and a unit price of 450, `Hernia repair` is printed as `2 × Hernia
  // repair` with 900.00; a quantity of 1 gets no prefix. Percentages follow the lines, just above
  // the total that they explain. Empty notes drop out of the footer through `filter(Boolean)`.
  return printReceipt(
    'Cost Estimate',
    receiptBody({
      subtitle: 'Cost Estimate',
      rows: [
        ['Estimate No.', estimate.estimateNumber],
        ['Patient', estimate.patientName],
        ['Valid until', receiptDate(dateOnly(estimate.validUntil as DateValue))],
        ...lineItems.map(({ description, quantity, unitPrice }): [string, string] => [
          quantity === 1 ? description : `${quantity} × ${description}`,
          formatMoney(timesMoney(unitPrice, quantity)),
        ]),
        ...percentages(discountPercentage, taxPercentage),
      ],
      total: ['Estimated total', estimate.totalAmount],
      footer: [notes, NO_BILL, thanksLine()].filter(Boolean),
    }),
  );
};

/** The server reckons the amounts: only the total is known. */
const percentages = (discount: number, tax: number): [string, string][] => [
  ...(discount > 0 ? ([['Discount', `${discount}%`]] as [string, string][]) : []),
  ...(tax > 0 ? ([['Tax', `${tax}%`]] as [string, string][]) : []),
];

/** What a patient is told that a treatment will cost, line by line, to read out or to hand over. */
export function EstimateCard({ estimate, onClose }: { estimate: CostEstimate; onClose: () => void }) {
  const { lineItems, discountPercentage, taxPercentage, totalAmount, validUntil, notes } = estimate;
  // Nothing is printed until `run` is called; `print.busy` keeps the button in its loading state
  // meanwhile.
  const print = useAction(() => printEstimate(estimate), { done: false });
  // A discount of 10 and a tax of 0 give two rows, `Discount` with 10% and then `Total`. The
  // percentages are shown and not applied, since `totalAmount` comes ready.
  const sums: Figure[] = [...percentages(discountPercentage, taxPercentage), ['Total', totalAmount, 'sum']];
  return (
    <Dialog
      title={`Estimate ${estimate.estimateNumber}`}
      sub={<PatientLine patient={estimate.patient} name={estimate.patientName} />}
      size={560}
      onClose={onClose}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          <Button leftSection={<IconPrinter size={16} />} loading={print.busy} onClick={() => print.run()}>
            Print
          </Button>
        </>
      )}
    >
      <Table mb="sm">
        <Table.Thead>
          <Table.Tr>
            <Table.Th>Service</Table.Th>
            <Table.Th ta="right">Qty</Table.Th>
            <Table.Th ta="right">Unit price</Table.Th>
            <Table.Th ta="right">Total</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {lineItems.map(({ description, quantity, unitPrice }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have no identity but their place
            <Table.Tr key={at}>
              <Table.Td>{description || '—'}</Table.Td>
              <Table.Td ta="right">{quantity}</Table.Td>
              <Table.Td ta="right">{formatMoney(unitPrice)}</Table.Td>
              <Table.Td ta="right">{formatMoney(timesMoney(unitPrice, quantity))}</Table.Td>
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
      <Figures rows={sums} />
      {notes && (
        <Text size="sm" my="sm">
          {notes}
        </Text>
      )}
      <Text size="xs" c="dimmed" my="sm">
        {validUntil && `Valid until ${formatDay(dateOnly(validUntil as DateValue))}. `}
        {NO_BILL}
      </Text>
    </Dialog>
  );
}
