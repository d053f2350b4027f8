import { Fragment, type MouseEvent } from 'react';
import { timeNow } from '#core/kit/dates';
import {
  tilesOfRow,
  urgentTilesOf,
  type VitalsOwner,
  type VitalsSnapshot,
  type VitalTile,
  vitalTilesOf,
} from './vitalSeverity';
import './vitals.css';

const LEVELS = ['normal', 'warning', 'critical'] as const;

const withoutThisYear = (day: string) => day.replace(` ${timeNow().getFullYear()}`, '');

/** One vital as a chip: "SpO₂ 82 ↓"; a reading of another day names it. */
export function VitalChip({ of: { chip, label, shown, day, severity, judgement } }: { of: VitalTile }) {
  const word = severity > 0 ? judgement?.text : '';
  return (
    <span
      className="vitals-chip"
      data-level={LEVELS[severity]}
      title={[label, word, day].filter(Boolean).join(' · ')}
    >
      {chip} {shown}
      {severity > 0 && judgement?.arrow && `\u00a0${judgement.arrow}`}
      {day && <small> {withoutThisYear(day)}</small>}
    </span>
  );
}

/**
 * Some vitals side by side. The time that most of them share stands once, behind the last of those: the row stays low,
 * and a value of another day still names its own.
 */
export function VitalChipLine({ of: tiles }: { of: readonly VitalTile[] }) {
  const lastOf = new Map(tiles.map(tile => [tile.day, tile.key]));
  const times = (day: string) => tiles.filter(tile => tile.day === day).length;
  const [shared = ''] = [...lastOf.keys()].sort((a, b) => times(b) - times(a));
  const isShared = shared !== '' && (times(shared) > 1 || tiles.length === 1);
  return tiles.map(tile =>
    isShared && tile.day === shared ? (
      <Fragment key={tile.key}>
        <VitalChip of={{ ...tile, day: '' }} />
        {lastOf.get(shared) === tile.key && <small className="vitals-day">{withoutThisYear(shared)}</small>}
      </Fragment>
    ) : (
      <VitalChip key={tile.key} of={tile} />
    ),
  );
}

interface VitalsChipsProps {
  /** The patient's latest vitals; `vitalsSnapshotOf` makes one of any record that holds vitals. */
  snapshot: VitalsSnapshot | null | undefined;
  /** The patient: without an age, adult limits hold. */
  owner?: VitalsOwner;
  /** Shows all of them, in a `VitalsTileGrid`. */
  onMore: () => void;
  size?: 'sm' | 'md';
}

/** The most worrying vitals of a patient, for rows of lists, and a button that shows the rest. */
export function VitalsChips({ snapshot, owner, onMore, size = 'sm' }: VitalsChipsProps) {
  const tiles = urgentTilesOf(snapshot, owner);
  if (tiles.length === 0) return <span className="vitals-none">No Vitals</span>;
  const openAll = (event: MouseEvent) => {
    event.stopPropagation();
    onMore();
  };
  return (
    <span className="vitals-chips" data-size={size}>
      <VitalChipLine of={tilesOfRow(tiles, 2)} />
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

type VitalsTileGridProps = Pick<VitalsChipsProps, 'snapshot' | 'owner'> & {
  /** Said in place of a value that is missing. */
  missing?: string;
};

/** All six vitals of a patient, each over its name, with the day of those that are not of today. */
export function VitalsTileGrid({ snapshot, owner, missing = 'N/A' }: VitalsTileGridProps) {
  return (
    <dl className="vitals-tiles">
      {vitalTilesOf(snapshot, owner).map(({ key, label, shown, day, severity, judgement }) => (
        <div key={key} className="vitals-tile" data-level={LEVELS[severity]}>
          <dt>
            {label}
            {day && <span> · {day}</span>}
          </dt>
          <dd>
            {shown ?? missing}
            {severity > 0 && judgement && (
              <small>
                {' '}
                {judgement.arrow} {judgement.level}
              </small>
            )}
          </dd>
        </div>
      ))}
    </dl>
  );
}
