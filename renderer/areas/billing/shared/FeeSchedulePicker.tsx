import type { TextInputProps } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { getCurrency } from '#core/session/sessionStore';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { type BillingDoctorEntry, consultationText, listBillingDoctors } from '../services/billingDoctors';
import { type FeeScheduleItem, feeScheduleService, otherTime } from '../services/feeScheduleService';
import { FEE_SCHEDULE_CATEGORIES } from '../vocabulary';

/** A priced service, or the consultation of one doctor. */
export interface FeeScheduleOption
  extends Pick<FeeScheduleItem, 'id' | 'serviceCode' | 'category' | 'description'>,
    Partial<Pick<FeeScheduleItem, 'effectiveFrom' | 'effectiveTo'>> {
  /** Missing where the doctor's fee is not fixed. */
  standardPrice?: number;
  /** Missing where it is the facility's. */
  currency?: string;
  doctorId?: string;
  doctorName?: string;
}

interface FeeSchedulePickerProps extends Pick<TextInputProps, 'label' | 'error' | 'required' | 'w' | 'mb'> {
  /** What stands in the field: the description, which may also be typed. */
  value: string;
  onTextChange: (text: string) => void;
  /** Only services of this kind; for consultations the doctors' own fees stand before them. */
  category?: string;
  placeholder?: string;
  ariaLabel?: string;
  onSelect: (option: FeeScheduleOption) => void;
}

const consultationOf = (doctor: BillingDoctorEntry): FeeScheduleOption => ({
  id: `doctor-${doctor.id}`,
  description: consultationText(doctor),
  serviceCode: doctor.specialization || 'Doctor',
  category: 'consultation',
  standardPrice: doctor.consultationFee,
  doctorId: doctor.id,
  doctorName: doctor.name,
});

async function findFees(text: string, category?: string): Promise<FeeScheduleOption[]> {
  if (!text && !category) return [];
  const [{ rows }, doctors] = await Promise.all([
    feeScheduleService.listFeeSchedule({
      page: 1,
      limit: 20,
      isActive: true,
      search: text || undefined,
      category: category || undefined,
    }),
    // Their fees are an addition: without them the price list still helps.
    category === 'consultation' && text
      ? listBillingDoctors({ search: text, limit: 10 }).catch(() => [])
      : [],
  ]);
  const items = rows.filter(
    item => item.isActive && (!category || !item.category || item.category === category),
  );
  return [...doctors.map(consultationOf), ...items];
}

/** Prices are in the facility's currency, unless the item says otherwise. */
export const priceText = ({
  standardPrice = 0,
  currency,
}: Pick<FeeScheduleOption, 'standardPrice' | 'currency'>) =>
  currency && currency !== getCurrency()
    ? `${currency} ${standardPrice.toFixed(2)}`
    : formatMoney(standardPrice);

function detailOf(option: FeeScheduleOption): string {
  const { standardPrice, currency, serviceCode, category } = option;
  if (standardPrice === undefined)
    return 'Consultation fee is not fixed for this doctor — set it in Staff Management';
  const kind = FEE_SCHEDULE_CATEGORIES.label(category);
  return [otherTime(option), priceText({ standardPrice, currency }), serviceCode, kind]
    .filter(Boolean)
    .join(' · ');
}

/** A line's description, with the services of the price list that fit what is typed. */
export function FeeSchedulePicker(props: FeeSchedulePickerProps) {
  const { value, onTextChange, category, placeholder = 'Search fee schedule…', onSelect, ...field } = props;
  return (
    <SuggestInput
      key={category}
      value={value}
      onChange={onTextChange}
      onPick={onSelect}
      search={text => findFees(text, category)}
      itemKey={option => option.id}
      itemName={option => option.description}
      itemSub={detailOf}
      isDisabled={option => option.standardPrice === undefined}
      emptyText={[
        'No fee schedule items found — type to search, or add it under the Fee Schedule tab.',
        category &&
          `Searched in ${FEE_SCHEDULE_CATEGORIES.label(category)} only; choose another kind of line for other services.`,
      ]
        .filter(Boolean)
        .join(' ')}
      placeholder={placeholder}
      {...field}
    />
  );
}
