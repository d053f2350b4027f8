/*
 * Turns loosely typed answers of the server into dental charts and treatment plans, and compares
 * plans with one another. The readers at the top build single entries, which `dentalChartOf` and
 * `dentalPlanOf` gather into whole records with fallbacks for missing values. The comparisons
 * below work on such finished plans: one holds a plan against its consent, the others hold what
 * somebody has read against what stands there now.
 */
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, text } from '#core/kit/records';

/**
 * Surfaces may come as a list or as one text: 'MO' is spread into M and O, just as ['M', 'O']
 * would be read.
 */
const letters = ({ surfaces }: Fields): string[] =>
  Array.isArray(surfaces) ? surfaces.map(asText).filter(Boolean) : [...asText(surfaces)];

const dentalEntryOf = recordReader('entry', {
  /** "finding" or "procedure" */
  kind: code('kind'),
  code: code('code'),
  toothNumber: number('toothNumber'),
  surfaces: letters,
  note: text('note'),
  /** A stored picture, or a study of the picture archive. */
  xrayStudyId: text('xrayStudyId'),
  recordedAt: text('recordedAt', 'createdAt'),
  completedAt: text('completedAt'),
  voidedAt: text('voidedAt'),
  /** Of procedures, as the server words it. */
  label: text('label'),
  status: code('status'),
  estimatedCost: number('estimatedCost'),
  visitNumber: number('visitNumber'),
});
export type DentalChartEntry = RecordBy<typeof dentalEntryOf>;

export interface ToothState {
  /**
   * Undefined rather than an empty text when nothing is recorded for the tooth as a whole.
   */
  whole?: string;
  /** What was found on each surface. */
  surfaces: Readonly<Record<string, string>>;
  /** Procedures that are planned on it. */
  pending: readonly unknown[];
}

export interface DmftCounts {
  /**
   * Taken as sent, not added up from the three counts below.
   */
  total: number;
  d: number;
  m: number;
  f: number;
}

export interface DentalChart {
  teeth: ReadonlyMap<number, ToothState>;
  dmft: Readonly<Record<string, DmftCounts>>;
  entries: readonly DentalChartEntry[];
}

const toothOf = (tooth: Fields): ToothState => ({
  whole: asText(tooth.whole) || undefined,
  surfaces: inside(tooth.surfaces) as Record<string, string>,
  pending: listOf(tooth.pending),
});

const countsOf = (counts: Fields): DmftCounts => ({
  total: asNumber(counts.total) ?? 0,
  d: asNumber(counts.d) ?? 0,
  m: asNumber(counts.m) ?? 0,
  f: asNumber(counts.f) ?? 0,
});

/**
 * Entries whose value is no record are dropped, so the two readers above can rely on getting
 * fields.
 */
const entriesOf = <Value>(table: unknown, read: (value: Fields) => Value): [string, Value][] =>
  Object.entries(inside(table)).flatMap(([key, value]) => (isRecord(value) ? [[key, read(value)]] : []));

/**
 * Keys of an answer are texts, so "36" is turned into the number 36 for lookups by tooth. The keys
 * of `dmft` stay texts.
 */
export const dentalChartOf = (answer: Fields): DentalChart => ({
  teeth: new Map(entriesOf(answer.teeth, toothOf).map(([tooth, state]) => [Number(tooth), state])),
  dmft: Object.fromEntries(entriesOf(answer.dmft, countsOf)),
  entries: listOf<Fields>(answer.entries).map(dentalEntryOf),
});

/** "DMFT 9 · D 3 · M 3 · F 3"; nothing where nobody has counted. */
export const dmftText = ({ dmft }: Pick<DentalChart, 'dmft'>, keys: readonly string[]): string =>
  keys
    .flatMap(key => {
      // The type promises counts for any key, but a dentition that wasn't sent has none.
      const counts = dmft[key];
      if (!counts) return [];
      const { total, d, m, f } = counts;
      // By dental convention capitals stand for permanent teeth and small letters for primary
      // ones.
      return `${key === 'adult' ? 'DMFT' : 'dmft'} ${total} · D ${d} · M ${m} · F ${f}`;
    })
    .join(' · ');

