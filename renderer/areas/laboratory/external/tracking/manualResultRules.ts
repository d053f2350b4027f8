import { asText } from '#core/kit/answers';
import type { PatientLike } from '#ui/people/patientFacts';
import type { ExternalOrderItem } from '../../services/externalDiagnosticsService';
import type { ManualResult, OrderTrackingRow } from '../../services/externalOrderTrackingService';
import { isImaging } from '../../shared/external/externalOrderRules';
import { isCriticalFlag } from '../../shared/external/orderWords';
import { deriveResultFlag } from '../../shared/external/resultFlags';

/** Whom an order is for; servers that tell more let two of one name be told apart. */
export const orderedFor = ({ patient, patientName, patientId }: OrderTrackingRow): PatientLike => ({
  ...patient,
  name: patientName || patientId,
});

/** What is typed for one investigation. */
export interface ResultEntry {
  value: string;
  unit: string;
  referenceRange: string;
  notes: string;
  reportText: string;
  studyInstanceUid: string;
  /** Somebody says that it is dangerous; no range tells that of a picture or of "positive". */
  isCritical: boolean;
}
export type ResultEntries = Readonly<Record<string, ResultEntry>>;

const FIELDS = ['value', 'unit', 'referenceRange', 'notes', 'reportText', 'studyInstanceUid'] as const;

export const isResulted = ({ status }: ExternalOrderItem): boolean => status === 'resulted';

/** What can get a result: a cancelled investigation cannot. */
export const itemsToResult = (items: readonly ExternalOrderItem[] = []): ExternalOrderItem[] =>
  items.filter(({ status }) => status !== 'cancelled');

const entryOf = (item: ExternalOrderItem): ResultEntry => {
  const result: Partial<Record<(typeof FIELDS)[number] | 'flag', unknown>> =
    (isResulted(item) && item.result) || {};
  const texts = FIELDS.map(field => [field, asText(result[field])]);
  const entry = Object.fromEntries(texts) as unknown as ResultEntry;
  const isCritical =
    isCriticalFlag(result.flag) && !isCriticalFlag(deriveResultFlag(entry.value, entry.referenceRange));
  return { ...entry, isCritical };
};

export const entriesOf = (items: readonly ExternalOrderItem[]): ResultEntries =>
  Object.fromEntries(items.map(item => [item.id, entryOf(item)]));

const isSame = (a: ResultEntry, b: ResultEntry) =>
  a.isCritical === b.isCritical && FIELDS.every(field => a[field].trim() === b[field].trim());

function resultOf(item: ExternalOrderItem, entry: ResultEntry): ManualResult {
  const derived = deriveResultFlag(entry.value, entry.referenceRange);
  const { isCritical, ...texts } = entry;
  const marked = derived === 'L' ? 'LL' : 'HH';
  const flag = isCritical && !isCriticalFlag(derived) ? marked : derived;
  const { id, localCode, standardCode, name } = item;
  const fields = {
    localCode,
    standardCode,
    testName: name,
    ...texts,
    flag,
    studyInstanceUid: entry.studyInstanceUid.trim(),
  };
  return { itemId: id, ...Object.fromEntries(Object.entries(fields).filter(([, text]) => text)) };
}

/** What a colleague has saved for one of these results since the order was opened: it is not overwritten unseen. */
export function savedMeanwhile(
  items: readonly ExternalOrderItem[],
  latest: readonly ExternalOrderItem[],
  results: readonly ManualResult[],
): string {
  for (const { itemId } of results) {
    const [before, now] = [items, latest].map(list => list.find(({ id }) => id === itemId));
    if (!before || !now || isSame(entryOf(before), entryOf(now))) continue;
    const { verifiedBy, value, unit } = now.result ?? {};
    const found = [now.name ?? 'A test', asText(value), unit].filter(Boolean).join(' ');
    return `${found} was saved meanwhile${verifiedBy ? ` (verified by ${verifiedBy})` : ''}. Close this and open it again to see it.`;
  }
  return '';
}

/** The results that were entered or corrected, or what keeps them from being saved. */
export function resultsToSend(
  items: readonly ExternalOrderItem[],
  entries: ResultEntries,
): { results: ManualResult[]; problem?: string } {
  const results: ManualResult[] = [];
  const missing: string[] = [];
  for (const item of items) {
    const entry = entries[item.id] ?? entryOf(item);
    const saved = isResulted(item) ? entryOf(item) : undefined;
    if (saved && isSame(entry, saved)) continue;
    const { value, unit, referenceRange, notes, reportText, studyInstanceUid } = entry;
    const name = item.name ?? 'a test';
    if (![value, unit, referenceRange, notes, reportText, studyInstanceUid].some(text => text.trim())) {
      if (saved || entry.isCritical) missing.push(name);
    } else if (!isImaging(item) && !value.trim()) missing.push(name);
    else results.push(resultOf(item, entry));
  }
  if (missing.length > 0)
    return {
      results: [],
      problem: `Enter a result value for ${missing.join(', ')} — a unit, range or note on its own can't be saved.`,
    };
  if (results.length > 0) return { results };
  const problem = items.some(isResulted)
    ? 'Nothing to save — change a result first.'
    : 'Enter a value, an imaging report, or link a PACS study for at least one test before saving.';
  return { results, problem };
}

/** The scanned paper of the results that are corrected: sent without it, they would lose it. */
export function paperOf(
  items: readonly ExternalOrderItem[],
  results: readonly ManualResult[],
): { reportKey?: string; reportUrl?: string } {
  const corrected = results.flatMap(({ itemId }) => items.find(({ id }) => id === itemId)?.result ?? []);
  const { reportKey, reportUrl } = corrected.find(result => result.reportKey || result.reportUrl) ?? {};
  return { ...(reportKey && { reportKey }), ...(reportUrl && { reportUrl }) };
}

/** A study's own number, or the archive's name for it; anything else was mistyped. */
export const looksLikeStudy = (text: string): boolean =>
  /^[\d.]+$/.test(text) || /^[\da-f]{8}(-[\da-f]+){2,}$/i.test(text);
