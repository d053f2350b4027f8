import { counted } from '#core/display/counts';
import { dateOnly } from '#core/kit/dates';
import { formatShortDate } from '../services/doseStatus';
import type { VaccineStockBatch, VaccineStockItem } from '../services/immunizationService';

/** "auto", "manual", or the identifier of a batch; empty while nobody has chosen. */
export interface DoseSource {
  source: string;
  lotNumber: string;
  /** A day of the calendar, or empty. */
  expirationDate?: string;
}

export interface NamedDose {
  vaccineName: string;
  seriesName?: string;
}

const IMMUNOGLOBULIN = /immun[oe]\s*globulin|\big\b|antiserum|antitoxin|anti-?venom/i;
const plain = (name = '') => name.toLowerCase().replace(/[^a-z0-9]/g, '');

/** Whether a pharmacy item may be this vaccine, by its name. */
export function stockItemMatchesVaccine(item: Pick<VaccineStockItem, 'drugName'>, dose: NamedDose): boolean {
  const names = [dose.vaccineName, dose.seriesName ?? ''];
  if (IMMUNOGLOBULIN.test(item.drugName) && !names.some(name => IMMUNOGLOBULIN.test(name))) return false;
  const drug = plain(item.drugName);
  return names.map(plain).some(name => name.length > 1 && drug.includes(name));
}

export const doses = (count: number): string => counted(count, 'dose');

const openDoses = (batch: VaccineStockBatch) => batch.openVialDosesLeft ?? 0;
const expiry = (batch: VaccineStockBatch) => formatShortDate(dateOnly(batch.expiryDate));

export const formatBatchOption = (batch: VaccineStockBatch): string =>
  `Lot ${batch.batchNumber} · exp ${expiry(batch)} · ${batch.remainingQuantity ?? 0} left${
    openDoses(batch) > 0 ? ` · open vial: ${doses(openDoses(batch))}` : ''
  }`;

const linkedItem = (stock: readonly VaccineStockItem[], linkedCode?: string) =>
  linkedCode ? stock.find(item => item.drugCode === linkedCode) : undefined;

/** The batch from which the server takes a dose by itself: an open vial, else the first to expire. */
const batchOfItem = (item: VaccineStockItem | undefined): VaccineStockBatch | undefined =>
  item?.batches.find(batch => openDoses(batch) > 0) ?? item?.batches[0];

/** Where a dose most likely came from. A product of another name is offered, never taken for it. */
export function usualSource(
  dose: NamedDose,
  stock: readonly VaccineStockItem[],
  linkedCode?: string,
  isOffline = false,
): string {
  const linked = linkedItem(stock, linkedCode);
  // Without a connection nobody but the person knows which vial it was.
  if (linked?.batches.length) return isOffline ? '' : 'auto';
  if (linkedCode || isOffline) return 'manual';
  const names = [dose.vaccineName, dose.seriesName ?? ''].map(plain).filter(Boolean);
  const same = stock.find(
    item => item.batches.length > 0 && names.includes(plain(item.drugName).replace(/vaccine$/, '')),
  );
  return same?.batches[0]?._id ?? 'manual';
}

interface Option {
  value: string;
  label: string;
}
export type SourceOption = Option | { group: string; items: Option[] };

/** What may be chosen, in order; "auto" first. */
export function sourceOptions(
  dose: NamedDose,
  stock: readonly VaccineStockItem[],
  linkedCode?: string,
  isOffline = false,
): SourceOption[] {
  const linked = linkedItem(stock, linkedCode);
  const batch = batchOfItem(linked);
  const optionsOf = (item: VaccineStockItem) =>
    item.batches.map(each => ({ value: each._id, label: formatBatchOption(each) }));
  const others = stock.filter(
    item => item !== linked && item.batches.length > 0 && stockItemMatchesVaccine(item, dose),
  );
  const from =
    batch && openDoses(batch) > 0 ? `(open vial, ${doses(openDoses(batch))} left)` : '(earliest expiry)';
  return [
    ...(linked && batch && !isOffline
      ? [{ value: 'auto', label: `Pharmacy · ${linked.drugName} — lot ${batch.batchNumber} ${from}` }]
      : []),
    ...(linked && linked.batches.length > (isOffline ? 0 : 1)
      ? [{ group: `${linked.drugName} — pick a lot`, items: optionsOf(linked) }]
      : []),
    ...others.map(item => ({ group: item.drugName, items: optionsOf(item) })),
    { value: 'manual', label: 'Not from pharmacy stock — type the lot' },
  ];
}

/** The batch that is on the screen for a choice, if it names one. */
export function shownBatch(
  source: string,
  stock: readonly VaccineStockItem[],
  linkedCode?: string,
): VaccineStockBatch | undefined {
  if (source === 'auto') return batchOfItem(linkedItem(stock, linkedCode));
  return stock.flatMap(item => item.batches).find(batch => batch._id === source);
}

/** "Expires 31 May 2027 · leaves 5 doses in the open vial" */
export function vialDetail(batch: VaccineStockBatch | undefined): string {
  if (!batch) return '';
  const open = openDoses(batch);
  const left =
    open > 0
      ? `leaves ${doses(open - 1)} in the open vial`
      : `takes 1 of ${batch.remainingQuantity ?? 0} in stock`;
  return `Expires ${expiry(batch)} · ${left}`;
}
