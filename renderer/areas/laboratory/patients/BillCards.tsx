/*
 * Loads the laboratory bills of one patient and draws a card for each, with its items, total and
 * payment. The service's answers are turned into bills while loading, so the drawing below relies
 * on one shape only. Amounts are formatted with the currency of their own bill, and nothing is
 * added up across bills.
 */
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { labPatientsService } from '../services/labPatientsService';
import { type Bill, toBill } from './historyRules';

/** Each bill stays in the currency in which it was written. */
const moneyOf = ({ currency }: Bill, amount: number): string => formatMoney(amount, { currency });

/** What a patient was billed for laboratory work. */
export function BillCards({ patientId }: { patientId: string }) {
  // An empty patientId means that the patient is not known yet. Nothing is requested then, and the
  // waiting text below explains why, which is not the same as having no bills.
  const bills = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => (await labPatientsService.getPatientBills(patientId, signal)).map(toBill),
    changes: ['lab-invoices'],
  });
  // The status is a pair of text and colour. The paid amount is left out only when it is
  // undefined; a payment of 0 is still shown.
  return (
    <Loaded
      from={bills}
      failed="The bills could not be loaded."
      empty="No bills"
      waiting={
        <p>The laboratory does not know yet who this patient is, so there are no bills to look for.</p>
      }
    >
      {rows =>
        rows.map(bill => (
          <article className="lab-visit" key={bill.id}>
            <header>
              <div>
                <b>{bill.number}</b>
                <p>{formatDay(bill.date)}</p>
              </div>
              <Tag color={bill.status[1]}>{bill.status[0]}</Tag>
            </header>
            <ul>
              {bill.items.map((item, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two items may be the same test
                <li key={place}>
                  <span>{item.name}</span>
                  <span />
                  <span>{moneyOf(bill, item.amount)}</span>
                </li>
              ))}
            </ul>
            <footer>
              <span>{bill.method}</span>
              <b>{moneyOf(bill, bill.total)}</b>
              {bill.paid !== undefined && <span>(Paid: {moneyOf(bill, bill.paid)})</span>}
            </footer>
          </article>
        ))
      }
    </Loaded>
  );
}
