import { Button, Group } from '@mantine/core';
import type { ReactNode } from 'react';

interface NumberedPagerProps {
  page: number;
  totalPages: number;
  /** The buttons, and where pages between them are left out. */
  pages: readonly (number | '…')[];
  onPage: (page: number) => void;
  /** The words on the buttons that go one page back and on, where they are signs. */
  signs?: readonly [back: string, on: string];
  /** At the left: which rows these are. */
  caption?: ReactNode;
}

/** Pages by their number. Which numbers have a button is each list's own. */
export function NumberedPager(props: NumberedPagerProps) {
  const { page, totalPages, pages, onPage, signs = ['Previous', 'Next'], caption } = props;
  const step = (word: string, label: string, to: number, isEnd: boolean) => (
    <Button
      variant="default"
      size="compact-sm"
      aria-label={label}
      disabled={isEnd}
      onClick={() => onPage(to)}
    >
      {word}
    </Button>
  );
  return (
    <Group component="nav" aria-label="Pages" gap={6} px="md" py="sm">
      <span style={{ marginRight: 'auto', fontSize: 13 }}>{caption}</span>
      {step(signs[0], 'Previous', page - 1, page <= 1)}
      {pages.map((entry, at) =>
        entry === '…' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: one before and one behind the present page
          <span key={`gap ${at}`}>…</span>
        ) : (
          <Button
            key={entry}
            size="compact-sm"
            variant={entry === page ? 'filled' : 'default'}
            aria-label={`Page ${entry}`}
            aria-current={entry === page ? 'page' : undefined}
            onClick={() => onPage(entry)}
          >
            {entry}
          </Button>
        ),
      )}
      {step(signs[1], 'Next', page + 1, page >= totalPages)}
    </Group>
  );
}
