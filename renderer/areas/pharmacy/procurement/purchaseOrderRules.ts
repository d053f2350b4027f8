/*
 * Holds the rules for ordering and receiving, apart from the dialogs that use them. Both follow
 * the same path: a stored order becomes a form, the form is checked, and what is complete becomes
 * the body of a request. The check has to come before the body, because the body functions leave
 * out lines silently and it is the check that tells an empty line from one that was begun. Forms
 * are copied and not changed in place; the only state shared here is the counter for line keys.
 */
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, idOf } from '#core/kit/answers';
import { dateOnly, hospitalDay } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { Problems } from '#ui/dialogs/useDraft';
import { PURCHASE_ORDER_STATUSES as STATUS } from '../services/pharmacyCodes';
import type { PurchaseOrder, PurchaseOrderLine } from '../services/stockProcurementApi';

export const ORDER_STATES = vocabulary({
  [STATUS.AWAITING_APPROVAL]: ['Awaiting approval', 'warning'],
  [STATUS.ORDERED]: ['Ordered', 'info'],
  [STATUS.PARTIALLY_RECEIVED]: ['Partly received', 'info'],
  [STATUS.RECEIVED]: ['Received', 'good'],
  [STATUS.REJECTED]: ['Rejected'],
  [STATUS.CANCELLED]: ['Cancelled', 'neutral'],
});

/**
 * Parts that are missing are dropped before joining, so no separator is left dangling.
 */
export const orderTitle = ({ medicineName, supplier }: PurchaseOrder): string =>
  [medicineName, supplier].map(asText).filter(Boolean).join(' · ');

/** A field for a number: "" while nothing is entered. */
type Amount = number | '';

export interface OrderLineForm {
  /**
   * Tells the lines of a form apart while they are edited; it is not part of what is sent.
   */
  key: number;
  drugCode: string;
  medicineName: string;
  quantityOrdered: Amount;
  unitCost: Amount;
}

export interface OrderForm {
  supplierId: string;
  lines: OrderLineForm[];
  /**
   * A day without a time, or '' for none. orderBody adds midnight UTC to it.
   */
  expectedDeliveryDate: string;
  notes: string;
}

/**
 * Order lines and receipt lines both count up from here, so new keys are 1, 2, 3 and so on. Stored
 * order lines use -1, -2 and downwards and cannot collide with them.
 */
let lastKey = 0;
export const emptyLine = (): OrderLineForm => ({
  key: ++lastKey,
  drugCode: '',
  medicineName: '',
  quantityOrdered: '',
  unitCost: '',
});

/**
 * Without an order, or with one that has no lines, the form starts with one empty line so that
 * there is something to type into.
 */
export const orderFormOf = (order: PurchaseOrder | undefined): OrderForm => ({
  supplierId: asText(order?.supplierId),
  lines: order?.lines?.length
    ? order.lines.map((line, at) => ({
        // The same at every reading of the order, so that two can be compared.
        key: -1 - at,
        drugCode: asText(line.drugCode),
        medicineName: asText(line.medicineName),
        quantityOrdered: asNumber(line.quantityOrdered) ?? '',
        unitCost: asNumber(line.unitCost) ?? '',
      }))
    : [emptyLine()],
  expectedDeliveryDate: dateOnly(order?.expectedDeliveryDate),
  notes: asText(order?.notes),
});

/**
 * isComplete is a const declared further down. That works because it is read only when this
 * function is called, after the module has loaded.
 */
export const orderLinesText = ({ lines }: OrderForm): string =>
  lines
    .filter(isComplete)
    .map(line => `${line.quantityOrdered} × ${line.medicineName}`)
    .join('; ');

/**
 * The unit cost is not needed. An empty quantity turns into 0 and fails just as a typed 0 does.
 */
const isComplete = (line: OrderLineForm) =>
  line.drugCode.trim() !== '' && line.medicineName.trim() !== '' && Number(line.quantityOrdered) > 0;

/** What somebody has begun to enter and not finished; empty lines say nothing. */
function unfinishedText(lines: readonly OrderLineForm[]): string {
  // Finds the first line that was begun but is not complete. The unit cost is looked at as well,
  // although a line can do without it.
  const at = lines.findIndex(
    line =>
      !isComplete(line) &&
      [line.drugCode, line.medicineName, line.quantityOrdered, line.unitCost].some(value =>
        asText(value).trim(),
      ),
  );
  // When nothing is unfinished the index is -1, which yields undefined and ends in the empty text
  // below.
  const line = lines[at];
  if (!line) return '';
  const missing = [
    !line.medicineName.trim() && 'a name',
    !line.drugCode.trim() && 'a drug code',
    !(Number(line.quantityOrdered) > 0) && 'a quantity',
  ].filter(Boolean);
  return `Line ${at + 1}${line.medicineName.trim() && ` (${line.medicineName.trim()})`} still needs ${missing.join(' and ')}. Complete it, or remove it.`;
}

