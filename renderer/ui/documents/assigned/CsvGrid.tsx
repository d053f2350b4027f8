import { Button, Group, Text } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { memo, useCallback, useEffect, useRef } from 'react';
import { widthOf, withCell } from './csvGridRules';
import './csv-grid.css';

interface CsvGridProps {
  /** The first row holds the column names. */
  rows: string[][];
  onChange: (rows: string[][]) => void;
}

/** A table whose every cell can be changed. */
export function CsvGrid({ rows, onChange }: CsvGridProps) {
  const width = widthOf(rows);
  const count = Math.max(0, rows.length - 1);
  const latest = useRef({ rows, onChange });
  useEffect(() => {
    latest.current = { rows, onChange };
  });
  const type = useCallback((row: number, column: number, text: string) => {
    latest.current.onChange(withCell(latest.current.rows, row, column, text));
  }, []);
  const remove = useCallback((row: number) => {
    latest.current.onChange(latest.current.rows.filter((_, index) => index !== row));
  }, []);
  const body = useRef<HTMLTableSectionElement>(null);
  const isAdded = useRef(false);
  const add = () => {
    isAdded.current = true;
    onChange([...rows, Array.from({ length: Math.max(1, width) }, () => '')]);
  };
  // It comes last, which in a long table is out of sight.
  useEffect(() => {
    if (count && isAdded.current) body.current?.querySelector<HTMLElement>('tr:last-child input')?.focus();
    isAdded.current = false;
  }, [count]);

  return (
    <>
      <Group justify="space-between" mb="sm">
        <Text size="sm" c="dimmed">
          {count} data rows · {width} columns
        </Text>
        <Button variant="default" size="xs" leftSection={<IconPlus size={14} />} onClick={add}>
          Add row
        </Button>
      </Group>
      <div className="csv-grid">
        <table>
          <thead>
            <tr>
              {Array.from({ length: width }, (_, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its place
                <th key={column}>
                  <input
                    aria-label={`Column ${column + 1} name`}
                    value={rows[0]?.[column] ?? ''}
                    onChange={event => type(0, column, event.currentTarget.value)}
                  />
                </th>
              ))}
              <th>Actions</th>
            </tr>
          </thead>
          <tbody ref={body}>
            {rows.slice(1).map((cells, index) => (
              <GridRow
                // biome-ignore lint/suspicious/noArrayIndexKey: a row is known by its place
                key={index}
                number={index + 1}
                cells={cells}
                width={width}
                onType={type}
                onRemove={remove}
              />
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}

interface GridRowProps {
  number: number;
  cells: string[];
  width: number;
  onType: (row: number, column: number, text: string) => void;
  onRemove: (row: number) => void;
}

// Typing changes one row; the others are not drawn again.
const GridRow = memo(function GridRow({ number, cells, width, onType, onRemove }: GridRowProps) {
  return (
    <tr>
      {Array.from({ length: width }, (_, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its place
        <td key={column}>
          <input
            aria-label={`Row ${number}, column ${column + 1}`}
            value={cells[column] ?? ''}
            onChange={event => onType(number, column, event.currentTarget.value)}
          />
        </td>
      ))}
      <td>
        <Button variant="subtle" color="red" size="compact-sm" onClick={() => onRemove(number)}>
          Remove
        </Button>
      </td>
    </tr>
  );
});
