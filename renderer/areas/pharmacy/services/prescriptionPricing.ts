import { asNumber, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { sumMoney, timesMoney } from '#core/kit/cents';
import { plainStrength, splitDrugStrength } from './medicineNames';
import { type PricedMedicine, pharmacyService } from './pharmacyService';

/** What a line costs; null where the price or the quantity is not known. */
export function computeLinePrice(unitPrice: unknown, quantity: unknown): number | null {
  const price = asNumber(unitPrice);
  const count = asNumber(quantity);
  return price === undefined || count === undefined || count <= 0 ? null : timesMoney(price, count);
}

export interface PrescriptionPricing {
  total: number;
  priced: number;
  unpriced: number;
}

/** A line's price facts stand on it, or in its `data`. */
export const pricedPartOf = (line: object): Fields => {
  const { data } = line as Fields;
  return isRecord(data) ? data : (line as Fields);
};

export function summarisePrescriptionPricing(lines: readonly object[]): PrescriptionPricing {
  const prices = lines
    .map(pricedPartOf)
    .map(({ unitPrice, quantityToDispense }) => computeLinePrice(unitPrice, quantityToDispense));
  const known = prices.filter(price => price !== null);
  return {
    total: sumMoney(known),
    priced: known.length,
    unpriced: prices.length - known.length,
  };
}

const same = (a: unknown, b: string) => plainStrength(a) === plainStrength(b);

/** The price of one unit at the linked pharmacy; null where it has none, or could not be asked. */
export async function lookupLinkedMedicinePrice(
  label: string,
  medicineId?: string | null,
): Promise<number | null> {
  const { name, strength } = splitDrugStrength(label);
  if (!name) return null;
  const found = await pharmacyService
    .searchGlobalMedicines({ limit: 20, search: name, scope: 'linked' })
    .catch((): PricedMedicine[] => []);
  const match =
    found.find(each => medicineId && idOf(each) === medicineId) ??
    found.find(each => same(each.name, name) && (!strength || same(each.strength, strength)));
  return asNumber(firstOf(match?.unitPrice)) ?? null;
}
