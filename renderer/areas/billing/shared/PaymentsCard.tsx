/*
 * Lists the money that moved on an invoice, ten rows to a page, and renders nothing when there is
 * none. The sign of an amount carries its direction: a negative one is named a refund and shown as
 * a minus before the positive figure, so -20 appears as "− " and 20 in money format.
 */
import { Box } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { InvoiceMoney } from '../services/invoiceRecord';
import { INVOICE_PAYMENT_METHODS } from '../vocabulary';

/**
 * The sign is checked before the deposit flag, so a deposit with a negative amount is called a
 * refund.
 */
const kindOf = ({ amount, isDeposit }: InvoiceMoney) =>
  amount < 0 ? 'Refund' : isDeposit ? 'Deposit' : 'Payment';

/** What was paid and given back on an invoice, by whom, and why. */
export const PaymentsCard = ({ of = [] }: { of?: readonly InvoiceMoney[] }) =>
  of.length > 0 && (
    <Box mt="md">
      <PageCard title="Payments" flush>
        <Rows label="Payments" rows={of} pageSize={10}>
          {payment => (
            <Row
              key={of.indexOf(payment)}
              title={`${kindOf(payment)} · ${INVOICE_PAYMENT_METHODS.label(payment.method)}`}
              detail={
                <>
                  {[payment.at && formatDay(dateOnly(payment.at as DateValue)), payment.cashierName]
                    .filter(Boolean)
                    .join(' · ')}
                  {payment.notes && <div>{payment.notes}</div>}
                </>
              }
            >
              {payment.amount < 0 ? `− ${formatMoney(-payment.amount)}` : formatMoney(payment.amount)}
            </Row>
          )}
        </Rows>
      </PageCard>
    </Box>
  );
