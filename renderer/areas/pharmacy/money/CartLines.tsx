/*
 * Draws the cart of a sale as a table with editable quantities and the sums below it. The
 * component holds no state: the cart, the quantities being typed and the busy flags live in the
 * sale object that the caller passes in, and changes go back through its methods. The sums come
 * from saleTotals, fed with the entered discount and the tax rate chosen here.
 */
import { CloseButton } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { getTaxRate } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { NumberField } from '#ui/inputs/NumberField';
import { saleTotals } from './saleRules';
import type { Sale } from './useSale';

interface CartLinesProps {
  sale: Sale;
  /**
   * Shown in place of the whole table, sums included, when the cart has no lines.
   */
  empty: string;
  /** In percent, as entered so far; without a tax the usual one is charged. */
  discount?: number | string;
  tax?: number | string;
}

/** What is in the cart, with its quantities to be changed, and what it comes to. */
export function CartLines({ sale, empty, discount, tax = '' }: CartLinesProps) {
  // Compares with the empty text instead of testing for falsy, so an entered 0 stays 0 percent and
  // doesn't bring back the usual rate.
  const taxRate = tax === '' ? getTaxRate() : tax;
  // A quantity being typed takes precedence over the cart's own. Typing only goes to sale.type;
  // leaving the field commits it, and Enter just leaves the field, so there is one way to commit.
  // Nothing is committed if nothing was typed. Negative sums are formatted as positive amounts
  // behind a minus sign.
  return (
    <Loaded
      from={sale.cart}
      failed="The cart could not be loaded."
      isEmpty={({ lines }) => lines.length === 0}
      empty={empty}
    >
      {({ lines, ...sums }) => (
        <table className="sale-lines" aria-label="Cart">
          <thead>
            <tr>
              <th>Medicine</th>
              <th>Quantity</th>
              <th>Unit</th>
              <th>Amount</th>
              <th />
            </tr>
          </thead>
          <tbody>
            {lines.map(line => (
              <tr key={line.id}>
                <td>{line.description}</td>
                <td>
                  <NumberField
                    aria-label={`Quantity of ${line.description}`}
                    size="xs"
                    w={76}
                    min={0}
                    decimals={0}
                    value={sale.typed[line.id] ?? line.qty}
                    disabled={sale.busy}
                    onChange={quantity => sale.type(line, quantity)}
                    onBlur={() => sale.typed[line.id] !== undefined && void sale.commit(line)}
                    onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
                  />
                </td>
                <td>{formatMoney(line.unit)}</td>
                <td>{formatMoney(line.amount)}</td>
                <td>
                  <CloseButton
                    size="sm"
                    aria-label={`Take out ${line.description}`}
                    disabled={sale.busy || sale.isChanging}
                    onClick={() => void sale.remove(line)}
                  />
                </td>
              </tr>
            ))}
          </tbody>
          <tfoot>
            {saleTotals(sums, discount, taxRate).map(([label, amount]) => (
              <tr key={label} data-strong={label === 'Total' || undefined}>
                <th colSpan={3}>{label}</th>
                <td>{amount < 0 ? `− ${formatMoney(-amount)}` : formatMoney(amount)}</td>
                <td />
              </tr>
            ))}
          </tfoot>
        </table>
      )}
    </Loaded>
  );
}
