/*
 * Draws one column per bucket, with its count, axis label and a tip holding the details. Heights
 * and labels come from `volumeColumn` and the tip's text from `volumeLines`, so only the layout is
 * decided here.
 */
import { formatMoney } from '#core/display/money';
import type { VolumeBucket } from '../services/labAnalyticsService';
import { volumeColumn, volumeLines } from './analyticsRules';
import './analytics.css';

/** How many tests there were in each day or week. */
export function VolumeChart({ buckets }: { buckets: readonly VolumeBucket[] }) {
  // With no buckets this is -Infinity, but then no column is drawn that would use it.
  const most = Math.max(...buckets.map(({ totalTests }) => totalTests));
  return (
    <div className="lan-chart">
      {buckets.map((bucket, at) => {
        // Heights are relative to the tallest column: 5 tests where the most is 20 give 25%.
        const { height, showsValue, axis } = volumeColumn(bucket, at, buckets.length, most);
        // The date is the first line and is never filtered out, so it can be split off as the
        // heading.
        const [date, ...lines] = volumeLines(bucket, formatMoney);
        return (
          <div key={bucket.date} className="lan-column">
            <div className="lan-plot">
              {bucket.totalTests > 0 && (
                <span className="lan-value" data-shown={showsValue || undefined}>
                  {bucket.totalTests}
                </span>
              )}
              <i style={{ height }} />
            </div>
            <small>{axis}</small>
            <div className="lan-tip" data-side={at > buckets.length / 2 ? 'left' : 'right'}>
              <b>{date}</b>
              {lines.map(line => (
                <span key={line}>{line}</span>
              ))}
            </div>
          </div>
        );
      })}
    </div>
  );
}
