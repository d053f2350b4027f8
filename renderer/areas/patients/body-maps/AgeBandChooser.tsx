import { Select } from '@mantine/core';
import { AGE_BANDS, type AgeBand } from '../services/bodyRegions';

interface AgeBandChooserProps {
  label: string;
  value: AgeBand | null;
  onChange: (band: AgeBand | null) => void;
}

/** Where no date of birth is on record, somebody says how old the patient is. */
export const AgeBandChooser = ({ label, value, onChange }: AgeBandChooserProps) => (
  <Select
    label={label}
    placeholder="Choose…"
    data={[...AGE_BANDS]}
    value={value}
    onChange={band => onChange(band as AgeBand | null)}
    maw={440}
    mb="md"
  />
);
