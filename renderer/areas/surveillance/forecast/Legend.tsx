/*
 * Draws the key of a chart, handing each colour to the stylesheet as `--tone` and the shape of its
 * sign as data attributes.
 */
import type { CSSProperties } from 'react';

/**
 * The label is also the React key, so no two entries of one legend may share it.
 */
interface LegendEntry {
  label: string;
  color: string;
  dashed?: boolean;
  /** An area in place of a line. */
  area?: boolean;
}

/**
 * `|| undefined` makes React leave the attribute out; `false` would be written as
 * data-dashed="false" and still match a selector for the attribute.
 */
export const Legend = ({ entries }: { entries: readonly LegendEntry[] }) => (
  <span className="fc-legend">
    {entries.map(({ label, color, dashed, area }) => (
      <span key={label} style={{ '--tone': color } as CSSProperties}>
        <i data-dashed={dashed || undefined} data-area={area || undefined} />
        {label}
      </span>
    ))}
  </span>
);
