import { formatMoney } from '#core/display/money';
import './figures.css';

/** Numbers are amounts of money; a "sum" closes what stands above it. */
export type Figure = [label: string, value: number | string, kind?: 'strong' | 'sum'];

/** Amounts under each other, each behind its name. */
export function Figures({ rows }: { rows: readonly Figure[] }) {
  return (
    <dl className="bl-figures">
      {rows.map(([label, value, kind]) => (
        <div key={label} data-kind={kind}>
          <dt>{label}</dt>
          <dd>{typeof value === 'number' ? formatMoney(value) : value}</dd>
        </div>
      ))}
    </dl>
  );
}
