import { Select, type SelectProps } from '@mantine/core';
import { type CountryRecord, countryLabel } from '../vocabulary';

interface CountrySelectProps
  extends Pick<SelectProps, 'label' | 'aria-label' | 'disabled' | 'error' | 'w' | 'placeholder'> {
  /** A code, or empty for none. */
  value: string;
  onChange: (code: string) => void;
  countries: readonly CountryRecord[];
  /** Offers no country under this name. */
  empty?: string;
}

/** One country, by its name or code. */
export function CountrySelect({ value, onChange, countries, empty, ...field }: CountrySelectProps) {
  return (
    <Select
      {...field}
      searchable
      allowDeselect={false}
      data={[
        ...(empty ? [{ value: '', label: empty }] : []),
        ...countries.map(({ code }) => ({ value: code, label: countryLabel(countries, code) })),
      ]}
      value={value === '' && !empty ? null : value}
      onChange={code => onChange(code ?? '')}
    />
  );
}
