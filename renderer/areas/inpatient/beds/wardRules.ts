/*
 * Turns lists of wards into the figures, colours and groups that the pages about beds show.
 * bedFigures adds up the counters of all wards and works out what is left over; wardGroups sorts
 * wards into kinds and sums each kind with the same helper. All of it is computed from the
 * arguments, without loading anything and without changing the wards passed in.
 */
import { inWords } from '#core/kit/words';
import type { Ward } from '../services/bedManagementService';
import { shareOf } from '../shared/bedFacts';
import type { BedCounter } from '../vocabulary';

export type FigureName =
  'total' | 'occupied' | 'available' | 'cleaning' | 'maintenance' | 'reserved' | 'other';

export interface Figure {
  name: FigureName;
  label: string;
  value: number;
}

/**
 * A counter that a ward lacks adds nothing: wards with 5, none and 3 reserved beds give 8.
 */
const total = (wards: readonly Ward[], counter: BedCounter | 'totalBeds') =>
  wards.reduce((sum, ward) => sum + (ward[counter] ?? 0), 0);

/** Some servers count reserved beds, others leave them among the rest. */
export const countsReserved = (wards: readonly Ward[]): boolean =>
  wards.some(ward => ward.reservedBeds !== undefined);

/** What no card of its own counts: blocked, pending and unknown beds; never below zero. */
export const otherBeds = (whole: number, ...counted: number[]): number =>
  Math.max(
    0,
    counted.reduce((rest, count) => rest - count, whole),
  );

/** The beds of all wards in one row of figures. */
export function bedFigures(wards: readonly Ward[]): Figure[] {
  const beds = total(wards, 'totalBeds');
  const occupied = total(wards, 'occupiedBeds');
  const available = total(wards, 'availableBeds');
  const cleaning = total(wards, 'cleaningBeds');
  const maintenance = total(wards, 'maintenanceBeds');
  const reserved = total(wards, 'reservedBeds');
  const isCounted = countsReserved(wards);
  // Of 20 beds with 12 occupied, 4 available, 1 in cleaning, 1 in maintenance and none reserved, 2
  // are left. Counters that add up to more than the whole, say 21 of 20, give 0 and not -1.
  const other = otherBeds(beds, occupied, available, cleaning, maintenance, reserved);
  const figures: Figure[] = [
    { name: 'total', label: 'Total Beds', value: beds },
    { name: 'occupied', label: `Occupied · ${shareOf(occupied, beds)}%`, value: occupied },
    { name: 'available', label: 'Available Now', value: available },
    { name: 'cleaning', label: 'Cleaning in Progress', value: cleaning },
    { name: 'maintenance', label: 'Under Maintenance', value: maintenance },
  ];
  if (isCounted) figures.push({ name: 'reserved', label: 'Reserved', value: reserved });
  if (other > 0) {
    // Where no ward counts reserved beds, their sum above is 0 and they remain in this rest, so
    // the label has to name them.
    const label = isCounted ? 'Blocked / Pending Discharge' : 'Reserved / Blocked / Other';
    figures.push({ name: 'other', label, value: other });
  }
  return figures;
}

/**
 * The limits belong to the higher step: 69 is grey, 70 is amber, 89 is still amber and 90 is red.
 */
export const occupancyColor = (percent: number): string =>
  percent >= 90 ? '#dc2626' : percent >= 70 ? '#f59e0b' : '#94a3b8';

const GROUPS = {
  general: 'General',
  intensive: 'Intensive care',
  family: 'Mother and child',
  emergency: 'Emergency',
} as const;
/**
 * The keys are lower case, because wardGroups lowers the type before it looks here.
 */
const GROUP_OF: Record<string, keyof typeof GROUPS> = {
  general: 'general',
  medical: 'general',
  surgical: 'general',
  orthopedic: 'general',
  icu: 'intensive',
  hdu: 'intensive',
  ccu: 'intensive',
  maternity: 'family',
  labour: 'family',
  pediatric: 'family',
  nicu: 'family',
  emergency: 'emergency',
  ed_resus_bays: 'emergency',
};

export interface WardGroup {
  key: string;
  label: string;
  wards: Ward[];
  occupied: number;
  total: number;
}

/** Wards of one kind together, in the order of the table above; other kinds after them by name. */
export function wardGroups(wards: readonly Ward[]): WardGroup[] {
  // A Map keeps the order of insertion. Entering the known groups first, though empty, fixes their
  // place whatever order the wards come in; groups that stay empty are filtered out at the end.
  const groups = new Map<string, Ward[]>(Object.keys(GROUPS).map(key => [key, []]));
  for (const ward of wards) {
    const type = ward.type.toLowerCase();
    // 'ICU' becomes 'icu' and lands in 'intensive'. A type missing from the table, such as
    // 'burns', becomes a group of its own, placed where its first ward turns up. An empty type
    // counts as general.
    const key = GROUP_OF[type] ?? (type || 'general');
    groups.set(key, [...(groups.get(key) ?? []), ward]);
  }
  return [...groups]
    .filter(([, own]) => own.length > 0)
    .map(([key, own]) => ({
      key,
      label: key in GROUPS ? GROUPS[key as keyof typeof GROUPS] : inWords(key),
      wards: own,
      occupied: total(own, 'occupiedBeds'),
      total: total(own, 'totalBeds'),
    }));
}
