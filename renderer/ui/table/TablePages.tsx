import { Group, Text } from '@mantine/core';
import { useEffect } from 'react';
import { PageButtons } from './PageButtons';
import { pageCount, pageText } from './tableRules';

export interface Pages {
  page: number;
  size: number;
  total: number;
  /** The server does not tell how many there are; `total` is the least. */
  more?: boolean;
  onPage: (page: number) => void;
}

/** "1 to 25 of 148" and the pages; without further pages only the count. */
export function TablePages({ page, size, total, more = false, onPage }: Pages) {
  const last = pageCount(total, size);
  // The last row of the last page may have been removed.
  useEffect(() => {
    if (total > 0 && page > last) onPage(last);
  }, [page, last, total, onPage]);
  const shown = Math.min(page, last);
  return (
    <Group justify="space-between" px="md" py="sm" className="ui-table-foot">
      <Text size="sm" c="dimmed" role="status">
        {pageText(shown, size, total, more)}
      </Text>
      {last > 1 && <PageButtons page={shown} pages={last} onPage={onPage} />}
    </Group>
  );
}
