import { isActiveStay, type Stay } from '#areas/inpatient/services/stay';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { isOfTheWard } from '#core/clinical/wardMedicines';
import { parseMoment } from '#core/kit/dates';

const timeOf = (time: string) => parseMoment(time)?.getTime() ?? Number.NaN;

/** Ordered for a stay that is over, and only a ward gives it: whoever has gone home does not take it. */
export function isLeftFromWard(order: MedicationOrder, stays: readonly Stay[]): boolean {
  if (!isOfTheWard(order) || stays.some(isActiveStay)) return false;
  const at = timeOf(order.prescribedAt);
  return stays.some(
    ({ _id, admissionDate, dischargeDate }) =>
      dischargeDate !== '' &&
      (order.encounterId === _id || (at >= timeOf(admissionDate) && at <= timeOf(dischargeDate))),
  );
}
