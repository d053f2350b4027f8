/*
 * Pages a short list in the browser: the hook cuts out the rows to draw, and the pager steps
 * between pages through the same setPage.
 */
import { ActionIcon, Group, Text } from '@mantine/core';
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';

/** The rows of one page of a small board; a page that no longer exists gives way to the last one. */
export function useBoardPage<Row>(rows: readonly Row[], size: number) {
  const [wanted, setPage] = useState(1);
  // No rows still count as one page, so that the clamp below does not pull page down to 0.
  const pages = Math.max(1, Math.ceil(rows.length / size));
  // Clamped on each render instead of resetting the state: of 12 rows with a size of 5, page 3 can
  // be shown; when 7 rows are left, pages is 2 and so is page, while wanted stays 3 and applies
  // again if the rows return.
  const page = Math.min(wanted, pages);
  return { page, pages, setPage, shown: rows.slice((page - 1) * size, page * size) };
}

interface BoardPagerProps {
  page: number;
  pages: number;
  setPage: (page: number) => void;
}

export function BoardPager({ page, pages, setPage }: BoardPagerProps) {
  if (pages < 2) return null;
  return (
    <Group justify="space-between" px="md" py={8}>
      <ActionIcon
        variant="default"
        title="Previous"
        aria-label="Previous"
        disabled={page <= 1}
        onClick={() => setPage(page - 1)}
      >
        <IconChevronLeft size={16} />
      </ActionIcon>
      <Text size="xs" c="dimmed" role="status">
        Page {page} of {pages}
      </Text>
      <ActionIcon
        variant="default"
        title="Next"
        aria-label="Next"
        disabled={page >= pages}
        onClick={() => setPage(page + 1)}
      >
        <IconChevronRight size={16} />
      </ActionIcon>
    </Group>
  );
}
