/*
 * Draws the searchable select in which a ward form chooses its ward, and tells wards that have not
 * come yet from a list that is empty.
 */
import { Select } from '@mantine/core';
import type { ReactNode } from 'react';
import type { SuppliedWard } from '../services/wardSupplyCalls';

interface WardPickerProps {
  /** Undefined while nobody knows them: they load, or could not be loaded. */
  wards: readonly SuppliedWard[] | undefined;
  value: string;
  onChange: (wardId: unknown) => void;
  error?: ReactNode;
}

/**
 * The empty string that a form holds before a choice becomes null, Mantine's value for nothing
 * selected.
 */
export const WardPicker = ({ wards, value, ...field }: WardPickerProps) => (
  <Select
    label="Ward"
    withAsterisk
    searchable
    openOnFocus={false}
    placeholder="Select ward..."
    data={wards?.map(({ id, name }) => ({ value: id, label: name })) ?? []}
    description={
      wards
        ? wards.length === 0 && 'No wards found — create wards in Bed Management (Admin dashboard) first.'
        : 'The wards have not been loaded yet.'
    }
    {...field}
    value={value || null}
  />
);
