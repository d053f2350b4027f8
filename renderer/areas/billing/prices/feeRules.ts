import { formatMoney } from '#core/display/money';
import type { Fields } from '#core/kit/answers';
import { addDays, formatDay, today } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import type { BillingDoctorEntry } from '../services/billingDoctors';
import { type FeeScheduleItem, otherTime } from '../services/feeScheduleService';

export interface FeeDraft {
  serviceCode: string;
  category: string;
  /** Whose own fee it is; without one it is the facility's. */
  doctor: BillingDoctorEntry | null;
  description: string;
  standardPrice: number | '';
  currency: string;
  effectiveFrom: string;
  effectiveTo: string;
  notes: string;
}

/** A doctor's own consultation fee stands in their staff record, not in the price list. */
export const setsDoctorFee = ({ category, doctor }: Pick<FeeDraft, 'category' | 'doctor'>): boolean =>
  category === 'consultation' && doctor !== null;

const wrongEnd = (from: string, to: string) =>
  to !== '' && to < from ? { effectiveTo: 'Effective To must be on or after Effective From.' } : {};

export function checkNewFee(form: FeeDraft, on = today()): Problems<FeeDraft> {
  const { standardPrice, effectiveFrom, effectiveTo, description } = form;
  const price =
    standardPrice === '' || standardPrice < 0
      ? { standardPrice: 'Standard price must be zero or more.' }
      : {};
  if (setsDoctorFee(form)) return price;
  const isPast = effectiveTo !== '' && effectiveTo < on;
  return {
    ...price,
    ...wrongEnd(effectiveFrom, effectiveTo),
    ...(isPast && { effectiveTo: 'Effective To is in the past. Pick today or a future date.' }),
    ...(!description.trim() && { description: 'Enter a description.' }),
  };
}

export interface FeeEdit {
  description: string;
  standardPrice: number | '';
  effectiveFrom: string;
  effectiveTo: string;
  isActive: boolean;
  notes: string;
}

/** An item that has ended already may still get another name: only a new end must lie ahead. */
export function checkFeeEdit(form: FeeEdit, item: FeeScheduleItem, on = today()): Problems<FeeEdit> {
  const { description, standardPrice, effectiveFrom, effectiveTo } = form;
  const isPast = effectiveTo !== '' && effectiveTo < on && effectiveTo !== item.effectiveTo;
  return {
    ...(!description.trim() && { description: 'Enter a description.' }),
    ...((standardPrice === '' || standardPrice < 0) && {
      standardPrice: 'Standard price must be zero or more.',
    }),
    ...wrongEnd(effectiveFrom, effectiveTo),
    ...(isPast && {
      effectiveTo: 'Effective To is in the past. Deactivate the item instead, or pick a future date.',
    }),
  };
}

/**
 * A price that begins later leaves the days until then without one; today's is gone with the change. Nothing where
 * no price is lost.
 */
export function priceGap(form: FeeEdit, item: FeeScheduleItem, on = today()): string | undefined {
  const isLater = form.effectiveFrom > on && otherTime(item, on) === '' && item.isActive;
  const { standardPrice: price, effectiveFrom: from } = form;
  if (!isLater || (price === item.standardPrice && from === item.effectiveFrom)) return undefined;
  const before = addDays(from, -1);
  return `${formatMoney(item.standardPrice)} ends at once, and until ${formatDay(from)} there is no other price. To prepare a price, add a new item from ${formatDay(from)} and let this one end on ${formatDay(before)}.`;
}

export const newFeeBody = (form: FeeDraft): Fields => ({
  serviceCode: form.serviceCode.trim().toUpperCase() || undefined,
  category: form.category,
  description: form.description.trim(),
  standardPrice: Number(form.standardPrice),
  currency: form.currency.trim() || 'USD',
  effectiveFrom: form.effectiveFrom || undefined,
  effectiveTo: form.effectiveTo || undefined,
  notes: form.notes.trim() || undefined,
});

/** Only what was changed; an emptied field is cleared by name. */
export function feeEditBody(form: FeeEdit, before: FeeEdit): Fields {
  const changed = (Object.keys(form) as (keyof FeeEdit)[]).filter(name => form[name] !== before[name]);
  return Object.fromEntries(changed.map(name => [name, form[name] === '' ? null : form[name]]));
}
