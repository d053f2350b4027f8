/*
 * Holds the rules of the patient history, without any loading or drawing. Orders become rows in
 * toHistoryRow, which gives each the key of its patient; patientsIn groups rows by that key, and
 * withEarlier widens one patient's rows beyond the period. buildClinicalNotes reads such rows
 * together with the results, matched by row id. Bills stand apart: toBill takes a raw record and
 * settles for the first usable of several field names.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { usualColor } from '#ui/badges/usualColors';
import type { TestNames } from '../services/labCatalogService';
import { type LabOrder, orderedTestNames } from '../services/labOrder';
import type { LabReport } from '../services/labReport';
import { displayRequestPatientId } from '../shared/requests/labIdentity';

/** One request as the history of its patient shows it. */
export interface HistoryRow extends LabOrder {
  id: string;
  _isExternalOrder: boolean;
  /** The rows of one patient share it. */
  patientKey: string;
  patientLabel: string;
  doctor: string;
  testLabel: string;
  dateRaw: string;
}

/** Namesakes are two people: without any number the birth date has to tell them apart. */
function keyOf({ _id, patientId, patient: { name, mrn, dateOfBirth } }: LabOrder): string {
  // A patient id or number outranks name and birth date, so a corrected spelling does not split
  // one patient in two.
  if (patientId || mrn) return patientId || mrn;
  // Only the day of the birth date counts, not a time behind it. Where name or date is missing,
  // the request's own id makes it a patient by itself rather than mixing strangers.
  return name && dateOfBirth ? `${name} ${dateOfBirth.slice(0, 10)}` : _id;
}

export const toHistoryRow = (order: LabOrder, isExternal: boolean, names: TestNames = {}): HistoryRow => ({
  ...order,
  id: order._id,
  _isExternalOrder: isExternal,
  patientKey: keyOf(order),
  patientLabel: order.patient.name || order.patient.mrn || '—',
  doctor: order.requester || '—',
  testLabel: orderedTestNames(order, names).join(', ') || '—',
  dateRaw: order.requestedAt,
});

/** The laboratory's own requests, and those outside orders that are not among them. */
export function historyRows(
  requests: readonly LabOrder[],
  external: readonly LabOrder[],
  names?: TestNames,
): HistoryRow[] {
  // An order in both lists is kept as the laboratory's own, which also decides its external mark.
  const known = new Set(requests.map(({ _id }) => _id));
  return [
    ...requests.map(request => toHistoryRow(request, false, names)),
    ...external.filter(order => !known.has(order._id)).map(order => toHistoryRow(order, true, names)),
  ];
}

/**
 * A date that cannot be read counts as 0 and so sorts behind the present-day ones.
 */
const newestFirst = (a: { dateRaw: string }, b: { dateRaw: string }) =>
  (parseMoment(b.dateRaw)?.getTime() ?? 0) - (parseMoment(a.dateRaw)?.getTime() ?? 0);

/** Somebody from whom the laboratory has had requests. */
export interface HistoryPatient {
  id: string;
  name: string;
  number: string;
  /** Their newest request, for what it tells of them. */
  latest: HistoryRow;
  rows: HistoryRow[];
}

export function patientsIn(rows: readonly HistoryRow[]): HistoryPatient[] {
  const patients = new Map<string, HistoryRow[]>();
  // Sorted before grouping, and as a copy because sort works in place. The order then carries
  // through: each patient's rows are newest first, and the map lists patients by their newest
  // request.
  for (const row of [...rows].sort(newestFirst)) {
    const own = patients.get(row.patientKey);
    if (own) own.push(row);
    else patients.set(row.patientKey, [row]);
  }
  return [...patients].map(([id, own]) => {
    // There is at least one row, since a key enters the map only together with its first row.
    const latest = own[0]!;
    const number = displayRequestPatientId(latest);
    return { id, name: latest.patientLabel, number: number === '—' ? '' : number, latest, rows: own };
  });
}

/** All that is known of one patient: what the period holds, also orders of outside providers, and what was before. */
export function withEarlier(rows: readonly HistoryRow[], all: readonly HistoryRow[]): HistoryRow[] {
  const known = new Set(all.map(({ id }) => id));
  // Where both lists have a request, the row from `all` is taken.
  return [...all, ...rows.filter(({ id }) => !known.has(id))].sort(newestFirst);
}

/**
 * By row id. Null means the report could not be loaded, a missing entry that there is none so far.
 */
export type VisitResults = ReadonlyMap<string, LabReport | null>;

export interface ClinicalNote {
  id: string;
  type: 'clinical' | 'lab' | 'interpretation';
  date: string;
  doctor: string;
  text: string;
  testLabel: string;
}

/**
 * Collects the notes of one request, leaving out a text that repeats another of the same request.
 * Notes on the request itself do not need the report; without one, only these are returned.
 */
