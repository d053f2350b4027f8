/*
 * Gathers the dashboard's figures into one shape, whatever form the server answers in. The joint
 * call is tried first; when its route is missing, four single calls run side by side and their
 * answers are merged. Both ways end in the same two mapping functions, which accept several names
 * for a figure.
 */
import { statusOf } from '#core/http/ApiError';
import { asNumber, type Fields, firstOf, isRecord, numberOf } from '#core/kit/answers';
import { pharmacyService } from '../services/pharmacyService';

export interface PharmacyDashboardKpis {
  allPrescriptions: number;
  newPrescriptions: number;
  pendingDispensing: number;
  urgentDispensingCount: number;
  lowStockAlerts: number;
  expiringBatches: number;
  refillRequests: number;
  /** Null where they could not be counted. */
  referredOrders: number | null;
  todayDispensed: number;
}

/** What waits at the counter, and for how long. */
export interface DispenseFigures {
  overrides?: number;
  medianWait?: number;
  target?: number;
  stockHolds?: number;
}

/**
 * Takes the first of the names that holds a record, or else the holder itself. So { summary: {
 * lowStock: 3 } } and a flat { lowStock: 3 } are read alike.
 */
const part = (holder: Fields, ...names: string[]): Fields =>
  names.map(name => holder[name]).find(isRecord) ?? holder;

/**
 * The default of 0 stands in for undefined alone. A null is passed on and stays null, which marks
 * referrals that could not be counted.
 */
function pharmacyKpis(
  summary: Fields,
  quick: Fields = {},
  referredOrders: unknown = 0,
): PharmacyDashboardKpis {
  return {
    allPrescriptions: numberOf(
      summary.allPrescriptions,
      summary.prescriptionsToday,
      quick.totalPrescriptions,
    ),
    newPrescriptions: numberOf(summary.newPrescriptions, summary.prescriptionsToday, quick.newPrescriptions),
    pendingDispensing: numberOf(
      summary.pendingDispensing,
      summary.awaitingVerification,
      quick.pendingDispensing,
    ),
    urgentDispensingCount: numberOf(summary.urgentDispensingCount, quick.urgentOrders),
    lowStockAlerts: numberOf(summary.lowStock, summary.lowStockAlerts, quick.lowStockCount),
    expiringBatches: numberOf(summary.expiringBatches, quick.expiringItems),
    refillRequests: numberOf(summary.refillRequests, quick.refillRequests),
    referredOrders: asNumber(referredOrders) ?? null,
    todayDispensed: numberOf(quick.todayDispensed, quick.dispensedToday, summary.dispensedToday),
  };
}

/** A figure that is none, or a wait below zero, is left out. */
export function dispenseFigures(record: Fields): DispenseFigures {
  // The overrides come as a plain number or as a record: 3 and { count: 3 } both give 3. A wait of
  // 0 is kept, one of -5 is dropped.
  const { overridesToAcknowledge: open, medianWaitMinutes, turnaroundTarget, stockHolds } = record;
  const wait = asNumber(medianWaitMinutes);
  return {
    overrides: asNumber(isRecord(open) ? open.count : open),
    medianWait: wait !== undefined && wait >= 0 ? wait : undefined,
    target: asNumber(turnaroundTarget),
    stockHolds: asNumber(stockHolds),
  };
}

export interface HomeFigures {
  kpis: PharmacyDashboardKpis;
  dispensing: DispenseFigures;
}

/** One call; older servers have only the single ones. What none of them answers is a failure, and no zero. */
export async function loadHomeFigures(period: string, signal?: AbortSignal): Promise<HomeFigures> {
  try {
    const all = await pharmacyService.getDashboardConsolidated({ period }, signal);
    const referred = firstOf(all.referredOrdersCount, all.referredOrders);
    return {
      kpis: pharmacyKpis(part(all, 'summary', 'stats'), part(all, 'quickView'), referred),
      dispensing: dispenseFigures(part(all, 'dispenseDashboard', 'dispense')),
    };
  } catch (error) {
    // Just 404 and 405 lead on to the single calls. A 500, or an error without a status, is thrown
    // on, so an outage does not set off four more requests.
    if (![404, 405].includes(statusOf(error) ?? 0)) throw error;
  }
  // Waits for all four and never rejects, so each answer can be judged by itself.
  const [stats, referred, quick, dispensing] = await Promise.allSettled([
    pharmacyService.getDashboardStats({ period }, signal),
    pharmacyService.getReferredOrders(1, 1, undefined, undefined, signal),
    pharmacyService.getQuickView(undefined, signal),
    pharmacyService.getDispenseDashboard({ period }, signal),
  ]);
  const found = <T>(answer: PromiseSettledResult<T>) =>
    answer.status === 'fulfilled' ? answer.value : undefined;
  // The main counts come from these two; with one of them left the page can still be filled.
  if (stats.status === 'rejected' && quick.status === 'rejected') throw stats.reason;
  const orders = found(referred);
  return {
    kpis: pharmacyKpis(
      found(stats) ?? {},
      found(quick),
      orders ? (orders.total ?? orders.rows.length) : null,
    ),
    dispensing: dispenseFigures(found(dispensing) ?? {}),
  };
}
