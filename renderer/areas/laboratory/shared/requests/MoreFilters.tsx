import { Button, Popover, Stack } from '@mantine/core';
import { IconAdjustmentsHorizontal } from '@tabler/icons-react';
import type { ReactNode } from 'react';

interface MoreFiltersProps {
  /** How many of them narrow the list now: what hides something stays in sight. */
  set: number;
  children: ReactNode;
}

/** Filters that are seldom needed, behind one button. */
export const MoreFilters = ({ set, children }: MoreFiltersProps) => (
  <Popover position="bottom-end" width={260} withinPortal>
    <Popover.Target>
      <Button variant={set > 0 ? 'light' : 'default'} leftSection={<IconAdjustmentsHorizontal size={16} />}>
        Filters{set > 0 && ` (${set})`}
      </Button>
    </Popover.Target>
    <Popover.Dropdown>
      <Stack gap="sm">{children}</Stack>
    </Popover.Dropdown>
  </Popover>
);
