import { useEffect, useRef, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { isRefusal } from '#core/http/ApiError';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { createUuid } from '#core/offline/uuid';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { useWitness } from '#ui/clinical/WitnessDialog';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { countText } from '../services/countedUnits';
import type { BatchAllocation, DispenseRecord, PrescriptionPage } from '../services/dispensingCalls';
import { PHARMACY_CODES } from '../services/pharmacyCodes';
import { pharmacyErrorCode } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow, PrescriptionLine } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { DispenseQuestion } from './DispenseQuestion';
import {
  dispenseProblem,
  isQuantityProblem,
  isUndecided,
  missingQuantities,
  missingText,
  openAllergies,
  quantityOf,
  shortLines,
  type TypedQuantities,
  typedAfter,
} from './queueRules';
import { matchQueueRowToStock, noMatchText, readBatches, type StockMatch } from './shelf';
import { addUncollected, type UncollectedEntry } from './uncollectedEntries';

type Row = PharmacyPrescriptionRow;

interface Request {
  row: Row;
  lines: readonly PrescriptionLine[];
}

/** What was handed out just now, and from which batches. */
export interface JustDispensed {
  row: Row;
  entries: readonly UncollectedEntry[];
  batches: readonly BatchAllocation[];
}

const NO_WITNESS = 'This is a controlled drug — a witness must be recorded before it can be dispensed.';

const NO_LINE =
  'Dispensing needs a connection: the server counts the stock. Nothing was dispensed. Please try again once the line is back.';

interface UseDispenseOptions {
  user: StoredSessionUser;
  queue: LoadedState<PrescriptionPage>;
  recalls: RecalledStockKeys;
  /** No search and no page leaves anything out of it. */
  isWhole: boolean;
}

/**
 * Sent, and never answered. Sent again under its key it takes effect once at most; the queue may tell before that it
 * did.
 */
interface Unclear {
  line: PrescriptionLine;
  quantity: number;
  record: DispenseRecord;
  key: string;
  at: number;
}

/** Also for whoever leaves the screen and comes back before anybody knows. */
const unclear = new Map<string, Unclear>();
listen('velto:logout', () => unclear.clear());

/** Nobody waits longer for it; the queue was read less than a minute ago. */
const LOOK_MS = 3_000;

/** The prescription with what speaks against it by now: an allergy may have been recorded while it lay here. */
async function lookedAtAgain(row: Row): Promise<Row> {
  const { rows } = await pharmacyService
    .getPendingDispensing({ search: row.rxId }, AbortSignal.timeout(LOOK_MS))
    .catch(() => ({ rows: [] }));
  const now = rows.find(({ id }) => id === row.id);
  if (!now) return row;
  const { detectedIssues, hasAllergyWarning } = now;
  return { ...row, detectedIssues, hasAllergyWarning };
}

const without = <T,>(all: Readonly<Record<string, T>>, orderId: string): Readonly<Record<string, T>> =>
  Object.fromEntries(Object.entries(all).filter(([id]) => id !== orderId));

