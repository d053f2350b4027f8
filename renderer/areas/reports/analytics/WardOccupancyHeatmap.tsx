/*
 * Draws a table of wards against days, each cell coloured by its value. Row and column texts are
 * matched to `values` by position, and a first pass over all values finds the largest, which
 * `heatBand` gets along with each single value. The legend below is built from the same bands, in
 * reverse order.
 */
import type { CSSProperties } from 'react';
import { toFiniteNumber } from '../shared/reportFormats';
import { HEAT_BANDS, heatBand } from './analyticsRules';
import './analytics.css';

interface WardOccupancyHeatmapProps {
  /**
   * The texts of rows and columns also serve as React keys, so each must be unique within its
   * list.
   */
  rows: readonly string[];
  cols: readonly string[];
  /** One list a row, one value a column. */
  values: readonly (readonly unknown[])[];
  valueUnit?: string;
  height?: number;
}

/** Wards against days: where it is red, somebody has to act. Each cell has its number, so colour is not the only sign. */
export function WardOccupancyHeatmap(props: WardOccupancyHeatmapProps) {
  const { rows, cols, values, valueUnit = '%', height = 220 } = props;
  // The leading 0 keeps the result finite when there are no values, and what is not a number
  // counts as 0. From 50, null and 120 it gives 120.
  const largest = Math.max(0, ...values.flat().map(value => toFiniteNumber(value) ?? 0));
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: people without a mouse scroll it by keyboard */}
      <section className="ra-heat" style={{ maxHeight: height }} tabIndex={0} aria-label="Occupancy by ward">
        <table style={{ '--ra-cols': cols.length } as CSSProperties}>
          <thead>
            <tr>
              <th aria-label="Ward" />
              {cols.map(col => (
                <th key={col} scope="col">
                  {col}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, at) => (
              <tr key={row}>
                <th scope="row" title={row}>
                  {row}
                </th>
                {cols.map((col, place) => {
                  // A list that is missing or too short gives no error here, only undefined to
                  // convert. Where the result is null, the cell stays blank and its title shows a
                  // dash.
                  const value = toFiniteNumber(values[at]?.[place]);
                  const { colour, dark } = heatBand(value, largest);
                  // The cell shows a rounded number and the title the exact one: 87.5 stands as 88
                  // in the cell and as "87.5%" in the title.
                  return (
                    <td
                      key={col}
                      data-dark={dark || undefined}
                      style={{ background: colour }}
                      title={`${row} · ${col}: ${value === null ? '—' : `${value}${valueUnit}`}`}
                    >
                      {value === null ? '' : Math.round(value)}
                    </td>
                  );
                })}
              </tr>
            ))}
          </tbody>
        </table>
      </section>
      <p className="ra-legend">
        Occupancy
        {HEAT_BANDS.toReversed().map(({ label, colour }) => (
          <span key={label}>
            <i style={{ background: colour }} />
            {label}
          </span>
        ))}
      </p>
    </>
  );
}
