import type { AllergyState } from '#core/clinical/allergyState';
import { formatDay } from '#core/kit/dates';
import { countText } from '../services/countedUnits';
import { pharmacyService } from '../services/pharmacyService';
import {
  outstandingOf,
  type PharmacyPrescriptionRow,
  type PrescriptionLine,
} from '../services/prescriptionRows';
import { readAllergies } from '../services/readAllergies';
import { type RecalledStockKeys, readOpenRecalls } from '../services/recalledStock';
import { quantityOf, type TypedQuantities } from './queueRules';
import { onShelfOf, stockOfLine } from './shelf';

/** What somebody is about to hand out, as it stood on their screen. */
export interface Offer {
  row: PharmacyPrescriptionRow;
  lines: readonly PrescriptionLine[];
  typed: TypedQuantities;
  /** The batch that stood beside each medicine, by its order: the bag in their hand was filled from it. */
  batches: Readonly<Record<string, string>>;
  /** What they have answered with "Dispense" already. */
  answered: readonly string[];
}

export interface Looked {
  offer: Offer;
  allergies: AllergyState;
  /** What has become of it since it was shown, in sentences. */
  changes: readonly string[];
  /** Newer than those on the screen. */
  recalls: RecalledStockKeys;
}

/** Nobody waits longer for it; the queue was read less than a minute ago. */
const LOOK_MS = 3_000;

/** What a colleague has handed out of a line since it was shown. */
function handedOutSince(before: PrescriptionLine, now: PrescriptionLine): string {
  if (now.dispensed <= before.dispensed) return '';
  const whole = now.prescribed === undefined ? '' : ` of ${now.prescribed.toLocaleString('en')}`;
  const by = now.dispensedBy ? `by ${now.dispensedBy} ` : '';
  return `${now.name}: ${now.dispensed.toLocaleString('en')}${whole} were dispensed ${by}a moment ago. Still outstanding: ${countText(outstandingOf(now) ?? 0, now.unit)}.`;
}

/** An amount that was typed for more than there is left to hand out is asked for anew. */
function typedFor(lines: readonly PrescriptionLine[], typed: TypedQuantities): TypedQuantities {
  const beyond = lines.filter(line => (quantityOf(line, typed) ?? 0) > (outstandingOf(line) ?? Infinity));
  return Object.fromEntries(
    Object.entries(typed).filter(([orderId]) => !beyond.some(line => line.orderId === orderId)),
  );
}

async function otherBatch(
  line: PrescriptionLine,
  shown: string | undefined,
  recalls: RecalledStockKeys,
  signal: AbortSignal,
): Promise<string> {
  if (!shown || !line.drugCode) return '';
  const stock = await stockOfLine(line, recalls, signal).catch(() => null);
  const now = onShelfOf(line, stock, recalls).shelf;
  if (!now?.batchNumber || now.batchNumber === shown) return '';
  return `${line.name}: take it from ${now.batchNumber}, expires ${formatDay(now.expiryDate.slice(0, 10))}. ${shown} is not to be used.`;
}

/**
 * Looks once more at prescription, allergies, recalls and shelf right before something is handed out. What can't be
 * read in time stays as it was shown: the server has its own word on it.
 */
export async function lookAgain(offer: Offer, known: RecalledStockKeys): Promise<Looked> {
  const signal = AbortSignal.timeout(LOOK_MS);
  const { row, lines } = offer;
  const [queue, allergies, recalls] = await Promise.all([
    pharmacyService.getPendingDispensing({ search: row.rxId }, signal).catch(() => ({ rows: [] })),
    row.patientId
      ? readAllergies(row.patientId, row.person.allergies, signal)
      : ({ kind: 'notAsked' } as const),
    readOpenRecalls(signal).catch(() => known),
  ]);
  // What was handed out of a prescription leaves its group, which may then go by the number of another order.
  const rows = queue.rows.filter(each => each.patientId === row.patientId);
  const found = new Map(rows.flatMap(each => each.lines).map(line => [line.orderId, line]));
  const now = rows.find(each => each.lines.some(({ orderId }) => orderId === lines[0]?.orderId)) ?? row;
  const newest = lines.map(line => found.get(line.orderId) ?? line);
  const others = await Promise.all(
    newest.map(line => otherBatch(line, offer.batches[line.orderId], recalls, signal)),
  );
  const changes = [...newest.map((line, at) => handedOutSince(lines[at]!, line)), ...others].filter(Boolean);
  return {
    offer: { ...offer, row: { ...now, id: row.id }, lines: newest, typed: typedFor(newest, offer.typed) },
    allergies,
    changes,
    recalls,
  };
}
