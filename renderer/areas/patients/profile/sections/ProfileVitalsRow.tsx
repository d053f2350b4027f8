import { ageDaysOf, limitsNote, readingDay } from '#core/clinical/vitalLimits';
import { formatDateTime } from '#core/kit/dates';
import type { LatestVitals } from '../../shared/vitals/latestVitals';
import {
  snapshotOf,
  type VitalsOwner,
  type VitalTileKey,
  vitalTilesOf,
} from '../../shared/vitals/vitalSeverity';

const ORDER: readonly VitalTileKey[] = ['sugar', 'hr', 'bp', 'temp', 'spo2', 'rr'];
const LEVELS = [undefined, 'warning', 'critical'] as const;

interface ProfileVitalsRowProps {
  vitals: LatestVitals | null;
  /** The patient, and when the present stay began. */
  owner?: VitalsOwner;
  /** Said in place of the time: why there may be none. */
  note?: string;
}

/** The latest vitals, each over its name and judged by the age; what is not of today carries its day. */
export function ProfileVitalsRow({ vitals, owner, note }: ProfileVitalsRowProps) {
  const tiles = vitalTilesOf(snapshotOf(vitals), owner);
  const isAdultGuess = vitals !== null && ageDaysOf(owner) === undefined;
  const time = vitals?.recordedAt && `Last measured ${formatDateTime(vitals.recordedAt, 'short')}`;
  const pain = vitals?.painScore;
  const painDay = readingDay(vitals?.measuredAt?.pain);
  const painText = pain !== undefined && `Pain ${pain}/10${painDay && ` (${painDay})`}`;
  const notes = [painText, note ?? time, isAdultGuess && limitsNote()].filter(Boolean);
  return (
    <section aria-label="Latest vitals">
      <dl className="pfp-vitals">
        {ORDER.map(key => tiles.find(tile => tile.key === key)!).map(tile => (
          <div key={tile.key} data-level={LEVELS[tile.severity]}>
            <dt>
              {tile.label}
              {tile.day && <span className="pfp-vital-day">{tile.day}</span>}
            </dt>
            <dd>
              {tile.shown ?? '—'}
              {tile.severity > 0 && (
                <small>
                  {' '}
                  {tile.judgement?.arrow} {tile.judgement?.level}
                </small>
              )}
            </dd>
          </div>
        ))}
      </dl>
      {notes.length > 0 && <p className="pfp-vitals-note">{notes.join(' · ')}</p>}
    </section>
  );
}
