import { Pagination } from '@mantine/core';

interface PageButtonsProps {
  page: number;
  pages: number;
  onPage: (page: number) => void;
}

/** The pages under a table: by number, and one back or forth. */
export const PageButtons = ({ page, pages, onPage }: PageButtonsProps) => (
  <Pagination
    size="sm"
    total={pages}
    value={page}
    onChange={onPage}
    getControlProps={control => ({ 'aria-label': `${control} page` })}
    getItemProps={number => ({ 'aria-label': `Page ${number}` })}
  />
);
