import type { Problems } from '#ui/dialogs/useDraft';
import type { WardLine, WardRecord } from '../services/wardSupplyCalls';
import type { StockResult } from './stockResults';

/** A medicine on a list that a ward sends to its pharmacy. */
export interface WardSupplyLine {
  of: StockResult;
  quantity: number | '';
  batchNumber: string;
  /** Of a return: it may be given to somebody else. */
  restockable: boolean;
}

/** Each batch stands on a list once; another batch of the same medicine is a line of its own. */
export const withPicked = (
  lines: readonly WardSupplyLine[],
  of: StockResult,
  quantity: number | '',
): WardSupplyLine[] =>
  lines.some(line => line.of.key === of.key)
    ? [...lines]
    : [...lines, { of, quantity, batchNumber: of.batchNumber, restockable: true }];

interface WardForm {
  wardId: string;
  lines: WardSupplyLine[];
}

export const checkWardLines = ({ wardId, lines }: WardForm): Problems<WardForm> => ({
  ...(!wardId && { wardId: 'Please select a ward' }),
  ...(lines.length === 0
    ? { lines: 'Please add at least one medication' }
    : lines.some(line => !(Number(line.quantity) > 0)) && {
        lines: 'All items must have a quantity greater than 0',
      }),
});

const SAME_RETURN_MS = 12 * 3_600_000;

/** Ward and pharmacy may both write down one bag of medicines: the latest return of these hours that holds any of it. */
export const sameReturn = (
  records: readonly WardRecord[],
  items: readonly Pick<WardLine, 'drugCode' | 'quantity' | 'batchNumber'>[],
  now: number,
): WardRecord | undefined =>
  records
    .filter(({ createdAt }) => now - Date.parse(createdAt) < SAME_RETURN_MS)
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    .find(record =>
      record.items.some(known =>
        items.some(
          ({ drugCode, quantity, batchNumber }) =>
            known.drugCode === drugCode &&
            known.quantity === quantity &&
            (!batchNumber || !known.batchNumber || known.batchNumber === batchNumber),
        ),
      ),
    );

/** Two devices that were offline can't ask whether the other one has it: whoever reads the list is told. */
export function markTwins<Found extends { rows: WardRecord[] }>(page: Found): Found {
  const rows = page.rows.map(record => {
    const earlier = page.rows.filter(
      each => each !== record && each.wardId === record.wardId && each.createdAt <= record.createdAt,
    );
    const twin = sameReturn(earlier, record.items, Date.parse(record.createdAt));
    return twin ? { ...record, twin: twin.number || 'another return' } : record;
  });
  return { ...page, rows };
}

/** A line of the pharmacy's own forms: a requisition, an issue, a stock list or a count. */
export interface WardStockFormLine {
  key: number;
  of: StockResult | null;
  quantity: number | '';
  reorderPoint: number | '';
  /** The item of the requisition that this line answers. */
  requisitionItemId?: string;
}

let lastKey = 0;
export const blankLine = (): WardStockFormLine => ({
  key: ++lastKey,
  of: null,
  quantity: '',
  reorderPoint: '',
});

const medicineIn = ({ drugCode, medicineName, batchNumber, unit, id }: WardLine): StockResult => ({
  key: id || drugCode,
  medicineId: '',
  expiryDate: '',
  drugCode,
  medicineName,
  batchNumber,
  unit,
});

/** What a requisition still lacks, ready to be issued. */
export const linesToIssue = (items: readonly WardLine[]): WardStockFormLine[] =>
  items
    .map((item, at) => ({ item, key: -1 - at }))
    .filter(({ item }) => item.issued < item.quantity)
    .map(({ item, key }) => ({
      ...blankLine(),
      // The same at every reading, so that two can be compared.
      key,
      // The pharmacy takes what expires first, whatever the ward had in mind.
      of: medicineIn({ ...item, batchNumber: '' }),
      quantity: item.quantity - item.issued,
      requisitionItemId: item.id || undefined,
    }));

export const linesOfList = (items: readonly WardLine[]): WardStockFormLine[] =>
  items.map((item, at) => ({
    // The same at every reading of the list, so that two can be compared.
    key: -1 - at,
    of: medicineIn(item),
    quantity: item.quantity,
    reorderPoint: item.reorderPoint,
  }));

/** Another medicine on the line answers the requisition's item no more; another batch of it does. */
export const withMedicine = (line: WardStockFormLine, of: StockResult | null): WardStockFormLine => ({
  ...line,
  of,
  requisitionItemId: of?.drugCode === line.of?.drugCode ? line.requisitionItemId : undefined,
});

/**
 * Which line was begun and not finished: it would be missing from what is sent. Empty ones say nothing; with
 * `mayLack` a medicine without a quantity is one that is left out on purpose.
 */
export function unfinishedWardLine(lines: readonly WardStockFormLine[], mayLack: boolean): string {
  const at = lines.findIndex(({ of, quantity, reorderPoint }) =>
    of ? !mayLack && quantity === '' : quantity !== '' || reorderPoint !== '',
  );
  const line = lines[at];
  if (!line) return '';
  return line.of
    ? `${line.of.medicineName} has no quantity. Enter it, or remove the line.`
    : `Line ${at + 1} has no medicine. Choose it, or remove the line.`;
}

export const issuedText = (lines: readonly WardStockFormLine[]): string =>
  lines
    .filter(line => line.of)
    .map(({ of, quantity }) => `${of?.medicineName} ${quantity || 0}`)
    .join('; ') || 'nothing more';

export const wardLinesText = (lines: readonly WardStockFormLine[]): string =>
  lines
    .filter(line => line.of)
    .map(
      ({ of, quantity, reorderPoint }) =>
        `${of?.medicineName} ${quantity || 0}, reorder at ${reorderPoint || 0}`,
    )
    .join('; ');

/** The lines that say something: a medicine and a quantity, where nought is one too. */
export const filledLines = (lines: readonly WardStockFormLine[]) =>
  lines.filter(
    (line): line is WardStockFormLine & { of: StockResult } => line.of !== null && line.quantity !== '',
  );
