import { Button } from '@mantine/core';
import { useState } from 'react';
import type { DrawnTable } from './formValues';
import './returns.css';

/** Nobody reads more at once, and a screen of them all would be slow. */
const AT_FIRST = 300;

const mark = (isCount: boolean | undefined) => (isCount ? true : undefined);

/** One table of a return. Its rows stand as the service ordered them, so nothing here sorts. */
export function FormTable({ of, whole }: { of: DrawnTable; whole?: boolean }) {
  const { headings, rows, total, empty } = of;
  const [isWhole, setIsWhole] = useState(whole);
  if (headings.length === 0) return <p className="gr-empty">{empty}</p>;
  const shown = isWhole ? rows : rows.slice(0, AT_FIRST);
  return (
    <>
      <table className="gr-table">
        <thead>
          <tr>
            {headings.map(({ label, isCount }) => (
              <th key={label} data-count={mark(isCount)}>
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {shown.map((cells, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows keep their places, and two may read alike.
            <tr key={row}>
              {cells.map((cell, column) => (
                <td key={headings[column]?.label} data-count={mark(headings[column]?.isCount)}>
                  {cell}
                </td>
              ))}
            </tr>
          ))}
          {rows.length === 0 && empty && (
            <tr>
              <td className="gr-empty" colSpan={headings.length}>
                {empty}
              </td>
            </tr>
          )}
        </tbody>
        {total && (
          <tfoot>
            <tr>
              {total.map((cell, column) => (
                <td key={headings[column]?.label} data-count={mark(headings[column]?.isCount)}>
                  {cell === '—' ? cell : <b>{cell}</b>}
                </td>
              ))}
            </tr>
          </tfoot>
        )}
      </table>
      {shown.length < rows.length && (
        <Button variant="subtle" fullWidth onClick={() => setIsWhole(true)}>
          Show all {rows.length.toLocaleString('en')} rows
        </Button>
      )}
    </>
  );
}