/** Hands out what stands on a prescription: checks, questions, the witness, and what the server says to it. */
export function useDispense({ user, queue, recalls, isWhole }: UseDispenseOptions) {
  const [typed, setTyped] = useState<TypedQuantities>({});
  const [wrong, setWrong] = useState<readonly string[]>([]);
  const [refusals, setRefusals] = useState<Readonly<Record<string, string>>>({});
  const [problem, setProblem] = useState('');
  const [asked, setAsked] = useState<Request>();
  const [just, setJust] = useState<JustDispensed>();
  const prompt = usePrompt();
  const witness = useWitness(pharmacyService.witnessVerify);
  const handed = useRef<UncollectedEntry[]>([]);
  const confirmed = useRef(new Set<string>());

  const { data, fromCache, loadedAt } = queue;
  const others = Object.keys(refusals).filter(orderId => !unclear.has(orderId)).length;
  useEffect(() => {
    if (!data || fromCache || unclear.size === 0) return;
    const lines = new Map(data.rows.flatMap(row => row.lines).map(line => [line.orderId, line]));
    const tell = (orderId: string, { quantity, line }: Unclear) => {
      setTyped(before => typedAfter(before, line, quantity));
      setRefusals(before => without(before, orderId));
      if (others === 0) setProblem('');
      Toast.success(
        `${countText(quantity, line.unit)} of ${line.name} were dispensed: only the answer was lost.`,
        8000,
      );
    };
    for (const [orderId, sent] of unclear) {
      const now = lines.get(orderId);
      const isGone = !now && isWhole && loadedAt > sent.at;
      const isTaken = now !== undefined && now.dispensed >= sent.line.dispensed + sent.quantity;
      if (!isGone && !isTaken) continue;
      unclear.delete(orderId);
      if (isTaken) tell(orderId, sent);
      // All of it was handed out, or somebody has cancelled it: the counter knows.
      else
        pharmacyService.getUncollected().then(
          rows => {
            const isThere = rows.some(row => row.orderId === orderId && row.quantity === sent.quantity);
            if (isThere) tell(orderId, sent);
          },
          () => {},
        );
    }
  }, [data, fromCache, loadedAt, isWhole, others]);

  /** The entry in the register comes first; the server finds it when the medicine leaves the shelf. */
  const recordWitness = async (row: Row, line: PrescriptionLine, drugCode: string): Promise<boolean> => {
    const quantity = quantityOf(line, typed) ?? 0;
    const [batch] = await readBatches(drugCode);
    const second = await witness.ask({
      action: `Hand out ${countText(quantity, line.unit)} of ${line.name} to ${row.patient}`,
    });
    if (!second) return false;
    const { dose, frequency, route } = line.facts;
    await pharmacyService.createControlledLog({
      medicineId: batch?.medicineId,
      medicineName: line.name,
      quantityDispensed: quantity,
      units: line.unit,
      movementType: 'supply',
      orderId: line.orderId,
      patientId: row.patientId,
      patientName: row.patient,
      prescribingDoctor: row.doctor,
      ...{ dose, frequency, route },
      witnessName: second.witnessName,
      witnessId: second.witnessUserId,
      witnessToken: second.witnessToken,
    });
    return true;
  };

  const post = async (line: PrescriptionLine, record: DispenseRecord, key: string) => {
    const { orderId } = line;
    try {
      const dispensed = await pharmacyService.dispense(record, {
        idempotencyKey: key,
        dispensed: line.dispensed,
      });
      unclear.delete(orderId);
      return dispensed;
    } catch (error) {
      const sent = { line, quantity: record.quantityDispensed, record, key, at: Date.now() };
      if (isUndecided(error)) unclear.set(orderId, sent);
      // An ended session or a busy server tells nothing of what was sent before.
      else if (isRefusal(error)) unclear.delete(orderId);
      throw error;
    }
  };

  /** What is not called what was ordered is shown, and somebody says once that it is the same. */
  const findProduct = async (row: Row, line: PrescriptionLine): Promise<StockMatch> => {
    const match = await matchQueueRowToStock(line);
    if ('reason' in match) throw new Error(noMatchText(match, line.name));
    const { isExact, drugCode, stockName } = match;
    const pair = `${line.orderId} ${drugCode} ${stockName}`;
    if (isExact || confirmed.current.has(pair)) return match;
    const { name, strength, form } = line.facts;
    const isSame = await prompt.confirm({
      title: 'Is this the medicine that was ordered?',
      message: `Ordered for ${row.patient}: ${[name, strength, form].filter(Boolean).join(' ')}. On the shelf: ${stockName}.`,
      confirmLabel: `Dispense ${stockName}`,
      cancelLabel: 'Do not dispense',
      danger: true,
    });
    if (!isSame) throw new Error(`"${stockName}" was not confirmed as the medicine that was ordered.`);
    confirmed.current.add(pair);
    return match;
  };

  const dispenseQueueLine = async (
    row: Row,
    line: PrescriptionLine,
    quantity: number,
    skipOwing: boolean,
  ) => {
    const before = unclear.get(line.orderId);
    if (before?.quantity === quantity && Boolean(before.record.skipOwing) === skipOwing)
      return post(line, before.record, before.key);
    if (before && (queue.fromCache || queue.loadedAt < before.at))
      throw new Error(
        `Nobody knows yet whether ${countText(before.quantity, line.unit)} of "${line.name}" were dispensed. Load the queue again first.`,
      );
    const match = await findProduct(row, line);
    const record: DispenseRecord = {
      orderId: line.orderId,
      drugCode: match.drugCode,
      drugName: line.name === 'N/A' ? match.stockName : line.name,
      quantityOrdered: quantity,
      quantityDispensed: quantity,
      unit: match.unit || line.unit || 'tablets',
      dispensedBy: user.id || (user._id ?? ''),
      ...(match.batchNumber && { batchNumber: match.batchNumber }),
      ...(match.expiryDate && { expiryDate: match.expiryDate }),
      ...(getFacilityId() && { facilityId: getFacilityId() }),
      ...(skipOwing && { skipOwing: true }),
    };
    const send = () => post(line, record, createUuid());
    const askWitness = async () => {
      if (!(await recordWitness(row, line, match.drugCode))) throw new Error(NO_WITNESS);
    };
    if (line.isControlled && line.witness?.quantity !== quantity) await askWitness();
    try {
      return await send();
    } catch (error) {
      // Only the server may know that it is a controlled drug.
      if (pharmacyErrorCode(error) !== PHARMACY_CODES.witnessNeeded) throw error;
      await askWitness();
      return send();
    }
  };
  const sending = useAction(
    async ({ row, lines }: Request, skipOwing: boolean) => {
      handed.current = [];
      const batches: BatchAllocation[] = [];
      const refused: Record<string, string> = {};
      const marked: string[] = [];
      // One after the other: two lines may want the last of the same batch.
      for (const line of lines) {
        const quantity = quantityOf(line, typed) ?? 0;
        try {
          const { dispensingId, batchAllocations } = await dispenseQueueLine(row, line, quantity, skipOwing);
          if (batchAllocations.length > 1) batches.push(...batchAllocations);
          handed.current.push({
            ...{ dispensingId, id: row.id, rxId: row.rxId, patient: row.patient, medications: line.name },
            ...{
              dosage: line.facts.dose ?? '',
              unit: line.unit,
              quantity,
              dispensedAt: new Date().toISOString(),
            },
          });
        } catch (error) {
          refused[line.orderId] = dispenseProblem(error, line.name, quantity);
          if (isQuantityProblem(error)) marked.push(line.orderId);
        }
      }
      setRefusals(refused);
      setWrong(marked);
      const failed = lines.filter(line => refused[line.orderId]);
      const entries = handed.current;
      addUncollected(entries.filter(entry => entry.dispensingId));
      if (entries.length > 0) setJust({ row, entries, batches });
      const part =
        lines.length < row.lines.length ? `${lines.length} of ${row.lines.length} medicines of ` : '';
      if (failed.length === 0) Toast.success(`Dispensed ${part}${row.rxId} for ${row.patient}`);
      // The bench may show the next patient by then.
      else if (lines.length === 1)
        setProblem(`${row.rxId} for ${row.patient}: ${refused[failed[0]!.orderId]}`);
      else
        setProblem(
          `${row.rxId} for ${row.patient}: Dispensed ${entries.length} of ${lines.length} medications. Failed: ${failed
            .map(line => `${line.name} (${refused[line.orderId]})`)
            .join('; ')}`,
        );
      const done = lines.filter(line => !refused[line.orderId]);
      setTyped(before =>
        done.reduce((all, line) => typedAfter(all, line, quantityOf(line, typed) ?? 0), before),
      );
    },
    { reload: queue, done: false },
  );
  const looking = useAction(
    async (request: Request, skipOwing: boolean) => {
      const row = await lookedAtAgain(request.row);
      const known = openAllergies(request.row);
      if (openAllergies(row).some(text => !known.includes(text))) setAsked({ ...request, row });
      else void sending.run(request, skipOwing);
    },
    { done: false },
  );
  const busy = looking.busy || sending.busy;

  const confirm = (lines: readonly PrescriptionLine[], skipOwing: boolean) => {
    setAsked(undefined);
    if (asked) void looking.run({ ...asked, lines }, skipOwing);
  };

  return {
    typed,
    setQuantities: (quantities: TypedQuantities) => {
      setTyped(before => ({ ...before, ...quantities }));
      setWrong(before => before.filter(id => !(id in quantities)));
    },
    isWrong: (orderId: string) => wrong.includes(orderId),
    refusalOf: (orderId: string) => refusals[orderId],
    /** Hands out the given lines; `ask` where patient, allergies and shelf are not in sight. */
    dispense: (row: Row, lines: readonly PrescriptionLine[] = row.lines, ask = false) => {
      if (busy) return;
      setJust(undefined);
      setProblem('');
      if (!NetworkAvailabilityMonitor.getIsNetworkAvailable()) {
        void NetworkAvailabilityMonitor.forceCheck();
        return setProblem(NO_LINE);
      }
      const missing = missingQuantities(lines, typed);
      setWrong(missing.map(line => line.orderId));
      if (missing.length > 0) return setProblem(missingText(row, missing));
      const request = { row, lines };
      const isAsked = ask || openAllergies(row).length > 0 || shortLines(lines, typed).length > 0;
      if (isAsked) setAsked(request);
      else void looking.run(request, false);
    },
    recordWitness: useAction(
      async (row: Row, line: PrescriptionLine) => {
        const { drugCode } = await findProduct(row, line);
        return recordWitness(row, line, drugCode);
      },
      { reload: queue, done: false },
    ),
    busyRow: (looking.running ?? sending.running)?.[0].row.id,
    busy,
    just,
    closeJust: () => setJust(undefined),
    problem: {
      error: problem || sending.error,
      clearError: () => {
        setProblem('');
        sending.clearError();
      },
    },
    dialogs: (
      <>
        {witness.dialog}
        {asked && (
          <DispenseQuestion
            row={asked.row}
            lines={asked.lines}
            typed={typed}
            recalls={recalls}
            onDispense={confirm}
            onClose={() => setAsked(undefined)}
          />
        )}
      </>
    ),
  };
}

export type Dispensing = ReturnType<typeof useDispense>;
