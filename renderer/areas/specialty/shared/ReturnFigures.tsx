import type { ReactNode } from 'react';
import { PageCard } from '#ui/page/PageCard';
import {
  type ChangedCell,
  cellName,
  changeOf,
  figureIn,
  type ReturnRow,
  type ReturnTable,
  TOTAL_ONLY,
} from './monthlyReturnRules';
import './monthly-return.css';

interface ReturnFiguresProps {
  title: ReactNode;
  headline?: ReactNode;
  tables: readonly ReturnTable[];
  changed?: readonly ChangedCell[];
  isCounted: boolean;
}

/** The counted figures, section below section, with what was submitted beside those that have changed since. */
export function ReturnFigures({ title, headline, tables, changed = [], isCounted }: ReturnFiguresProps) {
  return (
    <PageCard title={title} tools={headline && <b>{headline}</b>} flush>
      {!isCounted && <p className="mr-none">No figures computed for this month yet.</p>}
      {tables.map(({ title: head, rows, columns = TOTAL_ONLY, note, empty }) => (
        <table key={head} className="mr-table">
          <thead>
            <tr>
              <th scope="col">{head}</th>
              {columns.map(({ key, label }) => (
                <th key={key} scope="col">
                  {label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(row => (
              <tr key={row.cell} data-total={row.total || undefined}>
                <th scope="row">{row.label}</th>
                {columns.map(({ key }) => (
                  <Figure key={key} row={row} column={key} changed={changed} />
                ))}
              </tr>
            ))}
            {rows.length === 0 && empty && (
              <tr>
                <td className="mr-empty" colSpan={columns.length + 1}>
                  {empty}
                </td>
              </tr>
            )}
          </tbody>
          {note && <caption>{note}</caption>}
        </table>
      ))}
    </PageCard>
  );
}

interface FigureProps {
  row: ReturnRow;
  column: string;
  changed: readonly ChangedCell[];
}

function Figure({ row, column, changed }: FigureProps) {
  if (column === '') return <td />;
  if (row.void?.includes(column)) return <td data-void aria-label="Not applicable" />;
  const change = changeOf(changed, row, column);
  const figure = figureIn(row, column)?.toLocaleString('en') ?? '—';
  if (!change) return <td>{figure}</td>;
  return (
    <td data-changed>
      <small>was {change.was}</small> {figure}
    </td>
  );
}

export const ChangedCells = ({
  of: changed,
  tables,
}: {
  of: readonly ChangedCell[];
  tables: readonly ReturnTable[];
}) => (
  <ul className="mr-cells">
    {changed.map(({ cell, was, now }) => (
      <li key={cell}>
        {cellName(cell, tables)}: {was} → <b>{now}</b>
      </li>
    ))}
  </ul>
);
