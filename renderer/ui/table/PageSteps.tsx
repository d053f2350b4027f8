import { ActionIcon } from '@mantine/core';
import { pageNumbers } from './tableRules';

interface PageStepsProps {
  page: number;
  pages: number;
  onPage: (page: number) => void;
  /** What the outer arrows are called. */
  first?: string;
  last?: string;
}

/** The pages of a list by number and by step; a row of its own is the caller's. */
export function PageSteps({ page, pages, onPage, first = 'First page', last = 'Last page' }: PageStepsProps) {
  const arrow = (sign: string, title: string, target: number, disabled: boolean) => (
    <ActionIcon
      variant="default"
      title={title}
      aria-label={title}
      disabled={disabled}
      onClick={() => onPage(target)}
    >
      {sign}
    </ActionIcon>
  );
  return (
    <>
      {arrow('«', first, 1, page <= 1)}
      {arrow('‹', 'Previous', page - 1, page <= 1)}
      {pageNumbers(page, pages).map((number, index) =>
        number === 'gap' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a gap is known by its place only
          <span key={`gap ${index}`}>…</span>
        ) : (
          <ActionIcon
            key={number}
            color="blue"
            variant={number === page ? 'filled' : 'default'}
            aria-label={`Page ${number}`}
            aria-current={number === page ? 'page' : undefined}
            onClick={() => onPage(number)}
          >
            {number}
          </ActionIcon>
        ),
      )}
      {arrow('›', 'Next', page + 1, page >= pages)}
      {arrow('»', last, pages, page >= pages)}
    </>
  );
}
