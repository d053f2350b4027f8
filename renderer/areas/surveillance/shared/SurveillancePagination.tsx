import { Button, Group } from '@mantine/core';

const SHOWN = 7;

/** The pages with a button of their own: seven from a little before the present one. */
export function pagesAround(page: number, totalPages: number): number[] {
  const first = totalPages <= SHOWN ? 1 : Math.max(1, page - 3);
  const count = Math.min(SHOWN, totalPages - first + 1);
  return Array.from({ length: Math.max(0, count) }, (_, at) => first + at);
}

interface SurveillancePaginationProps {
  page: number;
  totalPages: number;
  onPage: (page: number) => void;
}

/** The pager under lists that the surveillance server pages by number. */
export function SurveillancePagination({ page, totalPages, onPage }: SurveillancePaginationProps) {
  if (totalPages <= 1) return null;
  const step = { variant: 'default', size: 'compact-sm' } as const;
  return (
    <Group component="nav" aria-label="Pages" gap={6} justify="flex-end" px="md" py="sm">
      <Button {...step} disabled={page <= 1} onClick={() => onPage(Math.max(1, page - 1))}>
        Previous
      </Button>
      {pagesAround(page, totalPages).map(number => (
        <Button
          key={number}
          size="compact-sm"
          variant={number === page ? 'filled' : 'default'}
          aria-current={number === page ? 'page' : undefined}
          aria-label={`Page ${number}`}
          onClick={() => onPage(number)}
        >
          {number}
        </Button>
      ))}
      <Button {...step} disabled={page >= totalPages} onClick={() => onPage(Math.min(totalPages, page + 1))}>
        Next
      </Button>
    </Group>
  );
}
