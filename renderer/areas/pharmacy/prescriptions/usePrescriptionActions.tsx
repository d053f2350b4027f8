/*
 * Carries out what a pharmacist decides on prescriptions (approve, return, refill, refer out,
 * re-check stock) and hands a list the buttons, dialogs and notices for it. A button either runs
 * an action at once or puts rows into `open`, whose kind picks the dialog that acts on them.
 * Single approvals and returns first ask whether somebody else has decided meanwhile, and pass
 * what they learn along with each order. What failed in part ends in `notice`; where a single
 * approval, a return or a refill achieves nothing at all, it throws instead.
 */
import { useState } from 'react';
import { mayBeMissing } from '#core/clinical/allergyState';
import { inOtherWords, isOfflineError } from '#core/http/ApiError';
import { type DecidedOn, isChangedMeanwhile } from '#core/http/decisions';
import { ActionError, ActionErrors } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { Toast } from '#ui/feedback/Toast';
import type { RowAction } from '#ui/table/RowMenu';
import { ownAllergyWarnings } from '../dispensing/queueRules';
import { ReferOutModal } from '../referrals/ReferOutModal';
import { overrideOf } from '../services/medicineChecks';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { mayBeRefilled, orderIdsOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { readAllergies } from '../services/readAllergies';
import { NOT_PERMITTED, usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
import { needsOwnReview } from './cdsAlertTier';
import {
  type BatchActionResult,
  type Decision,
  decideEach,
  partialText,
  summariseBatchResults,
} from './decisions';
import { PrescriptionReview } from './PrescriptionReview';
import { RefillDialog } from './RefillDialog';
import { recheckText } from './recheckText';

type Row = PharmacyPrescriptionRow;
/**
 * Only a return may be about several rows; the other dialogs take the first.
 */
type Open = { kind: 'review' | 'return' | 'refer' | 'refill'; rows: readonly Row[] };

interface Lists {
  reload: readonly { reload: () => Promise<void> }[];
  /** Those of the list as it is now. */
  rows: readonly Row[] | undefined;
}

const QUEUED: Record<Decision, string> = {
  approve: 'No connection — the approval was queued locally and will sync when you are back online.',
  return: 'No connection — the return was queued locally and will sync when you are back online.',
};
const WHY = ['Dose is not clear', 'Interaction', 'Allergy', 'Not available', 'Ordered twice'];

/**
 * An order that is not among the lines is told by the medication text of the whole row, so a
 * failure never stands without a name.
 */
const nameIn = (row: Row) => (orderId: string) =>
  row.lines.find(line => line.orderId === orderId)?.name ?? row.medications;

/** Nothing at all was decided: that is a failure, not a part of it. */
function failWhole(results: readonly BatchActionResult[]): void {
  // No results at all pass as well, since there is no first one. With one of two failed nothing is
  // thrown, and `partialText` names the one.
  const [first] = results;
  if (first && results.every(each => !each.ok)) throw inOtherWords(first, first.message);
}

/** Says which step failed in front of why. */
async function named<T>(what: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    // A failed re-check reads "Could not re-check stock: " and then the reason. An empty `what`
    // leaves the reason as it is.
    throw inOtherWords(error, `${what}${pharmacyErrorMessage(error, 'Unknown error')}`);
  }
}

/** What speaks against a prescription by now: its list may be half a minute old. Or nobody can say. */
async function speaksAgainst(row: Row): Promise<boolean> {
  // Asks for the row anew and falls back to the listed one where none is found. The allergies are
  // read only if decision support has not settled it already, and awaited in here so that their
  // failure reaches the catch too. There, any failure but a lost connection counts as speaking
  // against the prescription.
  try {
    const now = (await pharmacyService.getPendingPrescription(row)) ?? row;
    return needsOwnReview(now) || (await isAllergicTo(now));
  } catch (error) {
    // Without a connection nobody knows more than the list.
    return !isOfflineError(error) || needsOwnReview(row) || (await isAllergicTo(row));
  }
}

/** What the patient's record has against a prescription, though its server has found nothing; or nobody can say. */
async function isAllergicTo({ patientId, person, lines }: Row): Promise<boolean> {
  if (!patientId) return false;
  const allergies = await readAllergies(patientId, person.allergies);
  // Allergies that may be incomplete count like a warning; otherwise one line with a warning is
  // enough for the whole prescription.
  return mayBeMissing(allergies) || lines.some(line => ownAllergyWarnings(line, allergies).length > 0);
}

/** A prescription, and what was known of it as somebody decided; of a single medicine its server knows who was first. */
type Decided = { row: Row; decidedOn?: DecidedOn };

/** Nothing where a colleague has decided on a part of it since it was shown. */
const unlessDecidedInPart = async (row: Row): Promise<Decided | undefined> => {
  // A single medicine can't be decided in part, so nothing is asked and `decidedOn` stays
  // undefined.
  if (row.lines.length < 2) return { row };
  try {
    return { row, decidedOn: await pharmacyService.needUndecided(row) };
  } catch (error) {
    // Only a colleague's decision turns into undefined. Any other failure goes on to the caller
    // and stops the joint approval before anything is approved.
    if (!isChangedMeanwhile(error)) throw error;
    return undefined;
  }
};

/** In one request; without a connection each order waits by itself. */
async function approveAtOnce(decided: readonly Decided[]): Promise<BatchActionResult[]> {
  const orderIds = decided.flatMap(({ row }) => orderIdsOf(row));
  // With every row held back there is nothing to send, and an empty list of results is summarised
  // as two empty texts.
  if (orderIds.length === 0) return [];
  try {
    const results = await pharmacyService.batchApprovePrescriptions(orderIds);
    // The spread comes last, so what the service says of an order wins over the default.
    return results.map(({ orderId, ...result }) => ({ id: orderId, queued: false, ...result }));
  } catch (error) {
    // A refusal must not be tried again order by order; only a lost connection leads on to the
    // queue.
    if (!isOfflineError(error)) throw error;
    // Each order takes along what was known of its own row, which is why this goes row by row and
    // is flattened afterwards.
    const results = decided.map(({ row, decidedOn }) =>
      decideEach(orderIdsOf(row), id => pharmacyService.approvePrescription(id, decidedOn)),
    );
    return (await Promise.all(results)).flat();
  }
}

/** What a pharmacist decides about prescriptions, on whichever list they stand. */
export function usePrescriptionActions({ reload, rows = [] }: Lists) {
  const { permissions, loading } = usePharmacyCapabilities();
  const [open, setOpen] = useState<Open>();
  const [notice, setNotice] = useState('');
  const close = () => setOpen(undefined);

  // One message for one row. The notice is set even when empty, which clears that of an earlier
  // decision. A queued order is told before success, and success is claimed only where nothing
  // failed: with one of two refused, only the notice appears.
  const tell = (row: Row, results: readonly BatchActionResult[], kind: Decision, done: string) => {
    const partial = partialText(results, kind, nameIn(row));
    setNotice(partial);
    if (results.some(each => each.queued)) Toast.info(QUEUED[kind], 6000);
    else if (!partial) Toast.success(done);
  };

  const approve = useAction(
    async (row: Row, orderIds: readonly string[]) => {
      // Its dialog has gone by the time that a failure is read.
      const results = await named(`${row.rxId} for ${row.patient} was not approved: `, async () => {
        // Has to come before the first approval: if somebody was faster, this throws and no order
        // is touched.
        const decidedOn = await pharmacyService.needUndecided(row);
        const decided = await decideEach(orderIds, id => pharmacyService.approvePrescription(id, decidedOn));
        // Within `named`, so that a failure of the whole also says which prescription and patient
        // it was.
        failWhole(decided);
        return decided;
      });
      tell(row, results, 'approve', `Approved for ${row.patient}: it is in the dispensing queue now.`);
    },
    {
      reload,
      done: false,
      failed: 'Failed to approve prescription. Please try again.',
      onDone: close,
      onFailed: close,
    },
  );
  const approveAll = useAction(
    async (rows: readonly Row[]) => {
      // What decision support speaks against is looked at one by one.
      const against = await Promise.all(rows.map(speaksAgainst));
      // Gives one entry for each row, in the same order, with undefined where a colleague was
      // first. The filters below match `open`, `against` and `rows` by position, so none of them
      // may be shortened before.
      const open = await named('Batch approve failed: ', () => Promise.all(rows.map(unlessDecidedInPart)));
      const changed = rows.filter((_, at) => !open[at]);
      // A row that was decided in part is left to `changed`, even if something speaks against it,
      // so it is told once. Of five rows with one changed and one grave, three are approved.
      const grave = rows.filter((_, at) => open[at] && against[at]);
      const ready = open.filter(each => each !== undefined).filter(({ row }) => !grave.includes(row));
      const results = await named('Batch approve failed: ', () => approveAtOnce(ready));
      const { success, notice: failed } = summariseBatchResults(results, 'approve');
      if (success) Toast.success(success, 5000);
      const left =
        grave.length > 0 && `Not approved, review by itself: ${grave.map(row => row.rxId).join(', ')}.`;
      const partly =
        changed.length > 0 &&
        `Not approved, a colleague has decided on some of its medicines meanwhile: ${changed.map(row => row.rxId).join(', ')}.`;
      // Three independent reasons may leave rows undone; each is a sentence of its own, and none
      // at all clears the notice.
      setNotice([failed, left, partly].filter(Boolean).join(' '));
    },
    { reload, done: false },
  );
  const recheck = useAction(
    async (row: Row) => {
      // Texts are gathered over all lines and shown together at the end, as setting the notice
      // within the loop would keep only the last.
      const texts: string[] = [];
      let isBack = false;
      for (const { orderId, name } of row.lines) {
        // A line without an order id is asked for by the id of its row.
        const checked = await named('Could not re-check stock: ', () =>
          pharmacyService.recheckStock(orderId || row.id),
        );
        texts.push(recheckText(name, checked));
        // Once true it stays true: a later medicine that is still short doesn't undo it.
        isBack ||= checked.unlocked;
      }
      setNotice(texts.filter(Boolean).join(' '));
      // One medicine back in stock is enough for this, while the notice may still name others that
      // are short.
      if (isBack) Toast.success(`What is in stock again of ${row.rxId} can be reviewed.`);
    },
    { reload, done: false },
  );
  // Throws on failure instead of keeping an error: it runs inside the reason dialog, which has the
  // words for a failure and the reload.
  const giveBack = async (rows: readonly Row[], reason: string) => {
    const known = new Map<string, DecidedOn>();
    // All rows are asked before any order is returned. If one was decided meanwhile, none goes
    // back, unlike the joint approval, which leaves such rows out and goes on.
    for (const row of rows) {
      // Among several rows the failure has to say which one it was; for a single one the dialog
      // already shows it.
      const which = rows.length > 1 ? `${row.rxId} for ${row.patient}: ` : '';
      const decidedOn = await named(which, () =>
        pharmacyService.needUndecided(row, { status: 'returned', returnReason: reason }),
      );
      for (const id of orderIdsOf(row)) known.set(id, decidedOn);
    }
    // The map holds each order id once, in the order of the rows, with what was known of its own
    // row.
    const results = await decideEach([...known.keys()], id =>
      pharmacyService.returnPrescription(id, { reason }, known.get(id)),
    );
    failWhole(results);
    const [row] = rows;
    // One prescription is told by the names of its medicines, several by their count.
    if (rows.length === 1 && row) tell(row, results, 'return', `Returned to ${row.doctor}`);
    else {
      const { success, notice: failed } = summariseBatchResults(results, 'return');
      if (success) Toast.success(success, 5000);
      setNotice(failed);
    }
  };

  // One running action locks the buttons of every row. Returns and refills are not counted here,
  // as they run from their dialogs.
  const busy = approve.busy || approveAll.busy || recheck.busy;
  const [first] = open?.rows ?? [];
  // Spread into Review and Return alike. Referring out and re-checking don't ask for this
  // permission, they only wait while busy.
  const mayVerify = {
    disabled: busy || !permissions.canVerify,
    hint: permissions.canVerify ? undefined : NOT_PERMITTED,
  };
  const referOut = (row: Row, hint: string): RowAction => ({
    label: 'Refer out',
    hint,
    disabled: busy,
    onClick: () => setOpen({ kind: 'refer', rows: [row] }),
  });
  const errors = [approve, approveAll, recheck];
  const elsewhere = (row: Row): RowAction[] => [
    { label: 'Return', ...mayVerify, onClick: () => setOpen({ kind: 'return', rows: [row] }) },
    referOut(row, 'Refer this prescription to an external pharmacy'),
  ];

  return {
    busy,
    canVerify: permissions.canVerify,
    /** Also until the server has said it: a column that came later would move the rows. */
    mayChoose: permissions.canVerify || loading,
    review: (row: Row): RowAction => ({
      label: 'Review',
      ...mayVerify,
      onClick: () => setOpen({ kind: 'review', rows: [row] }),
    }),
    // Without any rows no dialog appears, since `dialogs` needs a first one.
    openReturn: (rows: readonly Row[]) => setOpen({ kind: 'return', rows }),
    approveAll: (rows: readonly Row[]) => approveAll.run(rows),
    // The main button of a row, by the tab it stands on; undefined on any other tab.
    next: (row: Row, tab: string): RowAction | undefined => {
      if (tab === 'pending')
        return { label: 'Review', ...mayVerify, onClick: () => setOpen({ kind: 'review', rows: [row] }) };
      if (tab === 'stock-hold')
        return {
          label: recheck.running?.[0] === row ? 'Checking…' : 'Re-check stock',
          hint: 'This order was flagged out-of-stock when it was written. Re-check it against current inventory — stock may have arrived since.',
          disabled: busy,
          onClick: () => recheck.run(row),
        };
      // One line that may be refilled is enough; the others are left out as the refill is sent.
      if (tab === 'approved')
        return {
          label: 'Refill',
          hint: row.lines.some(mayBeRefilled)
            ? 'Create a refill order from this prescription'
            : 'This single dose has not been handed out yet',
          disabled: busy || !row.lines.some(mayBeRefilled),
          onClick: () => setOpen({ kind: 'refill', rows: [row] }),
        };
      return undefined;
    },
    more: (row: Row, tab: string): RowAction[] => {
      if (tab === 'stock-hold')
        return [referOut(row, 'Refer this prescription to a pharmacy that has stock')];
      // Approved prescriptions get no further actions here.
      return tab === 'pending' ? elsewhere(row) : [];
    },
    /** For what can't be handed out here: back to the prescriber, or on to another pharmacy. */
    elsewhere,
    /** What went wrong or was done in part: above the list. */
    notices: (
      <>
        <ActionErrors of={errors} />
        <ActionError of={{ error: notice, clearError: () => setNotice('') }} color="yellow" />
      </>
    ),
    dialogs: open && first && (
      <>
        {open.kind === 'review' && (
          <PrescriptionReview
            key={first.id}
            row={first}
            listed={rows.find(({ id }) => id === first.id) ?? first}
            busy={approve.busy}
            onApprove={orderIds => approve.run(first, orderIds)}
            onReturn={orderIds => {
              // A copy of the row with just the chosen medicines. The return dialog names these,
              // and `giveBack` takes its order ids from them, so the rest stays undecided.
              const lines = first.lines.filter(line => orderIds.includes(line.orderId));
              setOpen({ kind: 'return', rows: [{ ...first, lines }] });
            }}
            onClose={close}
          />
        )}
        {open.kind === 'return' && (
          <ReasonDialog
            title="Return to the prescriber"
            sub={
              open.rows.length === 1
                ? `${first.patient} · ${first.rxId} · ${first.lines.map(({ name }) => name).join(', ')}`
                : `${open.rows.length} prescriptions`
            }
            message="The prescriber is told the reason and has to order again."
            reasons={WHY}
            confirmLabel="Return"
            onConfirm={reason => giveBack(open.rows, reason)}
            done={false}
            failed="Failed to return the prescription to the prescriber. Please try again."
            reload={reload}
            onClose={close}
          />
        )}
        {open.kind === 'refill' && (
          <RefillDialog
            row={first}
            reload={reload}
            send={async reasonFor => {
              // The same filter as for the medicines that the dialog checks, so nothing is ordered
              // that was not checked there.
              const lines = first.lines.filter(mayBeRefilled);
              // Each order gets only its own reason, looked up by its id.
              const results = await decideEach(orderIdsOf({ lines }), id =>
                pharmacyService.refillPrescription(id, overrideOf(reasonFor(id))),
              );
              // Thrown back to the dialog if no refill was created. A partial failure goes to the
              // notice above the list instead.
              failWhole(results);
              setNotice(partialText(results, 'refill', nameIn(first)));
            }}
            onClose={close}
          />
        )}
        {open.kind === 'refer' && <ReferOutModal order={first} reload={reload} onClose={close} />}
      </>
    ),
  };
}

export type PrescriptionActions = ReturnType<typeof usePrescriptionActions>;
