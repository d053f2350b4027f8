/*
 * Takes a prescription from the press of a button to the server's answer for each of its
 * medicines. An offer (row, lines, amounts, batches) is checked, shown as a question where
 * something speaks against it, looked at again, and only then sent line by line. One line's
 * failure becomes its refusal and the others still go out, unless the witness was cancelled.
 * Attempts without an answer are kept in `unclearDispensings`; they are repeated under their old
 * key, or settled from the history when the queue is loaded anew.
 */
import { useEffect, useRef, useState } from 'react';
import { emitDataChanged } from '#core/events/dataChanged';
import { isRefusal } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { createUuid } from '#core/offline/uuid';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { useWitness } from '#ui/clinical/WitnessDialog';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { countText } from '../services/countedUnits';
import type {
  BatchAllocation,
  Dispensed,
  DispenseRecord,
  PrescriptionPage,
} from '../services/dispensingCalls';
import { packName } from '../services/medicineNames';
import { PHARMACY_CODES } from '../services/pharmacyCodes';
import { pharmacyErrorCode } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow, PrescriptionLine } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { DispenseQuestion } from './DispenseQuestion';
import { type Looked, lookAgain, type Offer } from './lookAgain';
import {
  dispenseProblem,
  isQuantityProblem,
  isUndecided,
  isWitnessed,
  missingQuantities,
  missingText,
  openConcerns,
  quantityOf,
  shortLines,
  type TypedQuantities,
  typedAfter,
} from './queueRules';
import { matchQueueRowToStock, noMatchText, readBatches, type StockMatch } from './shelf';
import { findDispensed, type Unclear, unclearDispensings as unclear } from './unclearDispensings';
import { addUncollected, type UncollectedEntry } from './uncollectedEntries';

type Row = PharmacyPrescriptionRow;

/** An offer that somebody is asked about, with what has changed since they saw it. */
interface Question extends Offer, Pick<Looked, 'changes' | 'recalls'> {}

/** One medicine that has left the shelf, and the batches that the books took it from. */
export interface Taken {
  line: PrescriptionLine;
  batches: readonly BatchAllocation[];
  /** The batch that the person was shown, where the books took another one. */
  insteadOf?: string;
}

/** What was handed out just now, and from which batches. */
export interface JustDispensed {
  row: Row;
  entries: readonly UncollectedEntry[];
  taken: readonly Taken[];
  /** Where in the queue the row stood. */
  at: number;
}

/**
 * This text is also a signal: the loop in `sending` compares the message of an error with it to
 * see that the witness was cancelled. Wrapped in other words, it would no longer stop the lines
 * that follow.
 */
const NO_WITNESS = 'This is a controlled drug — a witness must be recorded before it can be dispensed.';
const STOPPED = 'Not dispensed: you stopped at the witness.';
/**
 * For a stopped line with an unanswered attempt: `STOPPED` would claim that it was not dispensed,
 * which nobody knows.
 */
const STILL_UNCLEAR = 'Not sent again. Nobody knows yet whether it was dispensed before.';

/** What may be handed out all the same, once somebody says why. */
const REASONS: Readonly<Record<string, 'allergyOverrideReason' | 'overrideReason'>> = {
  [PHARMACY_CODES.allergy]: 'allergyOverrideReason',
  [PHARMACY_CODES.repeatTooEarly]: 'overrideReason',
};

const NO_LINE =
  'Dispensing needs a connection: the server counts the stock. Nothing was dispensed. Please try again once the connection is back.';

interface UseDispenseOptions {
  user: StoredSessionUser;
  /**
   * Its `fromCache` and `loadedAt` decide whether it can say anything about an unclear attempt: a
   * cached queue, or one older than the attempt, cannot.
   */
  queue: LoadedState<PrescriptionPage>;
  /** As they are shown. */
  rows: readonly Row[];
  recalls: RecalledStockKeys;
  /** No search and no page leaves anything out of it. */
  isWhole: boolean;
}

