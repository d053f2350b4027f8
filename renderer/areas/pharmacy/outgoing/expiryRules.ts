import { asNumber, asText, firstOf, idOf, inside } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { packName } from '../services/medicineNames';
import type { StockItem } from '../services/stockCalls';
import { daysToExpiry } from '../stock/expiry';

/** How soon something expires, the nearest first; each batch belongs to one of them. */
export const EXPIRY_HORIZONS = [
  { key: 'expired', label: 'Expired', until: -1, color: 'critical' },
  { key: 'month', label: '30 days', until: 30, color: 'urgent' },
  { key: 'two-months', label: '31 to 60 days', until: 60, color: 'warning' },
  { key: 'three-months', label: '61 to 90 days', until: 90, color: 'warning' },
  { key: 'half-year', label: '3 to 6 months', until: Number.POSITIVE_INFINITY, color: 'info' },
] as const;

export type HorizonKey = (typeof EXPIRY_HORIZONS)[number]['key'];

export const horizonOf = (days: number | undefined) =>
  days === undefined ? undefined : EXPIRY_HORIZONS.find(({ until }) => days <= until);

/** A batch that expires soon, or has. */
export interface ExpiryAlert {
  id: string;
  medicineId: string;
  medicineName: string;
  batch: string;
  supplier: string;
  quantity: number;
  unitPrice: number;
  /** "YYYY-MM-DD", or empty. */
  expiryDate: string;
  days?: number;
  isControlled: boolean;
}

export function expiryAlertOf(alert: StockItem): ExpiryAlert {
  const [medicine, stock] = [inside(alert.medicine), inside(alert.stockInventory)];
  const name = firstOf(alert.medicineName, medicine.name, stock.medicineName, alert.drugName, alert.name);
  const prices = [alert.unitPrice, alert.price, alert.costPrice, medicine.unitPrice, stock.costPrice];
  const expiryDate = dateOnly(asText(firstOf(alert.expiryDate, alert.expiry)));
  return {
    id: idOf(alert),
    medicineId: asText(firstOf(alert.medicineId, medicine.id)),
    medicineName: packName({ ...alert, medicineName: name }),
    batch: asText(firstOf(alert.batchNumber, alert.batch)),
    supplier: asText(alert.supplier),
    quantity: asNumber(firstOf(alert.quantity, alert.stock)) ?? 0,
    unitPrice: asNumber(firstOf(...prices)) ?? 0,
    expiryDate,
    days: daysToExpiry(expiryDate),
    isControlled: alert.isControlledDrug === true,
  };
}

export const atRisk = ({ quantity, unitPrice }: ExpiryAlert): number => quantity * unitPrice;
