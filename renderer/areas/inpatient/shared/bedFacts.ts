import { levelOf } from '#areas/emergency/vocabulary';
import { gravityOf } from '#core/clinical/conditionWords';
import { shortLength } from '#core/display/lengths';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';
import type { Bed, BedAllocation, Ward } from '../services/bedManagementService';
import {
  BED_EQUIPMENT,
  BED_EQUIPMENT_FLAGS,
  BED_STATUSES,
  type BedStatus,
  type BedTone,
  bedStatusLabel,
  bedStatusOf,
  bedTone as bedToneWords,
} from '../vocabulary';

/** Somebody lies in it, also while their discharge is under way. */
export const isHeld = ({ status }: Bed): boolean => status === 'occupied' || status === 'pending_discharge';
export const isFree = ({ status }: Bed): boolean => status === 'available';
/** Somebody can be given this bed: a free one, or one that was kept for them. */
export const isOpenTo = (bed: Bed): boolean => isFree(bed) || bed.status === 'reserved';

/** An infectious patient lay there: also by way of another state nobody gets it before its terminal clean. */
export const needsTerminalClean = (bed: Bed | undefined, next: string): boolean =>
  bed?.terminalClean === true && (next === 'available' || next === 'reserved') && bed.status !== next;

/** Lists are read one after the other: the hold of who lay here before says nothing of who lies here now. */
export const holdOf = (bed: Bed, hold: BedAllocation | undefined): BedAllocation | undefined =>
  hold && (!bed.patientId || !hold.patientId || hold.patientId === bed.patientId) ? hold : undefined;

/** What is dangerous of whoever lies there; where nothing was found, a triage that can't wait. */
export function dangersIn({ criticalFindings, triage }: Bed): readonly string[] {
  const level = levelOf(triage);
  return criticalFindings.length > 0 || !level || level > 2 ? criticalFindings : [`Triage ${level}`];
}

export function bedToneOf(bed: Bed): BedTone {
  if (awayLabel(bed)) return 'in_theatre';
  if (isHeld(bed) && dangersIn(bed).length > 0) return 'critical';
  const { tone = 'available' } = BED_STATUSES[bedStatusOf(bed.status) as BedStatus] ?? {};
  return bed.status === 'occupied' ? (gravityOf(bed.patientCondition) ?? 'stable') : tone;
}

/** Where the patient of a bed is meanwhile; empty for whoever lies in it. */
export function awayLabel({ inTheatre, inRecovery, isOnTheWay }: Bed): string {
  if (isOnTheWay) return 'On the Way';
  if (inRecovery) return 'In Recovery';
  return inTheatre ? bedToneWords.label('in_theatre') : '';
}

/** What stands on the tile under the bed's number. */
export function bedLabel(bed: Bed, nameless = 'Unknown Patient'): string {
  if (bed.status === 'occupied') return bed.patientName || nameless;
  if (bed.status === 'reserved') return bed.reservation || 'Reserved';
  return bedStatusLabel(bed.status);
}

/** "O₂", "Suct" …: what the bed is fitted with. */
export const equipmentOf = (bed: Bed): string[] =>
  BED_EQUIPMENT_FLAGS.filter(flag => bed[flag]).map(flag => BED_EQUIPMENT[flag].short);

/** "3 d", "14 h" or "10 min"; an empty text where nobody knows since when. */
export function stayLength(since: DateValue, now = timeNow().getTime()): string {
  const began = parseMoment(since)?.getTime();
  if (began === undefined || began > now + 60_000) return '';
  return shortLength((now - began) / 60_000);
}

/** How full, in whole percent. */
export const shareOf = (part = 0, whole = 0): number => (whole > 0 ? Math.round((part / whole) * 100) : 0);

/** Beds that are cleaned or blocked take nobody either: a ward is full where none is free. */
export const fullnessOf = (percent: number, free?: number): '' | 'HIGH' | 'FULL' =>
  percent >= 100 || (percent > 0 && free === 0) ? 'FULL' : percent >= 90 ? 'HIGH' : '';

/** "Floor 2 · Main Building" */
export const placeOf = ({ floor, building }: Pick<Ward, 'floor' | 'building'>): string =>
  [floor, building].filter(Boolean).join(' · ');

/** Beds as people count them: 2 before 10. */
export const byBedNumber = (a: Bed, b: Bed): number =>
  a.bedNumber.localeCompare(b.bedNumber, 'en', { numeric: true });
