/*
 * Defines what can be done with a purchase order and in which of its states. Approving, rejecting,
 * cancelling and resubmitting are described as data, with their texts, what they ask for and the
 * request they send; receiving and editing open dialogs of their own. STEPS assigns the actions to
 * the states, and stepsOf takes out those that need the right to approve.
 */
import { inOtherWords } from '#core/http/ApiError';
import { actionsIn, type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { PURCHASE_ORDER_STATUSES as STATUS } from '../services/pharmacyCodes';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { type PurchaseOrder, stockProcurementApi } from '../services/stockProcurementApi';
import { PurchaseOrderDialog } from './PurchaseOrderDialog';
import { ReceiveGoodsDialog } from './ReceiveGoodsDialog';

/**
 * Called with the type alone, so that the order is typed in each action below while the fields
 * under ask can differ from one to the next.
 */
const orderAction = statusActionOf<PurchaseOrder>();
const idOfOrder = ({ id }: PurchaseOrder) => id ?? '';

/**
 * Takes a request that is already under way. Its result passes through untouched, and a failure is
 * thrown again in words that fit the action.
 */
const worded = <Result,>(sent: Promise<Result>, failed: string): Promise<Result> =>
  sent.catch((error: unknown) => {
    throw inOtherWords(error, pharmacyErrorMessage(error, failed));
  });

const approve = orderAction({
  label: 'Approve',
  tone: 'main',
  title: 'Approve purchase order',
  // A function and not a fixed text, because it names the supplier of the order at hand.
  warn: ({ supplier }) =>
    `The order goes to ${supplier ?? 'the supplier'}, and goods can be received against it.`,
  submit: 'Approve order',
  keep: 'Back',
  needsConnection: true,
  // Approving hands over the whole order besides its id; the other three send only the id and what
  // was typed.
  send: order =>
    worded(
      stockProcurementApi.approvePurchaseOrder(idOfOrder(order), order),
      'Could not approve the purchase order.',
    ),
  done: 'Purchase order approved.',
});

const reject = orderAction({
  label: 'Reject',
  tone: 'critical',
  title: 'Reject purchase order',
  warn: false,
  ask: { reason: { kind: 'reason', label: 'Reason for rejecting' } },
  submit: 'Reject order',
  keep: 'Back',
  needsConnection: true,
  // The reason is the answer to the field of that name under ask, so the two names have to match.
  send: (order, { reason }) =>
    worded(
      stockProcurementApi.rejectPurchaseOrder(idOfOrder(order), reason),
      'Could not reject the purchase order.',
    ),
  done: 'Purchase order rejected.',
});

const cancel = orderAction({
  label: 'Cancel order',
  tone: 'critical',
  title: 'Cancel purchase order',
  warn: () => 'Nothing can be received against it any more.',
  ask: { reason: { kind: 'reason', label: 'Reason for cancelling' } },
  submit: 'Cancel order',
  keep: 'Keep order',
  needsConnection: true,
  send: (order, { reason }) =>
    worded(
      stockProcurementApi.cancelPurchaseOrder(idOfOrder(order), reason),
      'Could not cancel the purchase order.',
    ),
  done: 'Purchase order cancelled.',
});

const resubmit = orderAction({
  label: 'Resubmit',
  tone: 'main',
  title: 'Resubmit purchase order',
  warn: false,
  ask: { note: { kind: 'note', label: 'Anything to note before resubmitting? (optional)' } },
  submit: 'Resubmit',
  keep: 'Back',
  needsConnection: true,
  send: (order, { note }) =>
    worded(
      stockProcurementApi.resubmitPurchaseOrder(idOfOrder(order), note),
      'Could not resubmit the purchase order.',
    ),
  // Resubmitting can end in two ways, and only the answer tells which. An order that awaits
  // approval again gets the first text; any other status gets the second.
  done: (_order, result) =>
    (result as PurchaseOrder).status === STATUS.AWAITING_APPROVAL
      ? 'Resubmitted — this order is over the approval threshold and now awaits a senior pharmacist or admin.'
      : 'Purchase order resubmitted and marked as ordered.',
});

/**
 * Brings its own dialog in place of a question and a request, and hands it the reload.
 */
const receive: StatusAction<PurchaseOrder> = {
  label: 'Receive goods',
  tone: 'main',
  dialog: (order, onClose, reload) => <ReceiveGoodsDialog order={order} onClose={onClose} reload={reload} />,
};

const edit: StatusAction<PurchaseOrder> = {
  label: 'Edit',
  dialog: (order, onClose, reload) => <PurchaseOrderDialog order={order} onClose={onClose} reload={reload} />,
};

/**
 * Received and cancelled orders have no entry, so no steps are listed for them. An order that is
 * partly received can still be cancelled but not edited. stepsOf recognises approve and reject by
 * being the same objects, so copies of them here would slip past its filter; without that right an
 * order awaiting approval keeps edit and cancel.
 */
const STEPS: Readonly<Record<string, readonly StatusAction<PurchaseOrder>[]>> = {
  [STATUS.AWAITING_APPROVAL]: [approve, reject, edit, cancel],
  [STATUS.ORDERED]: [receive, edit, cancel],
  [STATUS.PARTIALLY_RECEIVED]: [receive, cancel],
  [STATUS.REJECTED]: [resubmit, edit, cancel],
};

/** What an order offers in its state, and to whom. */
export const stepsOf = (order: PurchaseOrder, mayApprove: boolean): readonly StatusAction<PurchaseOrder>[] =>
  actionsIn(STEPS, order.status).filter(step => mayApprove || (step !== approve && step !== reject));
