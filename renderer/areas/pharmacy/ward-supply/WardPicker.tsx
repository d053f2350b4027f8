import { Select } from '@mantine/core';
import type { ReactNode } from 'react';
import type { SuppliedWard } from '../services/wardSupplyCalls';

interface WardPickerProps {
  wards: readonly SuppliedWard[];
  value: string;
  onChange: (wardId: unknown) => void;
  error?: ReactNode;
}

export const WardPicker = ({ wards, value, ...field }: WardPickerProps) => (
  <Select
    label="Ward"
    withAsterisk
    searchable
    openOnFocus={false}
    placeholder="Select ward..."
    data={wards.map(({ id, name }) => ({ value: id, label: name }))}
    description={
      wards.length === 0
        ? 'No wards found — create wards in Bed Management (Admin dashboard) first.'
        : undefined
    }
    {...field}
    value={value || null}
  />
);
