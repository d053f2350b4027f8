import { Button } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { useLoaded } from '#ui/data/useLoaded';
import { splitOf } from '../claims/claimRules';
import { toCents } from '../services/cents';
import { invoicePayersService } from '../services/invoicePayersService';
import { balanceOf, type InvoiceRecord } from '../services/invoiceRecord';

interface PatientShareProps {
  invoice: InvoiceRecord;
  onTake: (amount: number) => void;
}

/** Where an insurer pays a part, nobody should ask the patient for all of it. */
export function PatientShare({ invoice, onTake }: PatientShareProps) {
  const payers = useLoaded({
    choice: [invoice.id],
    load: signal => invoicePayersService.listInvoicePayers(invoice.id, signal),
    changes: ['invoice-payers'],
  });
  const { covered, copay } = splitOf(invoice.totalAmount ?? 0, payers.data ?? []);
  // Who paid before, nobody can tell: then only the facts are shown.
  const { paidAmount = 0 } = invoice;
  if (covered === 0 || toCents(balanceOf(invoice)) <= toCents(copay)) return null;
  return (
    <div className="pay-deposit">
      <span>
        <b>{formatMoney(copay)}</b> is the patient's share
        <small>
          {formatMoney(covered)} is covered by others
          {paidAmount > 0 && `, ${formatMoney(paidAmount)} was paid before`}
        </small>
      </span>
      {copay > 0 && paidAmount === 0 && (
        <Button size="xs" variant="default" onClick={() => onTake(copay)}>
          Take the share
        </Button>
      )}
    </div>
  );
}
