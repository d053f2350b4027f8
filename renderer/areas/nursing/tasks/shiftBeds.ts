/*
 * Gives each bed one state and adds the states up into the figures of a shift. The checks run in a
 * fixed order, so a bed's status word can settle the matter before its patient is looked at.
 * Isolation is counted by a wider rule than the state, which lets one bed appear in two figures.
 */
import { isInDanger } from '#areas/patients/shared/ConditionTag';
import { isPlace, type ShiftBed } from '../services/activeShift';

export type ShiftBedState = 'isolation' | 'cleaning' | 'critical' | 'occupied' | 'available';

export const BED_STATES: Record<ShiftBedState, [label: string, color: string]> = {
  isolation: ['Isolation', 'warning'],
  cleaning: ['Cleaning', 'neutral'],
  critical: ['Critical', 'critical'],
  occupied: ['Occupied', 'info'],
  available: ['Available', 'good'],
};

/** How a bed counts in a nurse's shift; the first that fits. */
export function bedStateOf(bed: ShiftBed): ShiftBedState {
  const state = bed.status.toLowerCase();
  if (state.includes('isolat')) return 'isolation';
  if (/clean|maintenance|departed/.test(state)) return 'cleaning';
  // A name or patient id is enough to make a bed taken, even when its status says available.
  if (!/occup|pending_discharge/.test(state) && !bed.patientName && !bed.patientId) return 'available';
  return isInDanger(bed) || /deceased/i.test(bed.condition) ? 'critical' : 'occupied';
}

/**
 * A patient in a bed of type isolation keeps the state occupied or critical, so the type must be
 * asked besides the state.
 */
const isIsolated = (bed: ShiftBed): boolean =>
  bedStateOf(bed) === 'isolation' ||
  (['occupied', 'critical'].includes(bedStateOf(bed)) && bed.bedType === 'isolation');

export function shiftBedStats(beds: readonly ShiftBed[]) {
  // Bed figures are taken from places alone, while the patients below are counted over the whole
  // list.
  const places = beds.filter(isPlace);
  const count = (...states: ShiftBedState[]) => places.filter(bed => states.includes(bedStateOf(bed))).length;
  return {
    total: places.length,
    occupied: count('occupied', 'critical'),
    critical: count('critical'),
    // Whoever lies in such a bed may be in danger as well, and counts there too.
    isolation: places.filter(isIsolated).length,
    cleaning: count('cleaning'),
    available: count('available'),
    patients: beds.filter(bed => bed.patientId || bed.patientName).length,
  };
}