/**
 * What was agreed to at that moment: `hasGrown` measures the present plan against this sum, number
 * and time.
 */
const consentOf = recordReader('consent', {
  consentedAt: text('consentedAt'),
  estimateTotal: number('estimateTotal'),
  itemCount: number('itemCount'),
});

export interface DentalPlan {
  visits: readonly {
    visitNumber: number | undefined;
    label: string;
    subtotal: number | undefined;
    items: readonly DentalChartEntry[];
  }[];
  completed: readonly DentalChartEntry[];
  outstandingTotal: number | undefined;
  itemsOutstanding: number;
  itemsCompleted: number;
  completedCost: number | undefined;
  consent: RecordBy<typeof consentOf> | undefined;
}

/**
 * Counts that the server sends take precedence; without them the listed items are counted. Sums of
 * money have no such fallback and stay undefined when they are missing.
 */
export const dentalPlanOf = (answer: Fields): DentalPlan => {
  const visits = listOf<Fields>(answer.visits).map(visit => ({
    visitNumber: asNumber(visit.visitNumber),
    label: asText(visit.label),
    subtotal: asNumber(visit.subtotal),
    items: listOf<Fields>(visit.items).map(dentalEntryOf),
  }));
  const completed = listOf<Fields>(answer.completed).map(dentalEntryOf);
  return {
    visits,
    completed,
    outstandingTotal: asNumber(answer.outstandingTotal),
    itemsOutstanding: asNumber(answer.itemsOutstanding) ?? visits.flatMap(({ items }) => items).length,
    itemsCompleted: asNumber(answer.itemsCompleted) ?? completed.length,
    completedCost: asNumber(answer.completedCost),
    consent: isRecord(answer.consent) ? consentOf(answer.consent) : undefined,
  };
};

/**
 * Planned items of all visits in the order of the visits; completed ones are not among them.
 */
export const itemsOf = ({ visits }: Pick<DentalPlan, 'visits'>): DentalChartEntry[] =>
  visits.flatMap(({ items }) => items);

/** Whether the plan asks for more than what the patient has agreed to. */
export function hasGrown(plan: DentalPlan): boolean {
  // A missing total counts as 0, so it is no sign of growth by itself.
  const { consent, outstandingTotal = 0, itemsOutstanding } = plan;
  if (!consent) return false;
  // One sign is enough: with a consent for 70 and one item, a total of 90 has grown, and so has a
  // second item that costs nothing. The times are compared as texts, which gives the right order
  // only while both are written in the same ISO form.
  return (
    outstandingTotal > (consent.estimateTotal ?? 0) ||
    itemsOutstanding > (consent.itemCount ?? 0) ||
    itemsOf(plan).some(({ recordedAt }) => recordedAt > consent.consentedAt)
  );
}

/** Whether a visit still holds the treatments that somebody has read: all that it holds by then counts as done. */
export const isSameVisit = (
  seen: DentalPlan['visits'][number],
  now: DentalPlan['visits'][number] | undefined,
): boolean => {
  // Sorted so that the same items in another order still match. `map` has made a new list, so
  // sorting leaves the plan itself alone.
  const ids = (items: readonly DentalChartEntry[] = []) => items.map(({ _id }) => _id).sort();
  return JSON.stringify(ids(seen.items)) === JSON.stringify(ids(now?.items));
};

/** Whether somebody has read another plan than the one that stands there now. */
export const differs = (seen: DentalPlan, now: DentalPlan): boolean => {
  // Unlike in `isSameVisit`, order counts here: the same items listed in another order make the
  // plans differ. A changed note or label does not.
  const facts = (plan: DentalPlan) =>
    JSON.stringify(
      itemsOf(plan).map(({ _id, estimatedCost, visitNumber }) => [_id, estimatedCost, visitNumber]),
    );
  return seen.outstandingTotal !== now.outstandingTotal || facts(seen) !== facts(now);
};
