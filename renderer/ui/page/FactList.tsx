import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';
import './page.css';

/** A label and what stands there; an empty value leaves the line out. `wide` takes the whole row, as long texts do. */
export type Fact = readonly [label: string, value: ReactNode, wide?: boolean];

const isGiven = (value: ReactNode) =>
  value !== undefined && value !== null && value !== '' && value !== false;

/** What is known of a record, as labelled values side by side. */
export function FactList({ facts }: { facts: readonly Fact[] }) {
  return (
    <dl className="ui-facts">
      {facts
        .filter(([, value]) => isGiven(value))
        .map(([label, value, wide = asText(value).length > 60]) => (
          <div key={label} data-wide={wide || undefined}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
    </dl>
  );
}
