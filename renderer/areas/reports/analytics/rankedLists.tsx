import { type Fields, isRecord } from '#core/kit/answers';
import { rankWithShares } from '../services/referralFigures';
import { toFiniteNumber } from '../shared/reportFormats';
import './analytics.css';

const MOST = 8;

/** The most frequent first, as the server ordered them, each with its bar. */
export function RankedBarList({ items, keyField }: { items: readonly Fields[]; keyField: string }) {
  const rows = items.slice(0, MOST).map(item => ({
    name: String(item[keyField] ?? ''),
    count: toFiniteNumber(item.count) ?? 0,
  }));
  const largest = Math.max(1, ...rows.map(({ count }) => count));
  return (
    <ol className="ra-ranked">
      {rows.map(({ name, count }) => (
        <li key={name}>
          <span title={name}>{name}</span>
          <b>{count.toLocaleString('en')}</b>
          <i style={{ width: `${Math.max(2, Math.round((count / largest) * 100))}%` }} />
        </li>
      ))}
    </ol>
  );
}

interface ReferralBreakdownTableProps {
  title: string;
  /** How many there are of each code. */
  counts: unknown;
  labels?: Readonly<Record<string, string>>;
}

/** How a number is made up: each part with its share. */
export function ReferralBreakdownTable({ title, counts, labels }: ReferralBreakdownTableProps) {
  const rows = rankWithShares(isRecord(counts) ? counts : {}, labels);
  if (rows.length === 0) return null;
  return (
    <table className="ra-breakdown">
      <caption>{title}</caption>
      <tbody>
        {rows.map(({ key, label, count, share }) => (
          <tr key={key}>
            <th scope="row">{label}</th>
            <td>{count}</td>
            <td>{share}%</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
