/*
 * Reads the dashboard's hospital figures and bed counts and shields the views from answers of
 * unexpected shape. The summary goes from the service through summaryFiguresOf, which takes
 * missing numbers as 0 but gives null when no figure is there. Bed statistics come from the
 * service too, but when that call fails they are counted from the cached beds of the facility and
 * marked as saved.
 */
import {
  type AnalyticsPeriod,
  type BedStats,
  dashboardAnalyticsService,
} from '#areas/reports/services/dashboardAnalyticsService';
import { localCache } from '#core/cache/localCache';
import { asNumber, asText, type Fields, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';

export interface PatientFigure {
  label: string;
  count: number;
  /** Against the period before. */
  change: number;
}

export interface HospitalSummaryFigures {
  ipd: PatientFigure;
  opd: PatientFigure;
  ed: PatientFigure;
  expectedToday: { count: number; checkedIn: number };
  bedOccupancy: { percentage: number; occupied: number; capacity: number };
}

/**
 * A holder that is no record, or a field that yields no number, gives 0, so callers need no checks
 * of their own.
 */
const numberIn = (holder: unknown, name: string): number =>
  (isRecord(holder) ? asNumber(holder[name]) : undefined) ?? 0;

function patientFigure(label: string, given: unknown): PatientFigure {
  const trend = numberIn(given, 'trend');
  const direction = isRecord(given) ? given.trendDirection : undefined;
  // The direction decides the sign: a trend of 5 gives -5 for 'down', 0 for 'neutral' and 5
  // otherwise. Taking the absolute value first keeps a trend already sent as -5 from turning
  // positive.
  const change = direction === 'neutral' ? 0 : direction === 'down' ? -Math.abs(trend) : trend;
  return { label, count: numberIn(given, 'count'), change };
}

/** The figures of an answer; null when it holds none, which is not a hospital without patients. */
export function summaryFiguresOf(answer: unknown): HospitalSummaryFigures | null {
  const body = recordOf(answer);
  const names = ['ipdPatients', 'opdPatients', 'edPatients', 'expectedToday', 'bedOccupancy'];
  // One figure is enough to count as an answer; the others then read 0.
  if (!body || !names.some(name => isRecord(body[name]))) return null;
  const { expectedToday, bedOccupancy } = body;
  return {
    ipd: patientFigure('IPD Patients', body.ipdPatients),
    opd: patientFigure('OPD Patients', body.opdPatients),
    ed: patientFigure('ED Patients', body.edPatients),
    expectedToday: {
      count: numberIn(expectedToday, 'count'),
      checkedIn: numberIn(expectedToday, 'checkedIn'),
    },
    bedOccupancy: {
      percentage: numberIn(bedOccupancy, 'percentage'),
      occupied: numberIn(bedOccupancy, 'occupied'),
      capacity: numberIn(bedOccupancy, 'capacity'),
    },
  };
}

export const loadHospitalSummary = async (period: AnalyticsPeriod, signal?: AbortSignal) =>
  summaryFiguresOf(await dashboardAnalyticsService.getHospitalSummary({ period }, signal));

export interface BedStatistics extends BedStats {
  /** Counted from the beds that this device knows. */
  saved?: boolean;
}

const lower = (value: unknown) => asText(value).toLowerCase();

export function countBeds(beds: readonly Fields[]): BedStats {
  const icu = beds.filter(bed => lower(firstOf(bed.type, bed.wardType)) === 'icu');
  const having = (some: readonly Fields[], status: string) =>
    some.filter(bed => lower(bed.status) === status).length;
  return {
    totalBeds: beds.length,
    bedsOccupied: having(beds, 'occupied'),
    icuBeds: icu.length,
    icuBedsLeft: having(icu, 'available'),
  };
}

export async function loadBedStatistics(signal?: AbortSignal): Promise<BedStatistics> {
  try {
    // The await matters: without it a rejected call would leave this function without reaching the
    // catch.
    return await dashboardAnalyticsService.getBedStats(signal);
  } catch (error) {
    const beds = filterByFacility<Fields>(localCache.getCollection('beds'), getFacilityId() ?? undefined);
    // With no cached beds the error is passed on, since counting them would report a hospital of
    // zero beds. An aborted call also ends as an error instead of as saved figures.
    if (beds.length === 0 || signal?.aborted) throw error;
    return { ...countBeds(beds), saved: true };
  }
}
