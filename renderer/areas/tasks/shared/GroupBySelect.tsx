/*
 * A labelled select that hands the chosen grouping to its parent, which holds the value.
 */
import { Group, Select, Text } from '@mantine/core';
import { useId } from 'react';
import type { TaskGrouping } from './GroupedTaskList';

interface GroupBySelectProps {
  options: readonly { value: TaskGrouping; label: string }[];
  value: TaskGrouping;
  /**
   * Gets "none" should the select report no choice.
   */
  onChange: (grouping: TaskGrouping) => void;
}

export function GroupBySelect({ options, value, onChange }: GroupBySelectProps) {
  // Ties the visible text to the select, which has no label of its own.
  const id = useId();
  return (
    <Group gap="xs" wrap="nowrap">
      <Text id={id} size="sm" c="gray.7" style={{ whiteSpace: 'nowrap' }}>
        Group by
      </Text>
      <Select
        aria-labelledby={id}
        w={130}
        allowDeselect={false}
        data={[...options]}
        value={value}
        onChange={chosen => onChange((chosen ?? 'none') as TaskGrouping)}
      />
    </Group>
  );
}