function notesOf(row: HistoryRow, report: LabReport | null | undefined): ClinicalNote[] {
  // The ending keeps ids apart within a request, as in "a-ci" and "a-ln"; `more` comes last so
  // that it can replace the author or the label.
  const note = (type: ClinicalNote['type'], end: string, said: string, more: Partial<ClinicalNote> = {}) => ({
    id: `${row.id}-${end}`,
    type,
    date: row.dateRaw,
    doctor: row.doctor,
    text: said,
    testLabel: row.testLabel,
    ...more,
  });
  const { clinicalIndication: indication, notes, internalNotes: inner } = row;
  const found: ClinicalNote[] = [];
  if (indication) found.push(note('clinical', 'ci', indication));
  if (notes && notes !== indication) found.push(note('lab', 'ln', notes));
  if (inner && inner !== notes && inner !== indication) found.push(note('lab', 'in', inner));
  if (row.isSampleRejected && row.rejectionReason)
    found.push(note('lab', 'rj', `Specimen rejected: ${row.rejectionReason}`));
  if (!report) return found;

  const { results, interpretation, notes: said } = report;
  // The interpretation goes before the report's general notes; the latter are used only where
  // there is none.
  const whole = interpretation || said;
  // The report's own verifier, else the first named on a result, else the doctor who asked, so
  // that the note has an author.
  const verifier =
    report.verifiedByName || results.map(each => each.verifiedByName).find(Boolean) || row.doctor;
  if (whole) found.push(note('interpretation', 'ip', whole, { doctor: verifier }));
  // The place is part of the id because results carry no id of their own. A comment that merely
  // repeats the whole interpretation is skipped.
  for (const [place, { comment, testName, verifiedByName }] of results.entries()) {
    if (comment && comment !== whole)
      found.push(
        note('interpretation', `tc-${place}`, `${testName || 'Test'}: ${comment}`, {
          testLabel: testName || row.testLabel,
          doctor: verifiedByName || row.doctor,
        }),
      );
  }
  return found;
}

/** What was written about a patient's requests and their results, the newest first and nothing twice. */
export function buildClinicalNotes(rows: readonly HistoryRow[], results: VisitResults): ClinicalNote[] {
  const notes = new Map<string, ClinicalNote>();
  for (const note of rows.flatMap(row => notesOf(row, results.get(row.id)))) {
    // The type belongs to the key: the same words as a clinical and as a laboratory note are both
    // kept. Of equal ones the first stays, which is the newest where the rows come sorted from
    // withEarlier.
    const said = `${note.type} ${note.text}`;
    if (!notes.has(said)) notes.set(said, note);
  }
  // The sort is stable, so notes of one request, which share its date, stay in the order notesOf
  // gave them.
  return [...notes.values()].sort((a, b) => newestFirst({ dateRaw: a.date }, { dateRaw: b.date }));
}

/**
 * The order of the checks matters: a rejected specimen asks for a new one even on a completed
 * request, while a request that was itself cancelled or rejected keeps that state.
 */
export function visitStatus({ isSampleRejected, status, dispatchedAt }: HistoryRow) {
  const state = status || 'pending';
  if (isSampleRejected && !['cancelled', 'rejected'].includes(state))
    return { label: 'Recollect', color: 'warning' };
  const isComplete = state === 'completed' || (dispatchedAt && !['cancelled', 'rejected'].includes(state));
  if (isComplete) return { label: 'Complete', color: 'neutral' };
  return { label: inCapitals(state), color: usualColor(state) ?? 'info' };
}

/** Tests that have no result yet. */
export const pendingTests = ({ testLabel }: HistoryRow): string[] =>
  testLabel
    .split(',')
    .map(name => name.trim())
    .filter(name => name && name !== '—');

/**
 * Looked up in capitals, so "paid" and "PAID" are the same; a status that is not listed is shown
 * as Pending.
 */
const BILL_STATES: Record<string, [label: string, color: string]> = {
  PAID: ['Paid', 'neutral'],
  OVERDUE: ['Overdue', 'critical'],
  CANCELLED: ['Cancelled', 'neutral'],
  CANCELED: ['Cancelled', 'neutral'],
  PARTIAL: ['Partial', 'info'],
  PARTIALLY_PAID: ['Partial', 'info'],
};

export interface Bill {
  id: string;
  number: string;
  date: string;
  status: [label: string, color: string];
  items: { name: string; amount: number }[];
  total: number;
  /** Only where a part is paid. */
  paid?: number;
  currency?: string;
  method: string;
}

/**
 * A stated total wins over the sum of the items. The part paid is told only between the two ends:
 * 20 of 60 is, 0 and 60 are not.
 */
export function toBill(record: Fields): Bill {
  const id = idOf(record);
  const items = [record.items, record.lineItems].find(Array.isArray) ?? [];
  const amountOf = (item: Fields) => asNumber(firstOf(item.amount, item.price)) ?? 0;
  const total =
    asNumber(firstOf(record.totalAmount, record.total)) ??
    items.filter(isRecord).reduce((sum: number, item: Fields) => sum + amountOf(item), 0);
  const paid = asNumber(firstOf(record.amountPaid, record.paidAmount)) ?? 0;
  return {
    id,
    number: asText(firstOf(record.invoiceNumber, record.number)) || `INV-${id.slice(-6)}`,
    date: asText(firstOf(record.invoiceDate, record.createdAt)),
    status: BILL_STATES[asText(record.status).toUpperCase()] ?? ['Pending', 'warning'],
    items: items.filter(isRecord).map((item: Fields) => {
      const name = asText(firstOf(item.testName, item.description, item.name)) || 'Test';
      // The quantity only goes into the name, as in "FBC x2"; the amount is not multiplied by it.
      const quantity = asNumber(item.quantity) ?? 1;
      return {
        name: quantity > 1 ? `${name} x${quantity}` : name,
        amount: asNumber(firstOf(item.amount, item.price, item.total)) ?? 0,
      };
    }),
    total,
    ...(paid > 0 && paid < total && { paid }),
    currency: asText(record.currency) || undefined,
    method: asText(record.paymentMethod),
  };
}
