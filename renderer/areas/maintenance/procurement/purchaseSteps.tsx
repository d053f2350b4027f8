/*
 * Decides which actions a person may take on a purchase and what each one asks, warns about and
 * sends. Actions that need nothing from the workshop are built once for the module; approving,
 * sending and ordering are built per call, because their texts depend on the total, the settings
 * or the suppliers. The limit, the quotes and the missing prices come from the purchase rules, and
 * the list at the end picks by role and status. Its order matters to whoever draws it, and the
 * tone "main" marks the usual step for callers that show only that one.
 */
import { Alert } from '@mantine/core';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { toOptions, withKept } from '../shared/choices';
import type { Workshop } from '../shared/workshop';
import { ProcurementRequestForm } from './ProcurementRequestForm';
import { isOverLimit, quotesNeeded, unpricedLine } from './purchaseRules';
import { ReceiveGoodsDialog } from './ReceiveGoodsDialog';

const step = statusActionOf<ProcurementRequest>();
const OTHER = 'other';

const cancel = step({
  label: 'Cancel purchase',
  tone: 'critical',
  keep: 'Keep it',
  // The second sentence comes only with an orderedAt, since cancelling here tells the supplier
  // nothing.
  warn: ({ number, orderedAt }) =>
    `Nothing more comes of ${number}.${orderedAt ? ' Tell the supplier: it is ordered already.' : ''}`,
  ask: { reason: { kind: 'reason' } },
  needsConnection: true,
  send: ({ _id }, { reason }) => maintenanceService.cancelProcurement(_id, reason),
  done: ({ number }) => `${number} cancelled.`,
});

const sendBack = step({
  label: 'Send back',
  warn: false,
  ask: { note: { kind: 'reason', label: 'What has to change' } },
  needsConnection: true,
  // Sending back is the same call as approving, with approve false and the note that says why.
  send: (purchase, { note }) => maintenanceService.decideProcurement(purchase, { approve: false, note }),
  done: ({ number }) => `${number} sent back.`,
});

/**
 * Receiving and changing open a dialog of their own, so they are plain actions with a dialog
 * instead of questions and a send.
 */
const receive: StatusAction<ProcurementRequest> = {
  label: 'Record goods received',
  tone: 'main',
  dialog: (purchase, onClose, reload) => (
    <ReceiveGoodsDialog purchase={purchase} onClose={onClose} reload={reload} />
  ),
};

const change: StatusAction<ProcurementRequest> = {
  label: 'Change',
  dialog: (existing, onClose, reload) => (
    <ProcurementRequestForm existing={existing} onClose={onClose} reload={reload} />
  ),
};

/** The next steps of a purchase for this person, the usual one last. */
export function purchaseSteps(
  purchase: ProcurementRequest,
  { me, isSupervisor, isApprover, settings, suppliers, money }: Workshop,
): StatusAction<ProcurementRequest>[] {
  const { status, total } = purchase;
  const isOver = isOverLimit(total, settings);
  const needed = quotesNeeded(total, settings);
  // The first line without a price, or undefined. The total cannot be relied on while there is
  // one, so it alters both the label and whether the step can go on.
  const unpriced = unpricedLine(purchase.lines);
  const approve = step({
    label: `Approve ${money(total)}`,
    tone: 'main',
    warn: false,
    show: ({ supplierName, lines }) => (
      <Alert color="info">
        {lines.map(({ name }) => name).join(', ')}
        {supplierName && ` from ${supplierName}`}. The Maintenance Supervisor then orders it.
      </Alert>
    ),
    needsConnection: true,
    send: each => maintenanceService.decideProcurement(each, { approve: true }),
    done: ({ number }) => `${number} approved.`,
  });
  // One call serves both outcomes. With a limit of 500, a priced purchase of 500 reads "Approve"
  // and one of 501 "Send for approval".
  const send = step({
    label: isOver || unpriced ? 'Send for approval' : `Approve ${money(total)}`,
    tone: 'main',
    warn: false,
    // Gives the reason that stops the step, naming only the first line without a price; undefined
    // lets it go on.
    blocked: () =>
      unpriced && `${unpriced.name} has no price yet. Enter it with "Change" in ${purchase.number} first.`,
    ...(purchase.quotes.length < needed && {
      // Too few quotes add a warning but do not enter into blocked. With enough of them the spread
      // adds nothing, so no show is set.
      show: () => (
        <Alert color="warning">
          Purchases over {money(settings.quotes.above)} need {needed} quote{needed > 1 ? 's' : ''};{' '}
          {purchase.quotes.length} attached.
        </Alert>
      ),
    }),
    needsConnection: true,
    send: each => maintenanceService.sendProcurement(each),
    done: ({ number }) => (isOver ? `${number} waits for the approver.` : `${number} approved.`),
  });
  const order = step({
    label: 'Record the order',
    tone: 'main',
    warn: false,
    // The form opens with what the purchase knows: a supplier with an id is chosen from the list,
    // a bare name selects "Somebody else" and fills the text field, and neither leaves the choice
    // empty.
    ask: ({ supplierId, supplierName }) =>
      ({
        supplier: {
          kind: 'choice',
          label: 'Ordered from',
          first: supplierId || (supplierName ? OTHER : ''),
          options: [
            ...toOptions(withKept(suppliers, [{ _id: supplierId, name: supplierName }])),
            { value: OTHER, label: 'Somebody else' },
          ],
        },
        name: {
          kind: 'text',
          label: 'Name',
          first: supplierId ? '' : supplierName,
          when: { supplier: OTHER },
        },
        expectedOn: { kind: 'date', label: 'Expected on', max: '', required: false },
      }) as const,
    needsConnection: true,
    // Either the id or the name is sent and the other is null, so a name typed before switching
    // back to a listed supplier is dropped. An empty date becomes null.
    send: (each, { supplier, name, expectedOn }) =>
      maintenanceService.orderProcurement(each, {
        supplierId: supplier === OTHER ? null : supplier,
        expectedOn: expectedOn || null,
        supplierName: supplier === OTHER ? name : null,
      }),
    done: ({ number }) => `${number} is ordered.`,
  });

  const isOpen = !['received', 'cancelled'].includes(status);
  const isOrdered = ['ordered', 'part_received'].includes(status);
  // Whoever wrote a draft may change it without being supervisor, also after it was sent back.
  const isOwnDraft = purchase.createdBy === me.id && ['draft', 'returned'].includes(status);
  // A purchase still marked as saved on this device offers no step to anybody, whatever its
  // status.
  if (purchase.savedHere) return [];
  return [
    ...(isSupervisor && isOpen ? [cancel] : []),
    ...((isSupervisor && isOpen && !isOrdered) || isOwnDraft ? [change] : []),
    ...(isApprover && status === 'awaiting_approval' ? [sendBack, approve] : []),
    ...(isSupervisor && ['draft', 'returned'].includes(status) && purchase.lines.length > 0 ? [send] : []),
    ...(isSupervisor && status === 'approved' ? [order] : []),
    ...(isOrdered ? [receive] : []),
  ];
}
