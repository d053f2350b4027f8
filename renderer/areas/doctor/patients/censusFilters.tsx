/*
 * Offers the period and department dropdowns of the census, both controlled by their parent.
 * Callers use an empty id for all departments, while the Select works with a word of its own; the
 * component translates in both directions.
 */
import { Select } from '@mantine/core';
import { IconBuilding } from '@tabler/icons-react';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import type { CensusDepartment } from './census';

interface PeriodDropdownProps {
  value?: string;
  onChange: (period: string) => void;
}

/** The time that a census speaks of. */
export const PeriodDropdown = ({ value = 'all', onChange }: PeriodDropdownProps) => (
  <PeriodPicker value={value || 'all'} onChange={onChange} />
);

interface DepartmentDropdownProps {
  /** Empty for all. */
  value?: string;
  options: readonly CensusDepartment[];
  onChange: (departmentId: string) => void;
  allLabel?: string;
  ariaLabel?: string;
}

/**
 * Exists only inside the Select and must not equal a department id, since choosing it is reported
 * as an empty id.
 */
const ALL = 'all departments';

export function DepartmentDropdown(props: DepartmentDropdownProps) {
  const { value = '', options, onChange } = props;
  const { allLabel = 'All departments', ariaLabel = 'Filter by department' } = props;
  // A count of 0 is still written, as in "Surgery (0)"; only an undefined count leaves the bare
  // name.
  const entries = options.map(({ id, name, count }) => ({
    value: id,
    label: count === undefined ? name : `${name} (${count})`,
  }));
  return (
    <Select
      aria-label={ariaLabel}
      w={220}
      allowDeselect={false}
      leftSection={<IconBuilding size={16} />}
      data={[{ value: ALL, label: allLabel }, ...entries]}
      value={value || ALL}
      onChange={chosen => onChange(!chosen || chosen === ALL ? '' : chosen)}
    />
  );
}
