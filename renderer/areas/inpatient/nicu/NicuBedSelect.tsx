/*
 * Lets a form pick a free newborn cot, or none, from a capacity answer. The field wrapper tests
 * the baby's age first and shows a warning in place of the select once the limit is passed.
 * Otherwise the select decides in order between loading text, nothing, the capacity banner where
 * no newborn ward exists, and the list itself. The chosen bed is held by the caller, with the
 * empty string standing for no bed.
 */
import { Alert, Select, Text } from '@mantine/core';
import type { NicuCapacity } from '#areas/registries/services/nicuCalls';
import type { DateValue } from '#core/kit/dates';
import { isPastNicuAge, NICU_AGE_LIMIT_MESSAGE } from '../services/nicuRules';
import { NicuCapacityBanner, type NicuWardSetup } from './NicuCapacityBanner';

/** Free cots of all newborn units, with the ward's name where there are several. */
function nicuBedOptions(capacity: NicuCapacity): { value: string; label: string }[] {
  // The count takes in full wards too: with two wards, one of them full, the labels still carry
  // the ward's name.
  const wards = capacity.wards ?? [];
  return wards.flatMap(ward =>
    (ward.freeBeds ?? []).map(bed => ({
      value: bed.id,
      label: wards.length > 1 ? `${ward.name} · ${bed.bedNumber}` : bed.bedNumber,
    })),
  );
}

interface NicuBedSelectProps extends NicuWardSetup {
  capacity: NicuCapacity | undefined;
  loading: boolean;
  value: string;
  /** The bed's identifier; empty for none yet. */
  onChange: (bedId: string) => void;
}

/** A cot for a baby; one may come without. */
export function NicuBedSelect(props: NicuBedSelectProps) {
  const { capacity, loading, value, onChange, ...setup } = props;
  // Loading matters only while there is no capacity at all, so a reload with older data at hand
  // keeps the select on screen.
  if (!capacity) return loading ? <Text size="sm">Loading NICU beds…</Text> : null;
  if (!capacity.hasNicuWard) return <NicuCapacityBanner capacity={capacity} loading={loading} {...setup} />;
  const free = nicuBedOptions(capacity);
  // Both texts label the same empty value, so a full unit doesn't stop the form from going on
  // without a bed.
  const none = free.length > 0 ? 'No bed yet' : 'NICU is full: admit without a bed';
  return (
    <Select
      label="NICU bed"
      description={`${capacity.availableBeds ?? free.length} of ${capacity.totalBeds ?? 0} NICU beds free`}
      data={[{ value: '', label: none }, ...free]}
      value={value}
      onChange={bedId => onChange(bedId ?? '')}
      allowDeselect={false}
    />
  );
}

interface NicuBedFieldProps extends Omit<NicuBedSelectProps, 'value' | 'onChange'> {
  bedId: string;
  onBedChange: (bedId: string) => void;
  dateOfBirth?: DateValue;
  gestationalAgeWeeks?: unknown;
}

/** The same, unless the child has outgrown the newborn unit. */
export function NicuBedField(props: NicuBedFieldProps) {
  const { bedId, onBedChange, dateOfBirth, gestationalAgeWeeks, ...select } = props;
  if (isPastNicuAge(dateOfBirth, gestationalAgeWeeks))
    return (
      <Alert color="warning" role="alert">
        {NICU_AGE_LIMIT_MESSAGE}
      </Alert>
    );
  return <NicuBedSelect {...select} value={bedId} onChange={onBedChange} />;
}
