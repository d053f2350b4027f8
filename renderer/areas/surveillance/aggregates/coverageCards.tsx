/*
 * Draws the two places where a coverage state shows: the badge in a table row and the card with
 * its count. The badge looks its colours up through coverageLook, while the card gets them as
 * props.
 */
import type { CSSProperties } from 'react';
import { countText } from '../shared/counts';
import { coverageLook } from './coverageRules';
import './aggregates.css';

export function CoverageStatusBadge({ status }: { status: string }) {
  // coverageLook answers unknown states too, with grey colours, so a badge appears for whatever
  // the server sends.
  const { label, text, fill, border } = coverageLook(status);
  return (
    <span
      className="sag-status"
      style={{ color: `color-mix(in srgb, ${text} 68%, #000)`, background: fill, borderColor: border }}
    >
      {label}
    </span>
  );
}

interface CoverageSummaryCardProps {
  label: string;
  /** Nothing while it is not known. */
  value: number | undefined;
  desc: string;
  color: string;
  bg: string;
  border: string;
  total: number;
}

/** How many facilities have one state, and which share of all that is. */
export function CoverageSummaryCard(props: CoverageSummaryCardProps) {
  const { label, value, desc, color, bg, border, total } = props;
  // With 4 of 100 this gives 4. A total of 0 is replaced by 1 to avoid dividing by zero. Each card
  // rounds for itself, so three equal shares show 33% each and add up to 99.
  const percent = Math.round(((value ?? 0) / (total || 1)) * 100);
  return (
    <div
      className="sag-card"
      style={{ '--tone': color, background: bg, borderColor: border } as CSSProperties}
    >
      <small>{label.toUpperCase()}</small>
      <strong>{countText(value)}</strong>
      <span>{desc}</span>
      {total > 0 && (
        <>
          <div>
            <i style={{ width: `${percent}%` }} />
          </div>
          <span>{percent}% of all facilities</span>
        </>
      )}
    </div>
  );
}
