import { ActionIcon, Group, Text } from '@mantine/core';
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import type { Pages } from './TablePages';
import { pageCount, pageText } from './tableRules';

interface ShortPagerProps extends Pages {
  /** What is paged, where several lists stand on a page: "Tasks". */
  label?: string;
}

/** "1 to 6 of 14" with a step back and forth, for lists in small cards; nothing where all rows are seen. */
export function ShortPager({ page, size, total, onPage, label = 'rows' }: ShortPagerProps) {
  const last = pageCount(total, size);
  if (last < 2) return null;
  return (
    <Group
      component="nav"
      aria-label={`Pages of ${label.toLowerCase()}`}
      justify="flex-end"
      gap={4}
      px="md"
      py={8}
    >
      <Text size="xs" c="gray.7" role="status" mr={4}>
        {pageText(page, size, total)}
      </Text>
      <ActionIcon
        variant="default"
        aria-label="Previous page"
        disabled={page <= 1}
        onClick={() => onPage(page - 1)}
      >
        <IconChevronLeft size={16} />
      </ActionIcon>
      <ActionIcon
        variant="default"
        aria-label="Next page"
        disabled={page >= last}
        onClick={() => onPage(page + 1)}
      >
        <IconChevronRight size={16} />
      </ActionIcon>
    </Group>
  );
}
