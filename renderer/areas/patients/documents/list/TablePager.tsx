import { Button, Group, NativeSelect, Text } from '@mantine/core';
import { pageCount, pageText } from '#ui/table/tableRules';

export interface PagerState {
  /** From 1. */
  page: number;
  size: number;
  total: number;
  onPage: (page: number) => void;
  onSize: (size: number) => void;
}

interface TablePagerProps {
  table: PagerState;
  sizes?: readonly number[];
}

/** The pages of a long table, with a choice of their length. */
export function TablePager({ table, sizes = [10, 25, 50] }: TablePagerProps) {
  const { page, size, total, onPage, onSize } = table;
  const pages = total === 0 ? 0 : pageCount(total, size);
  const current = Math.min(page, pages);
  const step = (label: string, name: string, to: number, disabled: boolean) => (
    <Button
      variant="default"
      size="compact-sm"
      aria-label={name}
      disabled={disabled}
      onClick={() => onPage(to)}
    >
      {label}
    </Button>
  );
  return (
    <Group justify="space-between" px="md" py="xs">
      <Text fz="sm" c="dimmed" role="status">
        {pageText(current, size, total)}
      </Text>
      <Group gap="xs">
        <NativeSelect
          aria-label="Rows per page"
          size="xs"
          value={String(size)}
          data={sizes.map(each => ({ value: String(each), label: `${each} / page` }))}
          onChange={event => onSize(Number(event.currentTarget.value))}
        />
        {step('«', 'First page', 1, current <= 1)}
        {step('Prev', 'Previous page', current - 1, current <= 1)}
        {step('Next', 'Next page', current + 1, current >= pages)}
        {step('»', 'Last page', pages, current >= pages)}
      </Group>
    </Group>
  );
}
