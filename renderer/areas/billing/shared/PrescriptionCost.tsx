import {
  computeLinePrice,
  pricedPartOf,
  summarisePrescriptionPricing,
} from '#areas/pharmacy/services/prescriptionPricing';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { asText } from '#core/kit/answers';

/** An amount in the facility's currency. */
export const MoneyValue = ({ value }: { value: unknown }) => formatMoney(value);

interface PrescriptionUnitCostProps {
  /** `unitPrice` is missing where the pharmacy has none. */
  priceInfo?: { unitPrice?: number | null } | null;
  quantity?: number | string;
  quantityUnit?: string;
  className?: string;
}

/** What one unit of a medicine costs, and the quantity that is prescribed. */
export function PrescriptionUnitCost(props: PrescriptionUnitCostProps) {
  const { priceInfo, quantity, quantityUnit, className = 'pm-rx-cost' } = props;
  if (!priceInfo) return null;
  const { unitPrice } = priceInfo;
  const cost = computeLinePrice(unitPrice, quantity);
  return (
    <div className={className}>
      {unitPrice === undefined || unitPrice === null ? (
        'Price not set at this pharmacy'
      ) : (
        <>
          <MoneyValue value={unitPrice} /> each
          {cost !== null && (
            <>
              {' · Estimated cost '}
              <MoneyValue value={cost} /> ({asText(quantity)} {quantityUnit || 'units'})
            </>
          )}
        </>
      )}
    </div>
  );
}

/** The cost of one line, behind its text; nothing where it is not known. */
export function PrescriptionLineCost({ data, className = 'rx-cost' }: { data: object; className?: string }) {
  const { unitPrice, quantityToDispense } = pricedPartOf(data);
  const cost = computeLinePrice(unitPrice, quantityToDispense);
  if (cost === null) return null;
  return (
    <span className={className}>
      {' · '}
      <MoneyValue value={cost} />
    </span>
  );
}

/** What a prescription will cost together, as far as its prices are known. */
export function PrescriptionEstimatedTotal({
  items,
  className = 'rx-total',
}: {
  items: readonly object[];
  className?: string;
}) {
  const { total, priced, unpriced } = summarisePrescriptionPricing(items);
  if (priced === 0) return null;
  return (
    <div className={className}>
      Estimated total <MoneyValue value={total} />
      {unpriced > 0 && ` (${counted(unpriced, 'item')} without a price)`}
    </div>
  );
}
