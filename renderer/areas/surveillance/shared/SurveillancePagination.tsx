import { Group, Text } from '@mantine/core';
import { PageButtons } from '#ui/table/PageButtons';

interface SurveillancePaginationProps {
  page: number;
  totalPages: number;
  onPage: (page: number) => void;
  /** Where several lists stand on one screen: whose pages these are. */
  label?: string;
  /** Which rows these are; it stands there on a single page, too. */
  caption?: string;
}

/** The pager under lists that the surveillance server pages by number. */
export function SurveillancePagination(props: SurveillancePaginationProps) {
  const { page, onPage, label = 'Pages', caption } = props;
  // A page that failed, or is gone, must leave a way back.
  const pages = Math.max(props.totalPages, page);
  if (pages <= 1 && !caption) return null;
  return (
    <Group component="nav" aria-label={label} justify="flex-end" px="md" py="sm">
      {caption && (
        <Text size="sm" c="dimmed" mr="auto" role="status">
          {caption}
        </Text>
      )}
      {pages > 1 && <PageButtons page={page} pages={pages} onPage={onPage} />}
    </Group>
  );
}
