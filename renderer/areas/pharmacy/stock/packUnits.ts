/*
 * Carries the four pack fields of a stock row into a form and back into what is sent. packUnitsOf
 * turns missing numbers into "", and that first state is kept, because both packUnitsBody and
 * checkPackUnits compare the form with it.
 */
import type { Fields } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import type { StockRow } from './stockRows';

type Amount = number | '';

/** How a medicine is bought and handed out. */
export interface PackUnits {
  packSize: Amount;
  purchaseUnit: string;
  dispenseUnit: string;
  conversionFactor: Amount;
}

export const packUnitsOf = (row: StockRow): PackUnits => ({
  packSize: row.packSize ?? '',
  purchaseUnit: row.purchaseUnit,
  dispenseUnit: row.dispenseUnit,
  conversionFactor: row.conversionFactor ?? '',
});

/** What was filled in, and what was emptied: else it would be called saved and still be there. */
export function packUnitsBody(units: PackUnits, first: PackUnits): Fields {
  // Trimming comes before the comparison, so a unit of only blanks counts as emptied: "box"
  // changed to " " is sent as null. A filled field is sent even when it is unchanged.
  const entered = Object.entries(units).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() : value,
  ]);
  return Object.fromEntries(
    entered
      .filter(([name, value]) => value !== '' || first[name as keyof PackUnits] !== '')
      .map(([name, value]) => [name, value === '' ? null : value]),
  );
}

/**
 * The two packSize messages cannot meet: a wrong number is still a filled field, so the body is
 * not empty then.
 */
export function checkPackUnits(units: PackUnits, first: PackUnits): Problems<PackUnits> {
  const isWrong = (value: Amount) => value !== '' && !(Number(value) > 0);
  const isEmpty = Object.keys(packUnitsBody(units, first)).length === 0;
  return {
    ...(isWrong(units.packSize) && { packSize: 'Pack size must be a positive number.' }),
    ...(isWrong(units.conversionFactor) && {
      conversionFactor: 'Conversion factor must be a positive number.',
    }),
    ...(isEmpty && { packSize: 'Nothing to save — fill in at least one field.' }),
  };
}
