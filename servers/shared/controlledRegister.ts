import { accountName } from '#servers/kit/accounts';
import type { ControlledLog } from '#servers/sample/controlledRegister';
import { packName, type StockBatch } from '#servers/sample/pharmacyStock';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { pharmacyOf, stockOfPharmacy } from './pharmacyShelves';

/** The book of controlled drugs follows whatever else changes the shelf. Call it once that has changed. */
export function enterInRegister(
  call: Call,
  product: StockBatch,
  movementType: 'receipt' | 'wastage' | 'adjustment',
  quantity: number,
  more: Fields = {},
): void {
  const { medicineId, unit, batchNumber } = product;
  // What another pharmacy has witnessed is taken back in its own book.
  const pharmacy = more.facilityId ?? pharmacyOf(call);
  const book = call.table<ControlledLog>('ehr:controlled-logs');
  const last = book
    .by('medicineId', medicineId)
    .filter(entry => entry.facilityId === pharmacy)
    .reduce<ControlledLog | undefined>((a, b) => (a && a.sequence > b.sequence ? a : b), undefined);
  const onShelf = stockOfPharmacy(call)
    .by('medicineId', medicineId)
    .filter(batch => batch.facilityId === pharmacy)
    .reduce((sum, batch) => sum + batch.quantity, 0);
  // An adjustment carries its own sign.
  const change = movementType === 'wastage' ? -quantity : quantity;
  book.add({
    medicineId,
    medicineName: packName(product),
    movementType,
    quantityDispensed: quantity,
    units: unit,
    batchNumber,
    sequence: book.size,
    runningBalance: last ? Math.max(0, last.runningBalance + change) : onShelf,
    enteredById: call.user._id,
    enteredByName: accountName(call.user),
    facilityId: pharmacy,
    ...more,
  });
}
