import { Group, Pagination } from '@mantine/core';

interface SurveillancePaginationProps {
  page: number;
  totalPages: number;
  onPage: (page: number) => void;
  /** Where several lists stand on one screen: whose pages these are. */
  label?: string;
}

/** The pager under lists that the surveillance server pages by number. */
export function SurveillancePagination(props: SurveillancePaginationProps) {
  const { page, totalPages, onPage, label = 'Pages' } = props;
  if (totalPages <= 1) return null;
  return (
    <Group component="nav" aria-label={label} justify="flex-end" px="md" py="sm">
      <Pagination
        size="sm"
        total={totalPages}
        value={page}
        onChange={onPage}
        getControlProps={control => ({ 'aria-label': `${control} page` })}
        getItemProps={number => ({ 'aria-label': `Page ${number}` })}
      />
    </Group>
  );
}