const without = <T,>(all: Readonly<Record<string, T>>, orderId: string): Readonly<Record<string, T>> =>
  Object.fromEntries(Object.entries(all).filter(([id]) => id !== orderId));

/** The batch that was shown counts as taken where a part of it came from there. */
function takenOf(batches: readonly BatchAllocation[], shown: string | undefined): Omit<Taken, 'line'> {
  // With "A" shown and the books taking B: 8 and C: 2, `insteadOf` is "A"; with A: 1 and B: 9 it
  // is left out. Without a shown batch, or without allocations, nothing is claimed.
  const isOther = shown && batches.length > 0 && !batches.some(({ batchNumber }) => batchNumber === shown);
  return { batches, ...(isOther && { insteadOf: shown }) };
}

/**
 * What is left out falls back in `dispense`: to all lines of the row, the amounts typed so far, no
 * batches and no forced question.
 */
interface DispenseOptions extends Partial<Pick<Offer, 'lines' | 'typed' | 'batches'>> {
  ask?: boolean;
}

/** Hands out what stands on a prescription: checks, questions, the witness, and what the server says to it. */
export function useDispense({ user, queue, rows, recalls, isWhole }: UseDispenseOptions) {
  const [typed, setTyped] = useState<TypedQuantities>({});
  // Order ids whose amount is missing or was refused as an amount; typing into one takes its mark
  // away.
  const [wrong, setWrong] = useState<readonly string[]>([]);
  // By order id, and replaced as a whole by each run of `sending`, so it tells of the last run
  // only.
  const [refusals, setRefusals] = useState<Readonly<Record<string, string>>>({});
  const [problem, setProblem] = useState('');
  const [asked, setAsked] = useState<Question>();
  const [just, setJust] = useState<JustDispensed>();
  const prompt = usePrompt();
  const witness = useWitness(pharmacyService.witnessVerify);
  const handed = useRef<UncollectedEntry[]>([]);
  // Answers that somebody gave in `findProduct`. They last as long as the component and need no
  // rendering, hence a ref.
  const confirmed = useRef(new Set<string>());

  const userId = user.id || (user._id ?? '');

  const { data, fromCache, loadedAt } = queue;
  // Refusals that have nothing to do with a lost answer. If one line is unclear and another was
  // refused for its amount, this is 1, and settling the first must not wipe the message that also
  // speaks of the second.
  const others = Object.keys(refusals).filter(orderId => !unclear.get(orderId)).length;
  useEffect(() => {
    // Only a fresh queue can show what became of an attempt. Each new load runs this again for
    // those still open.
    if (!data || fromCache || unclear.all().length === 0) return;
    const lines = new Map(data.rows.flatMap(row => row.lines).map(line => [line.orderId, line]));
    const settle = (orderId: string, { quantity, line }: Unclear) => {
      unclear.remove(orderId);
      setTyped(before => typedAfter(before, line, quantity));
      setRefusals(before => without(before, orderId));
      if (others === 0) setProblem('');
    };
    const tell = async (orderId: string, sent: Unclear) => {
      const { own, other } = await findDispensed(sent, user);
      // While the history was read, another run may have settled this attempt. Comparing the
      // object itself keeps it from being announced twice.
      if (unclear.get(orderId) !== sent) return;
      const { quantity, line, patient, rxId } = sent;
      const what = `${countText(quantity, line.unit)} of ${line.name}`;
      if (own) {
        settle(orderId, sent);
        Toast.success(`${what} were dispensed for ${patient}: only the answer was lost.`, 8000);
      } else if (other && !lines.has(orderId)) {
        // This order matters: `settle` may empty the problem, and the message set after it has to
        // win. A colleague's dispensing settles the attempt only once the order has left the
        // queue; while the line is still there, it stays unclear.
        settle(orderId, sent);
        setProblem(
          `${rxId} for ${patient}: your ${what} were not dispensed. ${other.dispensedBy || 'A colleague'} has dispensed it meanwhile.`,
        );
      }
    };
    for (const [orderId, sent] of unclear.all()) {
      const now = lines.get(orderId);
      // A missing line means something only in a queue that leaves nothing out and was loaded
      // after the attempt. Otherwise a search or another page may just hide it. A line still there
      // has to show more than before, say 20 dispensed where it was 10 when sent.
      const isGone = !now && isWhole && loadedAt > sent.at;
      // Who has handed it out, the history tells; until then nobody claims anything.
      if (isGone || (now && now.dispensed > sent.line.dispensed)) tell(orderId, sent).catch(() => {});
    }
  }, [data, fromCache, loadedAt, isWhole, others, user]);

  /** The entry in the register comes first; the server finds it when the medicine leaves the shelf. */
  const recordWitness = async (
    row: Row,
    line: PrescriptionLine,
    drugCode: string,
    quantity: number,
  ): Promise<boolean> => {
    // Read before anybody is asked: if the stock can't be read to its end, this throws and no
    // witness is troubled. With no batch under the code, the entry goes in without a `medicineId`
    // and under the name that was ordered.
    const [batch] = await readBatches(drugCode);
    const second = await witness.ask({
      action: `Hand out ${countText(quantity, line.unit)} of ${line.name} to ${row.patient}`,
    });
    // False means that the witness dialog was cancelled, and nothing was written. A failing
    // register call throws instead, so in both cases the medicine is not sent.
    if (!second) return false;
    const { dose, frequency, route } = line.facts;
    await pharmacyService.createControlledLog({
      medicineId: batch?.medicineId,
      // The register has a page for each product, whatever it was called as it was ordered.
      medicineName: batch ? packName(batch) : line.name,
      quantityDispensed: quantity,
      units: line.unit,
      movementType: 'supply',
      orderId: line.orderId,
      patientId: row.patientId,
      patientName: row.patient,
      prescribingDoctor: row.doctor,
      dose,
      frequency,
      route,
      witnessName: second.witnessName,
      witnessId: second.witnessUserId,
      witnessToken: second.witnessToken,
    });
    return true;
  };

  /** `isAgain`: its key tells the server which attempt it is, whatever the order has become since. */
  const post = async (
    row: Row,
    line: PrescriptionLine,
    record: DispenseRecord,
    key: string,
    isAgain = false,
  ) => {
    const { orderId } = line;
    // Taken before sending, because `findDispensed` searches the history from this time on. Taken
    // after a long wait, it could lie behind the very entry that is looked for.
    const at = serverNow().getTime();
    try {
      const dispensed = await pharmacyService.dispense(record, {
        idempotencyKey: key,
        ...(!isAgain && { dispensed: line.dispensed }),
      });
      unclear.remove(orderId);
      return dispensed;
    } catch (error) {
      const { rxId, patient } = row;
      const quantity = record.quantityDispensed;
      // On a repeat the entry that is already there stays, with its first key and time. A new time
      // would make the history search miss what the first sending did.
      if (isUndecided(error))
        unclear.add(orderId, unclear.get(orderId) ?? { rxId, patient, line, quantity, record, key, at });
      // An ended session or a busy server tells nothing of what was sent before.
      else if (isRefusal(error)) unclear.remove(orderId);
      throw error;
    }
  };

  /** What is not called what was ordered is shown, and somebody says once that it is the same. */
  const findProduct = async (row: Row, line: PrescriptionLine): Promise<StockMatch> => {
    const match = await matchQueueRowToStock(line, recalls);
    if ('reason' in match) throw new Error(noMatchText(match, line.name));
    const { isExact, drugCode, stockName } = match;
    // The name belongs to the pair as well as the code: if the same code later leads to a product
    // called otherwise, the question comes again.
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
    // Only a yes is remembered; after a no, the next attempt asks once more.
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
    // Same amount and same `skipOwing` make it the same attempt, so the stored record goes out
    // under its stored key, with no new match and no second witness. If 10 were sent without an
    // answer, 10 again is a repeat, and 12 is not.
    if (before?.quantity === quantity && Boolean(before.record.skipOwing) === skipOwing)
      return post(row, before.line, before.record, before.key, true);
    // Another amount is a new dispensing and would come on top of the first if that one did take
    // effect. It has to wait for a queue loaded since then.
    if (before && (queue.fromCache || queue.loadedAt < before.at))
      throw new Error(
        `Nobody knows yet whether ${countText(before.quantity, line.unit)} of "${line.name}" were dispensed. Load the queue again first.`,
      );
    const match = await findProduct(row, line);
    // Batch and expiry are left out where the match has none, as when another product takes the
    // place of the ordered code: the line's own batch would not belong to it.
    const record: DispenseRecord = {
      orderId: line.orderId,
      drugCode: match.drugCode,
      drugName: line.name === 'N/A' ? match.stockName : line.name,
      quantityOrdered: quantity,
      quantityDispensed: quantity,
      unit: match.unit || line.unit || 'tablets',
      dispensedBy: userId,
      ...(match.batchNumber && { batchNumber: match.batchNumber }),
      ...(match.expiryDate && { expiryDate: match.expiryDate }),
      ...(getFacilityId() && { facilityId: getFacilityId() }),
      ...(skipOwing && { skipOwing: true }),
    };
    // Each sending from here gets a key of its own, since it may carry a witness or a reason that
    // the one before did not. Only the repeat of an unclear attempt above reuses a key.
    const send = (more: Partial<DispenseRecord> = {}) =>
      post(row, line, { ...record, ...more }, createUuid());
    const askWitness = async () => {
      if (!(await recordWitness(row, line, match.drugCode, quantity))) throw new Error(NO_WITNESS);
    };
    // Only the server may know that it is a controlled drug.
    const sendWitnessed = async (more?: Partial<DispenseRecord>) => {
      // Only the two witness refusals lead to the dialog, then the same content is sent once more.
      // That second sending is not caught here, so a further witness refusal reaches the caller
      // instead of asking in circles.
      try {
        return await send(more);
      } catch (error) {
        const code = pharmacyErrorCode(error);
        if (code !== PHARMACY_CODES.witnessNeeded && code !== PHARMACY_CODES.witnessIsUser) throw error;
        await askWitness();
        return send(more);
      }
    };
    // Where the line is known to be controlled, the witness comes before the first sending, unless
    // one is already recorded for this amount.
    if (line.isControlled && !isWitnessed(line, quantity, userId)) await askWitness();
    // One may be refused for both, one after the other.
    const sendWithReasons = async (reasons: Partial<DispenseRecord> = {}): Promise<Dispensed> => {
      try {
        return await sendWitnessed(reasons);
      } catch (error) {
        const code = pharmacyErrorCode(error);
        const field = REASONS[code];
        // Each reason is asked for once: a refusal that comes back although its field is filled is
        // passed on. With two fields that makes three rounds at most: bare, with
        // `allergyOverrideReason`, then with `overrideReason` as well.
        if (!field || reasons[field]) throw error;
        const isAllergy = code === PHARMACY_CODES.allergy;
        const reason = await prompt.ask({
          title: `${row.patient}: dispense ${line.name} ${isAllergy ? 'against an allergy' : 'early'}?`,
          message: isAllergy ? apiErrorMessage(error) : dispenseProblem(error, line.name, quantity),
          label: 'Reason',
          placeholder: 'What was clarified, and with whom',
          confirmLabel: 'Dispense anyway',
          cancelLabel: 'Do not dispense',
          danger: true,
        });
        // No reason means no dispensing, and the server's own refusal is what the line shows.
        if (!reason) throw error;
        return sendWithReasons({ ...reasons, [field]: reason });
      }
    };
    return sendWithReasons();
  };
  const sending = useAction(
    async ({ row, lines, typed: amounts, batches: shown }: Offer, skipOwing: boolean) => {
      // A new array, not the old one emptied: `just` still holds the one from the run before.
      handed.current = [];
      const taken: Taken[] = [];
      const refused: Record<string, string> = {};
      const marked: string[] = [];
      const asksWitness = (line: PrescriptionLine) =>
        line.isControlled && !isWitnessed(line, quantityOf(line, amounts) ?? 0, userId);
      // Whoever cancels there means all that follows. These come first, so only another witnessed one may have left the shelf.
      const inOrder = [...lines].sort((a, b) => Number(asksWitness(b)) - Number(asksWitness(a)));
      let isStopped = false;
      // One after the other: two lines may want the last of the same batch.
      for (const line of inOrder) {
        const quantity = quantityOf(line, amounts) ?? 0;
        try {
          // Thrown inside the `try`, so that every line left over gets a refusal of its own and
          // counts as failed in the summary.
          if (isStopped) throw new Error(unclear.get(line.orderId) ? STILL_UNCLEAR : STOPPED);
          const { dispensingId, batchAllocations } = await dispenseQueueLine(row, line, quantity, skipOwing);
          // `shown` is what the person had before them when they pressed; the allocations are what
          // the server answered.
          taken.push({ line, ...takenOf(batchAllocations, shown[line.orderId]) });
          handed.current.push({
            dispensingId,
            id: row.id,
            rxId: row.rxId,
            patient: row.patient,
            medications: line.name,
            dosage: line.facts.dose ?? '',
            unit: line.unit,
            quantity,
            dispensedAt: timeNow().toISOString(),
          });
        } catch (error) {
          isStopped ||= error instanceof Error && error.message === NO_WITNESS;
          refused[line.orderId] = dispenseProblem(error, line.name, quantity);
          // Only errors about the amount mark the field; for a recall or a lost connection another
          // number would not help.
          if (isQuantityProblem(error)) marked.push(line.orderId);
        }
      }
      setRefusals(refused);
      setWrong(marked);
      const failed = lines.filter(line => refused[line.orderId]);
      const entries = handed.current;
      // Without a `dispensingId` an entry could never be taken off that list again, as
      // `removeUncollected` finds it by this id.
      addUncollected(entries.filter(entry => entry.dispensingId));
      // The place is noted before the reload, which may drop the row. A row that is not among
      // those shown gives -1, which becomes 0, the top of the queue.
      const at = Math.max(
        0,
        rows.findIndex(({ id }) => id === row.id),
      );
      if (entries.length > 0) setJust({ row, entries, taken, at });
      const part =
        lines.length < row.lines.length ? `${lines.length} of ${row.lines.length} medicines of ` : '';
      if (failed.length === 0) Toast.success(`Dispensed ${part}${row.rxId} for ${row.patient}`);
      // The bench may show the next patient by then.
      else if (lines.length === 1) {
        const { orderId, name } = failed[0]!;
        const which = row.lines.length > 1 ? `${name}: ` : '';
        setProblem(`${row.rxId} for ${row.patient}: ${which}${refused[orderId]}`);
      } else
        setProblem(
          `${row.rxId} for ${row.patient}: Dispensed ${entries.length} of ${lines.length} medications. Failed: ${failed
            .map(line => `${line.name} (${refused[line.orderId]})`)
            .join('; ')}`,
        );
      // Only what went out changes its typed amount; failed lines keep theirs for the next try.
      // Working from `before` keeps what was typed elsewhere while the sending ran.
      const done = lines.filter(line => !refused[line.orderId]);
      setTyped(before =>
        done.reduce((all, line) => typedAfter(all, line, quantityOf(line, amounts) ?? 0), before),
      );
    },
    { reload: queue, done: false },
  );
  // Each offer passes through here before it is sent, also one that was just confirmed. It goes on
  // to `sending` only if nothing has changed and no concern is new; otherwise the question opens
  // again with the newest offer.
  const looking = useAction(
    async (before: Offer, skipOwing: boolean) => {
      const { offer, allergies, changes, recalls: newest } = await lookAgain(before, recalls);
      const concerns = openConcerns(offer.row, allergies, offer.lines);
      // Concerns are compared by their text, so one that comes back in other words counts as new
      // and is asked about again.
      const isNew = concerns.some(text => !offer.answered.includes(text));
      if (isNew || changes.length > 0) setAsked({ ...offer, changes, recalls: newest });
      else void sending.run(offer, skipOwing);
      // The bench behind the question shows it too.
      if (changes.length > 0) emitDataChanged(['stock-inventory', 'dispensing'], 'update');
    },
    { done: false },
  );
  const busy = looking.busy || sending.busy;

  // Time has passed while the question stood open, so a confirmed offer is looked at again rather
  // than sent straight away.
  const confirm = (offer: Offer, skipOwing: boolean) => {
    setAsked(undefined);
    void looking.run(offer, skipOwing);
  };

  return {
    typed,
    setQuantities: (quantities: TypedQuantities) => {
      setTyped(before => ({ ...before, ...quantities }));
      setWrong(before => before.filter(id => !(id in quantities)));
    },
    isWrong: (orderId: string) => wrong.includes(orderId),
    refusalOf: (orderId: string) => refusals[orderId],
    isWitnessed: (line: PrescriptionLine, quantity: number | undefined) =>
      isWitnessed(line, quantity, userId),
    /** Hands out the given lines; `ask` where patient, allergies and shelf are not in sight. */
    dispense: (
      row: Row,
      { lines = row.lines, typed: amounts = typed, batches = {}, ask = false }: DispenseOptions = {},
    ) => {
      // One offer at a time: a second press during the look or the sending is dropped, not queued.
      if (busy) return;
      setProblem('');
      if (!NetworkAvailabilityMonitor.getIsNetworkAvailable()) {
        // The check is not waited for: this press ends with `NO_LINE` either way, and a later one
        // can profit from the result.
        void NetworkAvailabilityMonitor.forceCheck();
        return setProblem(NO_LINE);
      }
      // No offer is made with an amount missing, not even for the lines that have one. The fields
      // are marked, and any earlier marks go.
      const missing = missingQuantities(lines, amounts);
      setWrong(missing.map(line => line.orderId));
      if (missing.length > 0) return setProblem(missingText(row, missing, ask));
      setJust(undefined);
      // Nothing is answered yet, so any concern that the look finds opens the question.
      const offer = { row, lines, typed: amounts, batches, answered: [] };
      const isAsked = ask || openConcerns(row).length > 0 || shortLines(lines, amounts).length > 0;
      if (isAsked) setAsked({ ...offer, changes: [], recalls });
      else void looking.run(offer, false);
    },
    recordWitness: useAction(
      async (row: Row, line: PrescriptionLine, quantity: number) => {
        // The product is settled first, as the register entry is made for its code and not for the
        // one on the line.
        const { drugCode } = await findProduct(row, line);
        return recordWitness(row, line, drugCode, quantity);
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
        // Both have to go: with only `problem` emptied, an error of `sending` hidden behind it
        // would appear.
        setProblem('');
        sending.clearError();
      },
    },
    dialogs: (
      <>
        {witness.dialog}
        {asked && (
          <DispenseQuestion
            offer={asked}
            changes={asked.changes}
            recalls={asked.recalls}
            onDispense={confirm}
            onClose={() => setAsked(undefined)}
          />
        )}
      </>
    ),
  };
}

/**
 * Derived from the hook, so it follows whatever the hook returns.
 */
export type Dispensing = ReturnType<typeof useDispense>;
