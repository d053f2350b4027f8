/*
 * Gathers the occupancy figures of the wards for one period and sums them up. loadBedAnalytics
 * fetches the wards, narrows them to the user's own if there is a scope, and fetches single beds
 * where the ward counters don't suffice. sumUpWards then turns either source into the same counts
 * for each ward and adds them to totals, from which stateMix builds the parts of its bar.
 */
import { asNumber, asText, firstOf } from '#core/kit/answers';
import { lastDays, type PeriodPreset } from '#core/kit/periods';
import { type Bed, bedManagementService, type Ward } from '../services/bedManagementService';
import { isHeld, shareOf } from '../shared/bedFacts';
import type { DepartmentScope } from './useBedsPage';
import { countsReserved, otherBeds } from './wardRules';

export const ANALYTICS_PERIODS: readonly PeriodPreset[] = [
  { value: '24h', label: '24 hours', days: lastDays(1) },
  { value: '7d', label: '7 days', days: lastDays(7) },
  { value: '30d', label: '30 days', days: lastDays(30) },
];
const PERIODS: Record<string, string> = { '24h': 'DAILY', '7d': 'WEEKLY', '30d': 'MONTHLY' };
/**
 * "30d" gives MONTHLY, an unknown key WEEKLY. The hasOwn check keeps a key such as "constructor"
 * from finding something every object inherits.
 */
const periodOf = (key: string): string => (Object.hasOwn(PERIODS, key) && PERIODS[key]) || 'WEEKLY';

export interface WardStats {
  id: string;
  name: string;
  type: string;
  floor: string;
  building: string;
  total: number;
  occupied: number;
  available: number;
  cleaning: number;
  maintenance: number;
  reserved: number;
  admissions: number;
  /**
   * Share of occupied beds in percent; from 90 the ward is listed as critical.
   */
  pct: number;
}

export interface BedAnalytics {
  wardStats: WardStats[];
  avgOccupancy: number;
  criticalWards: WardStats[];
  totalBeds: number;
  totalOccupied: number;
  totalAvailable: number;
  totalCleaning: number;
  totalMaintenance: number;
  totalReserved: number;
  totalOther: number;
  totalAdmissions: number;
  /** Undefined where they could not be loaded: that is not none. */
  icuBedsLeft: number | undefined;
}

/**
 * The common shape of both ways of counting, so the sums need not know which one was used.
 */
type Counts = Pick<WardStats, 'total' | 'occupied' | 'available' | 'cleaning' | 'maintenance' | 'reserved'>;

/**
 * Occupied goes by isHeld and the others by the exact status. A bed in a state without a field
 * here still counts in the total.
 */
function countBeds(beds: readonly Bed[]): Counts {
  const count = (status: string) => beds.filter(bed => bed.status === status).length;
  return {
    total: beds.length,
    occupied: beds.filter(isHeld).length,
    available: count('available'),
    cleaning: count('cleaning'),
    maintenance: count('maintenance'),
    reserved: count('reserved'),
  };
}

/**
 * The ward's own counters, with a missing one read as 0.
 */
const countersOf = (ward: Ward): Counts => ({
  total: ward.totalBeds,
  occupied: ward.occupiedBeds ?? 0,
  available: ward.availableBeds ?? 0,
  cleaning: ward.cleaningBeds ?? 0,
  maintenance: ward.maintenanceBeds ?? 0,
  reserved: ward.reservedBeds ?? 0,
});

/** Sums up wards, with their beds counted one by one where that is given. */
function sumUpWards(
  wards: readonly Ward[],
  icuBedsLeft: number | undefined,
  counted: ReadonlyMap<string, readonly Bed[]> = new Map(),
): BedAnalytics {
  const wardStats = wards.map(ward => {
    const beds = counted.get(ward.id);
    // An empty list of beds is still a list and gives zeros; the counters step in just where no
    // list is there.
    const counts = beds ? countBeds(beds) : countersOf(ward);
    return {
      id: ward.id,
      name: ward.name,
      type: ward.type,
      floor: asText(ward.floor),
      building: asText(ward.building),
      ...counts,
      admissions: asNumber(ward.admissionsInPeriod) ?? 0,
      pct: shareOf(counts.occupied, counts.total),
    };
  });
  const total = (name: keyof Counts | 'admissions') => wardStats.reduce((sum, ward) => sum + ward[name], 0);
  const [beds, occupied, available] = [total('total'), total('occupied'), total('available')];
  const [cleaning, maintenance, reserved] = [total('cleaning'), total('maintenance'), total('reserved')];
  // The average is taken over all beds, not over the wards' percentages: 9 of 10 and 9 of 90 make
  // 18 of 100, so 18%, where the mean of 90% and 10% would be 50%.
  return {
    wardStats,
    avgOccupancy: shareOf(occupied, beds),
    criticalWards: wardStats.filter(({ pct }) => pct >= 90),
    totalBeds: beds,
    totalOccupied: occupied,
    totalAvailable: available,
    totalCleaning: cleaning,
    totalMaintenance: maintenance,
    totalReserved: reserved,
    totalOther: otherBeds(beds, occupied, available, cleaning, maintenance, reserved),
    totalAdmissions: total('admissions'),
    icuBedsLeft,
  };
}

const isIntensive = ({ type }: Ward) => ['icu', 'nicu'].includes(type.toLowerCase());

export async function loadBedAnalytics(
  period: string,
  scope: DepartmentScope | undefined,
  ownWards: ReadonlySet<string>,
  signal?: AbortSignal,
): Promise<BedAnalytics> {
  // Both requests run side by side. If the wards fail, the whole load fails; if the intensive care
  // overview fails, just its figure is unknown. With a scope it is not requested, as the figure is
  // then summed from the user's own wards.
  const [all, icu] = await Promise.all([
    bedManagementService.getWards({ period: periodOf(period) }, signal),
    scope ? undefined : bedManagementService.getIcuOverview({}, signal).catch(() => undefined),
  ]);
  const wards = scope ? all.filter(({ id }) => ownWards.has(id)) : all;
  const left = scope
    ? wards.filter(isIntensive).reduce((sum, ward) => sum + (ward.availableBeds ?? 0), 0)
    : asNumber(firstOf(icu?.icuBedsLeft, icu?.availableBeds));
  // Ends here when the counters include reserved beds, which saves one request for each ward.
  if (countsReserved(wards)) return sumUpWards(wards, left);
  const counted = await Promise.all(
    wards.map(async ward => {
      // A failure is caught ward by ward, so one of them does not spoil the rest. Its undefined is
      // left out of the map below, and that ward falls back to its counters.
      const beds = await bedManagementService.getBedTiles(ward.id, {}, signal).catch(() => undefined);
      return [ward.id, beds] as const;
    }),
  );
  return sumUpWards(
    wards,
    left,
    new Map(counted.flatMap(([id, beds]) => (beds ? [[id, beds] as const] : []))),
  );
}

/** The state mix in the order of its bar; only what there is. */
export const stateMix = (analytics: BedAnalytics) =>
  [
    { label: 'Occupied', count: analytics.totalOccupied, color: '#4599f6' },
    { label: 'Available', count: analytics.totalAvailable, color: '#17a567' },
    { label: 'Reserved', count: analytics.totalReserved, color: '#7c5cfc' },
    { label: 'Cleaning', count: analytics.totalCleaning, color: '#ef9d0e' },
    { label: 'Maintenance', count: analytics.totalMaintenance, color: '#64748b' },
    { label: 'Other', count: analytics.totalOther, color: '#e2e8f0' },
  ].filter(({ count }) => count > 0);
