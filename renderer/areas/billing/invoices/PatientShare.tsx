import { Button } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { minusMoney, sumMoney } from '#core/kit/cents';
import { useSteadyButtons } from '#ui/data/useJustChanged';
import { mayBringMoney, splitOf } from '../claims/claimRules';
import type { InvoicePayer } from '../services/invoicePayersService';
import { balanceOf, type InvoiceRecord } from '../services/invoiceRecord';

/** What the patient has paid of it, where somebody can tell; insurers pay by "insurance". */
const paidByPatient = ({ paidAmount = 0, payments }: InvoiceRecord): number | undefined =>
  paidAmount === 0
    ? 0
    : payments &&
      sumMoney(payments.filter(({ method }) => method !== 'insurance').map(({ amount }) => amount));

interface PatientShareProps {
  invoice: InvoiceRecord;
  payers: readonly InvoicePayer[];
  /** The way in which money comes now. */
  method: string;
  onTake: (amount: number) => void;
}

/** Where an insurer pays a part, nobody should ask the patient for all of it. */
export function PatientShare({ invoice, payers, method, onTake }: PatientShareProps) {
  // On a slow line it comes where a way to pay was just now.
  const steady = useSteadyButtons(payers.map(({ id }) => ({ key: id })));
  const { covered, copay } = splitOf(invoice.totalAmount ?? 0, payers);
  if (covered === 0) return null;
  if (method === 'insurance') {
    return payers.filter(mayBringMoney).map(({ id, payerName, approvedAmount, coverageAmount }) => (
      <div key={id} className="pay-deposit">
        <span>
          <b>{formatMoney(approvedAmount ?? coverageAmount)}</b>{' '}
          {approvedAmount === undefined ? 'agreed with' : 'approved by'} {payerName}
          {approvedAmount === undefined && <small>The claim is not approved yet</small>}
        </span>
        {approvedAmount !== undefined && approvedAmount > 0 && (
          <Button size="xs" variant="default" {...steady(() => onTake(approvedAmount))}>
            Take this amount
          </Button>
        )}
      </div>
    ));
  }
  const before = paidByPatient(invoice);
  const left = Math.max(0, Math.min(balanceOf(invoice), minusMoney(copay, before ?? 0)));
  const { paidAmount = 0 } = invoice;
  return (
    <div className="pay-deposit">
      <span>
        <b>{formatMoney(copay)}</b> is the patient's share
        <small>
          {formatMoney(covered)} is covered by others
          {before === undefined
            ? `, ${formatMoney(paidAmount)} was paid before`
            : before > 0 && `, ${formatMoney(before)} of the share was paid before`}
        </small>
      </span>
      {left > 0 && before !== undefined && (
        <Button size="xs" variant="default" {...steady(() => onTake(left))}>
          Take the share
        </Button>
      )}
    </div>
  );
}
