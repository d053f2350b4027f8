import { asNumber, type Fields, type Page } from '#core/kit/answers';
import { pharmacyService } from '../services/pharmacyService';
import { type MedicationSafetyItem, mergeSafetyItems, rangeStart } from './safetyItems';

const SIZE = 100;
const PAGES = 5;

interface Source<Row> {
  rows: Row[];
  /** Everything that there is was read. */
  isComplete: boolean;
  hasFailed: boolean;
}

/**
 * Reads what can be read of a list: what came before a failure is shown all the same, and the failure too. Once the
 * first page tells how many there are, the others are read side by side.
 */
async function readSource<Row>(read: (page: number) => Promise<Page<Row>>): Promise<Source<Row>> {
  const rows: Row[] = [];
  let [page, ahead] = [1, 1];
  while (page <= PAGES) {
    const numbers = Array.from({ length: ahead }, (_, at) => page + at);
    const answers = await Promise.allSettled(numbers.map(read));
    for (const answer of answers) {
      if (answer.status === 'rejected') return { rows, isComplete: false, hasFailed: true };
      const found = answer.value;
      rows.push(...found.rows);
      const isLast = found.total === undefined ? found.rows.length < SIZE : rows.length >= found.total;
      if (isLast || found.rows.length === 0) return { rows, isComplete: isLast, hasFailed: false };
      const left = Math.ceil(((found.total ?? 0) - rows.length) / SIZE);
      ahead = Math.max(1, Math.min(left, PAGES - page));
      page++;
    }
  }
  return { rows, isComplete: false, hasFailed: false };
}

interface SafetyFeed {
  items: MedicationSafetyItem[];
  /** Sources of which nothing, or not everything, could be read. */
  missing: string[];
  outcomes: Fields | null;
}

/** Everything about the safety of medicines in a range of time, out of four lists of the server. */
export async function loadMedicationIssues(range: string, signal?: AbortSignal): Promise<SafetyFeed> {
  const start = rangeStart(range);
  const since = start === undefined ? {} : { dateFrom: new Date(start).toISOString() };
  const [issues, reviews, pending, events, outcomes] = await Promise.all([
    readSource(page => pharmacyService.getMedicationIssues({ page, limit: SIZE, ...since }, signal)),
    readSource(page =>
      pharmacyService.getPrescriptions({ tab: 'needsCdsReview', page, limit: SIZE }, signal),
    ),
    readSource(page => pharmacyService.getPendingDispensing({ page, limit: SIZE }, signal)),
    readSource(page => pharmacyService.getReportsAuditTrail({ page, limit: SIZE }, signal)),
    pharmacyService.getReportsCdsOutcomes({ range }, signal).catch(() => null),
  ]);
  const sources = {
    'reported issues': issues,
    'prescriptions to review': reviews,
    'orders to dispense': pending,
    'audit trail': events,
  };
  const failed = Object.entries(sources).filter(([, { hasFailed }]) => hasFailed);
  // The trail goes back for ever, its newest events are enough; of the others each row may be a matter of today.
  const cut = Object.entries(sources).filter(([, source]) => source !== events && !source.isComplete);
  if (failed.length === 4) throw new Error('Could not load medication issues.');
  return {
    items: mergeSafetyItems(
      {
        issues: issues.rows,
        reviews: reviews.rows,
        pending: pending.rows,
        events: events.rows,
        knowsAllOrders: reviews.isComplete && pending.isComplete,
      },
      range,
    ),
    missing: [...new Set([...cut, ...failed].map(([name]) => name))],
    outcomes,
  };
}

export const outcomeOf = (outcomes: Fields | null | undefined, name: string): number | null | undefined =>
  outcomes ? (asNumber(outcomes[name]) ?? null) : outcomes;
