/*
 * Cuts a list that is already in memory into pages of ten and draws the current one, with buttons
 * to move through the rest. The page is worked out anew at each render from the page asked for and
 * the number of rows, so it still fits when rows come or go. PagedRow is a ready-made line for
 * such a list.
 */
import { ActionIcon } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import './paged-rows.css';

const SIZE = 10;

interface PagedRowsProps<Row> {
  label: string;
  rows: readonly Row[];
  /**
   * Handed straight to map, so the element it returns needs a key of its own.
   */
  children: (row: Row) => ReactNode;
}

/** A short list, ten rows at a time. */
export function PagedRows<Row>({ label, rows, children }: PagedRowsProps<Row>) {
  const [wanted, setWanted] = useState(1);
  // At least 1, so that an empty list is on page 1 of 1 and shows no buttons.
  const pages = Math.max(1, Math.ceil(rows.length / SIZE));
  // If page 3 was wanted and only 12 rows are left, this gives page 2 instead of an empty one.
  const page = Math.min(wanted, pages);
  // With 23 rows, page 3 starts at 20 and holds three rows, shown as "21-23 of 23".
  const from = (page - 1) * SIZE;
  const shown = rows.slice(from, from + SIZE);
  return (
    <>
      <ul className="pdx-list" aria-label={label}>
        {shown.map(children)}
      </ul>
      {pages > 1 && (
        <nav className="pdx-pages" aria-label={`Pages of ${label.toLowerCase()}`}>
          <span>
            {from + 1}-{from + shown.length} of {rows.length}
          </span>
          <ActionIcon aria-label="Previous page" disabled={page === 1} onClick={() => setWanted(page - 1)}>
            ‹
          </ActionIcon>
          <span>
            Page {page} of {pages}
          </span>
          <ActionIcon aria-label="Next page" disabled={page === pages} onClick={() => setWanted(page + 1)}>
            ›
          </ActionIcon>
        </nav>
      )}
    </>
  );
}

interface PagedRowProps {
  icon: ReactNode;
  /** The icon stands out: something is critical or late. */
  alarming?: boolean;
  title: string;
  detail: string;
  /** How far it is. */
  children: ReactNode;
}

export const PagedRow = ({ icon, alarming, title, detail, children }: PagedRowProps) => (
  <li className="pdx-row" data-alarming={alarming || undefined}>
    {icon}
    <div>
      <b title={title}>{title}</b>
      {detail && <span>{detail}</span>}
    </div>
    {children}
  </li>
);
