import { useState } from 'react';

/** The rows of one page of a list that is here; a page that no longer exists gives way to the last one. */
export function usePageOf<Row>(rows: readonly Row[], size: number) {
  const [wanted, setPage] = useState(1);
  const page = Math.min(wanted, Math.max(1, Math.ceil(rows.length / size)));
  const start = page === 1 ? 0 : (page - 1) * size;
  return { page, size, total: rows.length, onPage: setPage, shown: rows.slice(start, start + size) };
}
