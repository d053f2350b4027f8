import { Checkbox, VisuallyHidden } from '@mantine/core';
import { IconArrowDown, IconArrowsSort, IconArrowUp } from '@tabler/icons-react';
import { alignOf, type Column, nextSort, type Sort } from './tableRules';

interface TableHeadProps<Row> {
  columns: readonly Column<Row>[];
  /** The first row, which shows whether a column holds numbers. */
  first?: Row;
  sort?: Sort;
  onSort: (sort: Sort | undefined) => void;
  /** How many of the rows are chosen; undefined where rows cannot be chosen. */
  ticked?: 'none' | 'some' | 'all';
  onTickAll: (selected: boolean) => void;
  hasActions: boolean;
}

const icons = { ascending: IconArrowUp, descending: IconArrowDown, none: IconArrowsSort };

export function TableHead<Row>({
  columns,
  first,
  sort,
  onSort,
  ticked,
  onTickAll,
  hasActions,
}: TableHeadProps<Row>) {
  return (
    <thead>
      <tr aria-rowindex={1}>
        {ticked && (
          <th scope="col" className="ui-table-tick">
            <Checkbox
              size="xs"
              aria-label="Select all"
              checked={ticked === 'all'}
              indeterminate={ticked === 'some'}
              onChange={event => onTickAll(event.currentTarget.checked)}
            />
          </th>
        )}
        {columns.map(column => {
          const sortable = column.value && column.sortable !== false;
          const order = sort?.by !== column.id ? 'none' : sort.descending ? 'descending' : 'ascending';
          const Icon = icons[order];
          return (
            <th
              key={column.id}
              scope="col"
              data-align={alignOf(column, first && column.value?.(first))}
              aria-sort={sortable ? order : undefined}
              style={{ width: column.width }}
            >
              {sortable ? (
                <button type="button" onClick={() => onSort(nextSort(column.id, sort))}>
                  {column.title}
                  <Icon size={13} aria-hidden data-order={order} />
                </button>
              ) : (
                column.title
              )}
            </th>
          );
        })}
        {hasActions && (
          <th scope="col" className="ui-table-acts">
            <VisuallyHidden>Actions</VisuallyHidden>
          </th>
        )}
      </tr>
    </thead>
  );
}
