import { Button, Popover, Select, Stack } from '@mantine/core';
import { IconAdjustmentsHorizontal } from '@tabler/icons-react';
import { LAB_PRIORITIES } from './turnaround';

interface MoreFiltersProps {
  /** From `useRegister`. */
  of: {
    filters: { urgency: string; test: string };
    field: (name: 'urgency' | 'test') => { value: string; onChange: (value: string | null) => void };
  };
  /** The names of the tests in the list. */
  tests: string[];
}

/** Filters that are seldom needed, behind one button; how many of them hide something stays in sight. */
export function MoreFilters({ of, tests }: MoreFiltersProps) {
  const set = [of.filters.urgency, of.filters.test].filter(Boolean).length;
  return (
    <Popover position="bottom-end" width={260} withinPortal>
      <Popover.Target>
        <Button variant={set > 0 ? 'light' : 'default'} leftSection={<IconAdjustmentsHorizontal size={16} />}>
          Filters{set > 0 && ` (${set})`}
        </Button>
      </Popover.Target>
      <Popover.Dropdown>
        <Stack gap="sm">
          <Select
            label="Urgency"
            placeholder="All Urgency"
            clearable
            comboboxProps={{ withinPortal: false }}
            data={LAB_PRIORITIES.options}
            {...of.field('urgency')}
          />
          <Select
            label="Test type"
            placeholder="All Test Types"
            clearable
            searchable
            comboboxProps={{ withinPortal: false }}
            data={tests}
            {...of.field('test')}
          />
        </Stack>
      </Popover.Dropdown>
    </Popover>
  );
}
