/*
 * Draws counts as a legend with shares or as horizontal bars. In both, an unknown value adds
 * nothing to the sum and is written as a dash without a percentage, so it cannot be read as a real
 * zero.
 */
import { asNumber } from '#core/kit/answers';
import { CHART_SERIES_COLOURS } from '../shared/chartTheme';
import './report-centre.css';

/**
 * Zero for the unknown is meant for sums and widths only; printed values go through shown.
 */
const countIn = (value: unknown) => asNumber(value) ?? 0;
const sumOf = (rows: readonly { value?: number }[]) => rows.reduce((sum, row) => sum + countIn(row.value), 0);
/**
 * The whole must be above zero, which both callers check first. Shares are rounded one by one:
 * three equal parts read 33% each and add up to 99%.
 */
const shareOf = (value: unknown, whole: number) => `${Math.round((countIn(value) / whole) * 100)}%`;
/** What a server has left out is not none. */
const shown = (value: unknown) => asNumber(value)?.toLocaleString('en') ?? '—';
const isKnown = (value: unknown) => asNumber(value) !== undefined;

interface ShareLegendProps {
  rows: readonly { name: string; value?: number; colour: string }[];
}

/** Parts of a whole, each with its share. */
export function ShareLegend({ rows }: ShareLegendProps) {
  // Values 3, 1 and an unknown one give 4, hence 75%, 25% and a dash.
  const total = sumOf(rows);
  return (
    <ul className="rc-legend">
      {rows.map(({ name, value, colour }) => (
        <li key={name}>
          <i style={{ background: colour }} aria-hidden />
          <span title={name}>{name}</span>
          <b>{shown(value)}</b>
          {total > 0 && isKnown(value) && <small>{shareOf(value, total)}</small>}
        </li>
      ))}
    </ul>
  );
}

interface Bar {
  label: string;
  value?: number;
}

interface ProportionBarsProps {
  rows: readonly Bar[];
  /**
   * Without it, or where it returns nothing, colours go by position and start over at the end of
   * the series.
   */
  colourOf?: (row: Bar, position: number) => string;
  /** Of how many the shares are, where the rows are not all of them. */
  total?: number;
}

/** Values beside each other, the largest as long as the track. */
export function ProportionBars({ rows, colourOf, total }: ProportionBarsProps) {
  // At least 1, so that rows of zeros, or no rows, do not divide by zero.
  const scale = Math.max(1, ...rows.map(({ value }) => countIn(value)));
  // Widths and percentages have different bases: 40 and 10 draw bars of 100% and 25%, but read 80%
  // and 20%, or 20% and 5% with a total of 200.
  const base = total ?? sumOf(rows);
  return (
    <ul className="rc-bars">
      {rows.map((row, at) => (
        <li key={row.label}>
          <span title={row.label}>{row.label}</span>
          <div aria-hidden>
            <i
              style={{
                width: `${Math.round((countIn(row.value) / scale) * 100)}%`,
                background: colourOf?.(row, at) ?? CHART_SERIES_COLOURS[at % CHART_SERIES_COLOURS.length],
              }}
            />
          </div>
          <b>
            {shown(row.value)}
            {base > 0 && isKnown(row.value) && <small>{` ${shareOf(row.value, base)}`}</small>}
          </b>
        </li>
      ))}
    </ul>
  );
}
