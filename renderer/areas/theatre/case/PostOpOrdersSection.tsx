/*
 * Keeps the orders for the time after an operation as lines of the case: a table of them, a form
 * for a new one, and two final steps, complete and cancel. The form carries a notice that these
 * lines start nothing elsewhere, with buttons to the orders that do. The steps are defined once
 * for all rows and decide from each order whether they apply. After a step the same loaded list is
 * reloaded.
 */
import { Group, Select, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { InlineForm } from '#ui/record/InlineForm';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { PostOpOrder } from '../services/theatreRecords';
import { POST_OP_ORDER_STATES, POST_OP_ORDER_TYPES } from '../vocabulary';
import { CasePart } from './CasePart';
import { OtherRecordsNote } from './OtherRecordsNote';

/**
 * Start values and type of the form, and at the same time the body of the request, as the form is
 * sent unchanged.
 */
const EMPTY = { orderType: '', description: '' };
type Order = typeof EMPTY;

/**
 * Both fields are required. The description is trimmed for the check only, so surrounding spaces
 * are still sent as typed.
 */
const checkOrder = ({ orderType, description }: Order): Problems<Order> => ({
  ...(!orderType && { orderType: 'Please choose.' }),
  ...(!description.trim() && { description: 'What is to be done?' }),
});

const HINT =
  'These are lines of the theatre record. They order no medicine, no test and no task on the ward. What has to be given or done there is ordered in the patient’s own record, or nobody there will see it.';

/**
 * Takes new orders only; a wrong one is cancelled and entered again.
 */
function OrderForm({ booking, onClose }: { booking: TheatreBooking; onClose: () => void }) {
  const draft = useDraft({
    first: EMPTY,
    check: checkOrder,
    save: form => operatingTheatresService.createPostOpOrder(booking._id, form),
    done: 'Post-op order added',
    failed: 'Failed to add order',
    onDone: onClose,
  });
  // Kept under a name with the booking id, so that half-typed orders of two cases stay apart.
  useKeptDraft(`post-op order ${booking._id}`, draft);
  return (
    <InlineForm draft={draft} submit="Add Order" onClose={onClose}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        Add Post-Op Order
      </Text>
      <OtherRecordsNote booking={booking} medicines>
        {HINT}
      </OtherRecordsNote>
      <Group align="flex-start" mb="sm">
        <Select
          label="Order Type"
          placeholder="Choose"
          data={POST_OP_ORDER_TYPES.options}
          {...draft.field('orderType')}
        />
        <Textarea
          label="Description"
          placeholder="Order details..."
          autosize
          minRows={1}
          style={{ flex: 1 }}
          {...draft.field('description')}
        />
      </Group>
    </InlineForm>
  );
}

const step = statusActionOf<PostOpOrder>();
/**
 * Builds a step from its button text and the status it sets. Everything else follows from the
 * status, so the warning, the request and the message can't name different ones.
 */
const move = (label: string, status: 'completed' | 'cancelled') =>
  step({
    label,
    tone: status === 'cancelled' ? 'critical' : 'main',
    // A function, because the warning quotes the description of the order it is asked about.
    warn: order =>
      `“${order.description}” is then marked as ${status}. This can’t be undone; a new order can be added.`,
    keep: 'Go Back',
    // Leaves out orders that have reached an end. "complete" is accepted beside "completed"
    // although the steps here write only the latter, so an order stored with the shorter word is
    // closed as well. Any other status, even an unknown one, still offers both steps.
    when: order => !['completed', 'complete', 'cancelled'].includes(order.status),
    send: order => operatingTheatresService.updatePostOpOrderStatus(order._id, status),
    done: `Order marked ${status}`,
    failed: 'Failed to update order',
  });
/**
 * Can be built once outside the component, since each part that depends on an order is a function
 * of it.
 */
const STEPS = [move('Complete', 'completed'), move('Cancel', 'cancelled')];

/** What the surgeon wants done afterwards, as lines of the theatre record. */
export function PostOpOrdersSection({
  bookingId,
  booking,
  canManage,
}: {
  /**
   * The id for loading; the form saves under booking._id, so both must mean the same case.
   */
  bookingId: string;
  booking: TheatreBooking;
  canManage: boolean;
}) {
  const [adding, setAdding] = useState(false);
  // Reloads when orders change, and is also what a finished step asks to reload.
  const orders = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getPostOpOrders(bookingId, signal),
    changes: [PARTS.orders],
  });
  // Without canManage there is neither an add button nor a column of actions, and the orders can
  // only be read. The form is mounted when adding starts and unmounted on closing, so its own
  // state doesn't outlive it.
  return (
    <CasePart
      title="Post-Op Orders"
      count={orders.data?.length}
      from={orders}
      failed="The post-op orders could not be loaded."
      empty="No post-op orders yet."
      add={canManage && '+ Add Order'}
      onAdd={() => setAdding(true)}
      form={adding && <OrderForm booking={booking} onClose={() => setAdding(false)} />}
    >
      {rows => (
        <table className="tbd-table">
          <thead>
            <tr>
              <th>Type</th>
              <th>Description</th>
              <th>Status</th>
              {canManage && <th>Actions</th>}
            </tr>
          </thead>
          <tbody>
            {rows.map(order => (
              <tr key={order._id}>
                <td>{POST_OP_ORDER_TYPES.label(order.orderType) || '---'}</td>
                <td>
                  {order.description || '---'} <SyncPendingBadge item={order} />
                </td>
                <td>
                  <POST_OP_ORDER_STATES.Badge of={order.status} />
                </td>
                {canManage && (
                  <td>
                    <StatusActions of={order} actions={STEPS} about={order.description} reload={orders} />
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </CasePart>
  );
}
