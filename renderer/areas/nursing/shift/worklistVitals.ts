import {
  urgentTilesOf,
  VITAL_TILES,
  type VitalsOwner,
  type VitalsSnapshot,
  vitalsSnapshotOf,
} from '#areas/patients/shared/vitals/vitalSeverity';
import { asText } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { type NurseRow, withFindings } from './worklistRow';

const isBefore = (time: unknown, other: unknown) => {
  const [a, b] = [time, other].map(each => parseMoment(asText(each))?.getTime());
  return b !== undefined && (a ?? 0) < b;
};

/**
 * The latest readings, with those of this device that its server does not have yet. The board of her shift is asked more often
 * than the hospital's list.
 */
export function vitalsOfRow({
  latestVitals,
  shiftBed,
  waitingReadings = [],
}: Partial<Pick<NurseRow, 'latestVitals' | 'shiftBed' | 'waitingReadings'>>): VitalsSnapshot | null {
  const told = [shiftBed?.vitals, latestVitals, ...waitingReadings];
  const known = told.map(vitalsSnapshotOf).filter(each => each !== null);
  if (known.length === 0) return null;
  const snapshot: VitalsSnapshot = {};
  const measuredAt: NonNullable<VitalsSnapshot['measuredAt']> = {};
  for (const each of known) {
    for (const { series, fields } of VITAL_TILES) {
      const given = fields.filter(field => (each[field] ?? '') !== '');
      const at = asText(each.measuredAt?.[series] ?? each.recordedAt);
      // What waits here may be older than what a colleague has measured since.
      if (given.length === 0 || isBefore(at, measuredAt[series])) continue;
      for (const field of given) Object.assign(snapshot, { [field]: each[field] });
      if (series === 'sugar') snapshot.sugarType = each.sugarType;
      measuredAt[series] = at;
    }
    if (!isBefore(each.recordedAt, snapshot.recordedAt)) snapshot.recordedAt = each.recordedAt;
  }
  return { ...snapshot, measuredAt };
}

/** By what the readings of a row are judged. */
export const ownerOfRow = ({ dateOfBirth, age, pregnancy, startedAt }: NurseRow): VitalsOwner => ({
  dateOfBirth,
  age,
  pregnancy,
  stayBegan: startedAt,
});

/** The servers tell what is dangerous, and don't know yet what was measured here without a line. */
export function withWaitingReadings(row: NurseRow): NurseRow {
  const { waitingReadings } = row;
  const here = waitingReadings && vitalsOfRow({ waitingReadings });
  if (!here) return row;
  const latest = vitalsOfRow(row);
  const found = urgentTilesOf(latest, ownerOfRow(row)).filter(
    ({ severity, series }) => severity === 2 && latest?.measuredAt?.[series] === here.measuredAt?.[series],
  );
  const words = found.map(({ label, shown = '' }) => {
    const [name, unit = ''] = label.split(' · ');
    return [name, shown, !shown.includes(unit) && unit].filter(Boolean).join(' ');
  });
  return withFindings({ ...row, criticalFindings: [] }, [...words, ...row.criticalFindings]);
}
