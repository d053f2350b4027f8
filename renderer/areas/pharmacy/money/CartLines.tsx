import { CloseButton } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { Loaded } from '#ui/data/Loaded';
import { NumberField } from '#ui/inputs/NumberField';
import type { Sale } from './useSale';

/** What is in the cart, with its quantities to be changed; all sums are the server's. */
export function CartLines({ sale, empty }: { sale: Sale; empty: string }) {
  return (
    <Loaded
      from={sale.cart}
      failed="The cart could not be loaded."
      isEmpty={({ lines }) => lines.length === 0}
      empty={empty}
    >
      {({ lines, subtotal, totalDiscount, total }) => (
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
            {totalDiscount > 0 && (
              <>
                <tr>
                  <th colSpan={3}>Subtotal</th>
                  <td>{formatMoney(subtotal)}</td>
                  <td />
                </tr>
                <tr>
                  <th colSpan={3}>Discount</th>
                  <td>− {formatMoney(totalDiscount)}</td>
                  <td />
                </tr>
              </>
            )}
            <tr data-strong>
              <th colSpan={3}>Total before tax</th>
              <td>{formatMoney(total)}</td>
              <td />
            </tr>
          </tfoot>
        </table>
      )}
    </Loaded>
  );
}
