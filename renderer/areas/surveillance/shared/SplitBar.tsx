/*
 * Draws values as shares of one bar, with a legend below that names each part and its figure.
 * Labels serve as React keys and must differ.
 */
import { countText } from './counts';
import './bars.css';

export interface Segment {
  label: string;
  value: number;
  color: string;
}

/** One bar, parted by how much each part has. */
export function SplitBar({ segments, loading }: { segments: readonly Segment[]; loading?: boolean }) {
  // Values 30 and 10 add up to 40 and give 75% and 25%. If all are zero, dividing by 1 gives
  // widths of 0% instead of NaN.
  const total = segments.reduce((sum, { value }) => sum + value, 0) || 1;
  return (
    <div>
      <div className="sbar-split">
        {segments.map(({ label, value, color }) => (
          <i
            key={label}
            title={`${label}: ${countText(value)}`}
            style={{ width: `${(value / total) * 100}%`, background: color }}
          />
        ))}
      </div>
      <ul className="sbar-legend">
        {segments.map(({ label, value, color }) => (
          <li key={label}>
            <i style={{ background: color }} />
            {label}: <b>{loading ? '…' : countText(value)}</b>
          </li>
        ))}
      </ul>
    </div>
  );
}
