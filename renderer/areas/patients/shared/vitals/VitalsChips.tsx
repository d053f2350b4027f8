import type { MouseEvent } from 'react';
import { urgentTilesOf, type VitalsSnapshot, vitalTilesOf } from './vitalSeverity';
import './vitals.css';

const LEVELS = ['normal', 'warning', 'critical'] as const;

interface VitalsChipsProps {
  /** The patient's latest vitals; `vitalsSnapshotOf` makes one of any record that holds vitals. */
  snapshot: VitalsSnapshot | null | undefined;
  /** Shows all of them, in a `VitalsTileGrid`. */
  onMore: () => void;
  size?: 'sm' | 'md';
}

/** The two most worrying vitals of a patient, for rows of lists, and a button that shows the rest. */
export function VitalsChips({ snapshot, onMore, size = 'sm' }: VitalsChipsProps) {
  const tiles = urgentTilesOf(snapshot);
  if (tiles.length === 0) return <span className="vitals-none">No Vitals</span>;
  const openAll = (event: MouseEvent) => {
    event.stopPropagation();
    onMore();
  };
  return (
    <span className="vitals-chips" data-size={size}>
      {tiles.slice(0, 2).map(({ key, chip, label, shown, severity }) => (
        <span key={key} className="vitals-chip" data-level={LEVELS[severity]} title={label}>
          {chip} {shown}
        </span>
      ))}
      <button
        type="button"
        className="vitals-more"
        title="View all vitals"
        aria-label="View all vitals"
        onClick={openAll}
      >
        ...
      </button>
    </span>
  );
}

/** All six vitals of a patient, each over its name. */
export function VitalsTileGrid({ snapshot }: { snapshot: VitalsSnapshot | null | undefined }) {
  return (
    <dl className="vitals-tiles">
      {vitalTilesOf(snapshot).map(({ key, label, shown, severity }) => (
        <div key={key} className="vitals-tile" data-level={LEVELS[severity]}>
          <dt>{label}</dt>
          <dd>{shown ?? 'N/A'}</dd>
        </div>
      ))}
    </dl>
  );
}
