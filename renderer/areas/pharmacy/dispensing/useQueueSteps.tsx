/*
 * Carries a change made to a prescription on the queue through to the order service. Since a
 * prescription can cover several orders, holding, releasing and cancelling all go through one
 * helper that sends the orders in turn, reports whether an answer was only stored locally, and
 * rewords failures for display. The hook wraps these runs as actions with a shared busy flag and
 * error list, asks before cancelling, and keeps the row whose override is under review, from which
 * it builds the dialog.
 */
import { useState } from 'react';
import { inOtherWords, statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { orderIdsOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { OverrideReview } from './OverrideReview';
import { isHeld } from './queueRules';

type Row = PharmacyPrescriptionRow;

/**
 * Either sign is enough: a 404 status, or an error object whose message says "not found" in any
 * letter case. An error without a message becomes the text "undefined", which does not match.
 */
const isUnknown = (error: unknown) =>
  statusOf(error) === 404 || (isRecord(error) && /not found/i.test(String(error.message)));

/** Does a step to every order of a prescription; the server may not know one of them any more. */
async function each(
  row: Row,
  step: (orderId: string) => Promise<unknown>,
  unknown: string,
  failed: string,
): Promise<boolean> {
  // Becomes true once one answer is marked local, and then stays so.
  let waits = false;
  try {
    // Orders go one after another, and the first failure ends the loop: if the second of three
    // fails, the first is already changed and the third is never sent.
    for (const orderId of orderIdsOf(row)) {
      const answer = await step(orderId);
      // The step is awaited on its own line because `||=` skips its right side once `waits` is
      // true; folded in here, later orders would not be sent.
      waits ||= isRecord(answer) && answer._isLocal === true;
    }
  } catch (error) {
    // It stays while the person goes on to the next prescription.
    const reason = `${row.rxId} of ${row.patient}: ${pharmacyErrorMessage(error, failed)}`;
    throw inOtherWords(error, isUnknown(error) ? unknown : reason);
  }
  return waits;
}

const queued = (what: string, row: Row) =>
  Toast.info(
    `No connection — ${what} "${row.rxId}" was queued locally and will sync when you're back online.`,
    6000,
  );

/** Holding, releasing and cancelling a prescription of the queue, and taking note of an override. */
export function useQueueSteps(reload: { reload: () => Promise<void> }) {
  const [reviewed, setReviewed] = useState<Row>();
  const prompt = usePrompt();
  const hold = useAction(
    async (row: Row) => {
      // The row itself decides the direction: a held one goes back to pending, any other is put on
      // hold.
      const release = isHeld(row);
      const verb = release ? 'resume' : 'hold';
      const step = release
        ? (orderId: string) => pharmacyService.updateOrderStatus(orderId, { status: 'pending' })
        : pharmacyService.holdOrder;
      const unknown = `Could not ${verb} ${row.rxId} — the server does not recognise this order. It may already have been dispensed or cancelled; refresh the queue.`;
      if (await each(row, step, unknown, 'Failed to update hold status.'))
        queued(release ? 'resuming' : 'holding', row);
    },
    { reload, done: false },
  );
  const cancel = useAction(
    async (row: Row) => {
      const unknown = `Could not cancel ${row.rxId} — the server does not recognise this order. Refresh the queue and try again.`;
      // `each` hands over just the order id, so the patient id is taken from the row here.
      const step = (orderId: string) => pharmacyService.cancelOrder(orderId, row.patientId);
      if (await each(row, step, unknown, 'Failed to cancel prescription.')) queued('cancelling', row);
      else Toast.success(`Cancelled ${row.rxId} of ${row.patient}`);
    },
    { reload, done: false },
  );
  return {
    busy: hold.busy || cancel.busy,
    hold: (row: Row) => void hold.run(row),
    cancel: async (row: Row) => {
      const sure = await prompt.confirm({
        title: `Cancel the prescription of ${row.patient}?`,
        message: `${row.rxId}: ${row.lines.map(line => line.name).join(', ')}. Nothing of it will be dispensed, and the prescriber has to order again.`,
        confirmLabel: 'Cancel prescription',
        cancelLabel: 'Keep prescription',
        danger: true,
      });
      // Not awaited: the caller's promise settles once the question is answered, and `busy` covers
      // the request that follows.
      if (sure) void cancel.run(row);
    },
    review: setReviewed,
    errors: [hold, cancel],
    dialog: reviewed && (
      <OverrideReview
        key={reviewed.id}
        row={reviewed}
        reload={reload}
        onClose={() => setReviewed(undefined)}
      />
    ),
  };
}

export type QueueSteps = ReturnType<typeof useQueueSteps>;