export function checkOrder({ supplierId, lines }: OrderForm): Problems<OrderForm> {
  // With no complete line at all the general request comes first, even if some line was begun.
  const problem = lines.some(isComplete)
    ? unfinishedText(lines)
    : 'Add at least one line with a drug code, name and quantity.';
  // Spreading false or an empty text adds no key, so a form that is in order gives an empty
  // object.
  return {
    ...(!supplierId && { supplierId: 'Choose a supplier.' }),
    ...(problem && { lines: problem }),
  };
}

/** What is sent of an order; empty lines are left out. */
export function orderBody(form: OrderForm, isKnown: boolean): Fields & { lines: Fields[] } {
  const { supplierId, expectedDeliveryDate, notes } = form;
  // An empty day is sent as null and empty notes as '' for a known order, and both are left out
  // for a new one. A unit cost of 0 is sent, since only '' means that none was entered.
  return {
    supplierId,
    lines: form.lines.filter(isComplete).map(line => ({
      drugCode: line.drugCode.trim(),
      medicineName: line.medicineName.trim(),
      quantityOrdered: Number(line.quantityOrdered),
      ...(line.unitCost !== '' && { unitCost: line.unitCost }),
    })),
    ...(expectedDeliveryDate
      ? { expectedDeliveryDate: `${expectedDeliveryDate}T00:00:00.000Z` }
      : isKnown && { expectedDeliveryDate: null }),
    ...((notes.trim() || isKnown) && { notes: notes.trim() }),
  };
}

/** One batch of a delivery. */
export interface GoodsReceiptLine {
  key: number;
  /**
   * The order line this batch belongs to. Several batches of one medicine share it, and
   * beyondOrder adds them up by it.
   */
  poLineId: string;
  drugCode: string;
  medicineName: string;
  ordered: number;
  /**
   * What came before this delivery; quantityReceived is what comes now.
   */
  received: number;
  quantityReceived: Amount;
  batchNumber: string;
  expiryDate: string;
  costPrice: Amount;
  damaged: boolean;
  damageNotes: string;
}

export interface ReceiptForm {
  lines: GoodsReceiptLine[];
  notes: string;
}

export function receiptLineOf(line: PurchaseOrderLine): GoodsReceiptLine {
  const [ordered, received] = [asNumber(line.quantityOrdered) ?? 0, asNumber(line.quantityReceived) ?? 0];
  // Proposes what is still open: 10 ordered and 4 received give 6. Nothing open gives '' and not
  // 0, and so does a line of which more came than was ordered, because the difference is held at
  // 0.
  return {
    key: ++lastKey,
    poLineId: idOf(line),
    drugCode: asText(line.drugCode),
    medicineName: asText(line.medicineName),
    ordered,
    received,
    quantityReceived: Math.max(0, ordered - received) || '',
    batchNumber: '',
    expiryDate: '',
    costPrice: asNumber(line.unitCost) ?? '',
    damaged: false,
    damageNotes: '',
  };
}

/** Lines that were kept bear keys of another session, which new lines may bear as well. */
export const keptReceipt = (form: ReceiptForm): ReceiptForm => ({
  ...form,
  lines: form.lines.map(line => ({ ...line, key: ++lastKey })),
});

/** What a colleague has received meanwhile counts as received before; what was typed stays. */
export function withReceived(form: ReceiptForm, { lines = [] }: PurchaseOrder): ReceiptForm {
  // By line id. A line the order no longer has keeps the count it had, while a line without a
  // count is taken as 0.
  const now = new Map(lines.map(line => [idOf(line), asNumber(line.quantityReceived) ?? 0]));
  return {
    ...form,
    lines: form.lines.map(line => ({ ...line, received: now.get(line.poLineId) ?? line.received })),
  };
}

/** The same medicine came in a second batch. */
export const anotherBatch = (line: GoodsReceiptLine): GoodsReceiptLine => ({
  ...line,
  key: ++lastKey,
  quantityReceived: '',
  batchNumber: '',
  expiryDate: '',
  damaged: false,
  damageNotes: '',
});

/**
 * Damaged goods count as having come. The filter hands back the same line objects, which
 * wrongBoxes relies on.
 */
const cameOf = ({ lines }: ReceiptForm) => lines.filter(line => Number(line.quantityReceived) > 0);

/** What is damaged never gets there. */
export const onShelfOf = (form: ReceiptForm) => cameOf(form).filter(line => !line.damaged);

