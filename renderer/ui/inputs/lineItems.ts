import { asNumber } from '#core/kit/answers';
import { sumMoney, timesMoney } from '#core/kit/cents';

/** A thing that is asked for, bought or used, as somebody enters it. */
export interface LineItem {
  name: string;
  /** "" while there is none. */
  qty: number | '';
  unit: string;
  unitPrice?: number | '';
  /** The record of a store that it is. */
  partId?: string;
}

export const emptyLine = (): LineItem => ({ name: '', qty: 1, unit: '', unitPrice: '' });

/** Lines that name something and say how much, as servers take them. */
export const cleanLineItems = (lines: readonly LineItem[]) =>
  lines
    .filter(({ name, qty }) => name.trim() !== '' && Number(qty) > 0)
    .map(({ name, qty, unit, unitPrice, partId }) => ({
      name: name.trim(),
      qty: Number(qty),
      unit: unit.trim() || null,
      unitPrice: asNumber(unitPrice) ?? null,
      partId: partId || null,
    }));

/** What they cost together; a missing price counts nothing. */
export const totalOfLines = (lines: readonly { qty: unknown; unitPrice?: unknown }[]): number =>
  sumMoney(lines.map(({ qty, unitPrice }) => timesMoney(unitPrice, qty)));
