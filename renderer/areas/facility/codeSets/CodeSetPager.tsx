/*
 * Shows the total and the current page of a list and asks its owner for another page. The page
 * number lives with the owner; this only calls onPage.
 */
import { Button } from '@mantine/core';
import { useEffect } from 'react';
import './code-sets.css';

/**
 * The page count rests on this number, so lists have to be fetched with the same limit.
 */
export const CODES_PER_PAGE = 50;

interface CodeSetPagerProps {
  /** Counted from 1. */
  page: number;
  total: number;
  onPage: (page: number) => void;
}

export function CodeSetPager({ page, total, onPage }: CodeSetPagerProps) {
  // 101 rows make 3 pages. An empty list still has one, so it reads "Page 1 of 1".
  const pages = Math.max(1, Math.ceil(total / CODES_PER_PAGE));
  // The last row of the last page may have left it.
  useEffect(() => {
    // On page 3 with 100 rows left, this asks for page 2.
    if (page > pages) onPage(pages);
  }, [page, pages, onPage]);
  return (
    <nav className="crl-cs-pager" aria-label="Pages">
      <span role="status">{total.toLocaleString('en')} total</span>
      <Button variant="default" size="xs" disabled={page <= 1} onClick={() => onPage(page - 1)}>
        Previous
      </Button>
      <span>
        Page {page} of {pages}
      </span>
      <Button variant="default" size="xs" disabled={page >= pages} onClick={() => onPage(page + 1)}>
        Next
      </Button>
    </nav>
  );
}