type ReceiptBox = 'quantityReceived' | 'batchNumber' | 'expiryDate';

/** In which boxes of a line something is wrong or missing. */
export function wrongBoxes(form: ReceiptForm, line: GoodsReceiptLine): ReceiptBox[] {
  const came = cameOf(form);
  const isBegun = line.batchNumber.trim() !== '' || line.expiryDate !== '' || line.damaged;
  // Compared by identity, so the line must be one of form.lines and not a copy. If nothing came at
  // all, the quantity is marked on every line asked about; otherwise only on lines that were
  // begun, and an untouched line is left alone.
  if (!came.includes(line)) return came.length === 0 || isBegun ? ['quantityReceived'] : [];
  // Compared as text, which works for days written year first. Today itself has not expired yet,
  // and damaged goods may be of any age.
  const isOld = !line.damaged && line.expiryDate < hospitalDay();
  return [
    ...(line.batchNumber.trim() ? [] : ['batchNumber' as const]),
    ...(!line.expiryDate || isOld ? ['expiryDate' as const] : []),
  ];
}

export function checkReceipt(form: ReceiptForm): Problems<ReceiptForm> {
  if (cameOf(form).length === 0) return { lines: 'Enter a received quantity on at least one line.' };
  // Only the first line with a problem is reported; the next one shows once that is put right.
  const line = form.lines.find(each => wrongBoxes(form, each).length > 0);
  if (!line) return {};
  const { medicineName } = line;
  const batch = line.batchNumber.trim();
  if (wrongBoxes(form, line).includes('quantityReceived'))
    return {
      lines: `How much came of ${[medicineName, batch].filter(Boolean).join(', batch ')}? Enter it under "Received now", or empty the line.`,
    };
  // The line has a quantity here, so if batch and date are both filled in, the one fault left is
  // that the date has passed.
  return {
    lines:
      batch && line.expiryDate
        ? `${medicineName}, batch ${batch}, has expired. Mark it as damaged, or correct the date.`
        : `Batch number and expiry date are required for every received line (missing on ${medicineName}).`,
  };
}

/** A zero too many puts medicines on the shelf that nobody has: "80 were ordered, 800 received". */
export function beyondOrder(form: ReceiptForm): string[] {
  // One entry for each order line. A later batch replaces an earlier one, which is harmless as
  // long as they agree on what was ordered and received before. Lines without an order line stand
  // for themselves by their key.
  const once = new Map(cameOf(form).map(line => [line.poLineId || line.key, line]));
  return [...once].flatMap(([id, { poLineId, medicineName, ordered, received }]) => {
    // Adds up all batches of the line. With 80 ordered, 20 before and batches of 30 and 31 this is
    // 61, and 20 + 61 = 81 is beyond the order; 60 would reach it exactly and not be mentioned.
    const now = cameOf(form)
      .filter(line => (line.poLineId || line.key) === id)
      .reduce((sum, line) => sum + Number(line.quantityReceived), 0);
    const before = received > 0 ? `, ${received.toLocaleString('en')} came before` : '';
    // A line that belongs to no order line has no ordered quantity to go beyond, so it is passed
    // over.
    return poLineId && received + now > ordered
      ? [
          `${medicineName}: ${ordered.toLocaleString('en')} were ordered${before}, ${now.toLocaleString('en')} received now`,
        ]
      : [];
  });
}

export function receiptBody(poId: string, form: ReceiptForm): Fields & { lines: Fields[] } {
  // Optional parts are left out and not sent empty. Notes on damage go along only while the line
  // is marked as damaged, so text left over from a mark that was taken back is not sent.
  return {
    ...(poId && { poId }),
    lines: cameOf(form).map(line => ({
      ...(line.poLineId && { poLineId: line.poLineId }),
      drugCode: line.drugCode,
      medicineName: line.medicineName,
      quantityReceived: Number(line.quantityReceived),
      batchNumber: line.batchNumber.trim(),
      expiryDate: line.expiryDate,
      ...(line.costPrice !== '' && { costPrice: line.costPrice }),
      ...(line.damaged && { damaged: true }),
      ...(line.damaged && line.damageNotes.trim() && { damageNotes: line.damageNotes.trim() }),
    })),
    ...(form.notes.trim() && { notes: form.notes.trim() }),
  };
}

export function receivedText({ lines }: { lines: Fields[] }): string {
  // Counts in the body and not in the form, so damaged lines without a quantity are not included.
  const damaged = lines.filter(line => line.damaged).length;
  const more = damaged ? ` ${counted(damaged, 'damaged line')} logged for audit but NOT added to stock.` : '';
  return `Goods received. Stock and batches updated.${more}`;
}
