/*
 * Books one stock movement: a delivery, an issue or an adjustment. The chosen type decides which
 * fields are drawn, while checking, the balance preview and the request body are left to the
 * shared stock rules. Saving sends three things together: the body, a line that describes the
 * movement in words, and what the user could see at that moment. Movements still waiting to be
 * sent feed that last part, because they go out ahead of this one.
 */
import { Alert, Select, TextInput } from '@mantine/core';
import { facilityNow, formatOpsDay } from '#core/display/facilityTime';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import type { CateringStockItem } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { balanceAfter, checkMovement, movementBody, openRequisitions, seenBy, unsentOf } from './stockRules';

interface RecordStockDialogProps {
  items: readonly CateringStockItem[];
  /**
   * Each part may be left out: the type falls back to a delivery, the item to the first in the
   * list, and the requisition to none.
   */
  initial: { type?: string; itemId?: string; requisitionId?: string };
  /**
   * Takes one loader or several, for callers that show more than one list touched by a movement.
   */
  reload: { reload: () => Promise<void> } | readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

const TYPES = [
  { value: 'received', label: 'Received' },
  { value: 'issued', label: 'Issued to kitchen' },
  { value: 'adjusted', label: 'Adjustment' },
];

/** Books goods that came, went to the kitchen, or have to be corrected. */
export function RecordStockDialog({ items, initial, reload, onClose }: RecordStockDialogProps) {
  const { tz, isSupervisor, userName } = useKitchen();
  // Today in the facility's time zone, which may differ from the device's date. It is both the
  // first date filled in and the latest that the field offers.
  const { day } = facilityNow(tz);
  const orders = useLoaded({ load: cateringService.requisitions });
  const unsent = unsentOf(useWaitingWrites(['catering-stock']));
  // The quantity starts empty instead of 0, so that nobody saves a figure they did not enter. The
  // item is an empty string when the list has none.
  const draft = useDraft({
    first: {
      type: initial.type ?? 'received',
      itemId: initial.itemId ?? items[0]?._id ?? '',
      date: day,
      quantity: '' as number | '',
      reference: '',
      reason: '',
      requisitionId: initial.requisitionId ?? '',
    },
    check: checkMovement,
    // The body is built first, since the description takes its type, quantity and date from the
    // body and not from the raw form.
    save: form => {
      const body = movementBody(form);
      const chosen = items.find(({ _id }) => _id === form.itemId);
      const { name = 'an item', unit = '' } = chosen ?? {};
      // An item without a unit leaves two spaces, as in "3  of Rice", and these are drawn together
      // into "3 of Rice".
      const what = `Stock ${body.type}: ${body.quantity} ${unit} of ${name}, ${body.date}`.replace(
        / {2,}/g,
        ' ',
      );
      // If the requisitions have not loaded, an empty list goes in and saving still goes ahead.
      // The supervisor flag matters because a supervisor's waiting adjustment counts in the
      // balance seen, and another user's does not.
      const seen = seenBy(form, chosen, orders.data ?? [], { unsent, isSupervisor });
      return cateringService.recordMovement(body, what, seen);
    },
    // The answer's status decides the wording: a pending movement has been sent but not yet
    // approved.
    done: ({ status }) =>
      status === 'pending' ? 'Adjustment sent to the Catering Supervisor to approve.' : 'Stock recorded.',
    reload,
    onDone: onClose,
  });
  // Changing the type leaves the other values in the draft, so text entered for one type is still
  // there after switching back.
  const { type, itemId } = draft.values;
  // Looked up on each render, so the unit and balance below follow the selection. Without a match
  // there is no balance to show.
  const item = items.find(({ _id }) => _id === itemId);
  return (
    <FormDialog title="Record stock" size={520} draft={draft} submit="Save" onClose={onClose}>
      <div className="ml-fields">
        <div>
          <div className="ml-label">What happened</div>
          <ChoiceChips
            label="What happened"
            size="sm"
            options={TYPES}
            value={type}
            onChange={chosen => draft.change({ type: chosen })}
          />
        </div>
        <Select
          label="Item"
          searchable
          allowDeselect={false}
          data={items.map(({ _id, name, unit }) => ({ value: _id, label: `${name}, ${unit}` }))}
          {...choiceOf(draft, 'itemId')}
        />
        <NumberField
          label={type === 'adjusted' ? 'Quantity (minus to remove)' : 'Quantity'}
          withAsterisk
          {...draft.field('quantity')}
        />
        {type === 'received' && (
          <>
            <TextInput label="Delivery note number" {...draft.field('reference')} />
            <Select
              label="Against requisition"
              data={[
                { value: '', label: 'None' },
                ...openRequisitions(orders.data ?? []).map(({ _id, number, createdAt }) => ({
                  value: _id,
                  label: `${number}, raised ${formatOpsDay(createdAt, tz)}`,
                })),
              ]}
              allowDeselect={false}
              description={orders.error ? 'The requisitions could not be loaded.' : undefined}
              {...draft.field('requisitionId')}
            />
          </>
        )}
        {type === 'issued' && (
          <TextInput
            label="Reference"
            placeholder="For example, kitchen, lunch and dinner"
            {...draft.field('reference')}
          />
        )}
        {type === 'adjusted' && (
          <TextInput
            label="Reason"
            placeholder="For example, spoiled or damaged"
            withAsterisk
            {...draft.field('reason')}
          />
        )}
        <DateInput label="Date" max={day} {...draft.field('date')} />
        <FactList
          facts={[
            ['Recorded by', userName],
            ['Balance after', item && `${balanceAfter(item, draft.values)} × ${item.unit}`],
          ]}
        />
        {type === 'adjusted' && (
          <Alert color="info">
            An adjustment needs a reason and shows on the stock card.
            {!isSupervisor && ' The Catering Supervisor approves it first.'}
          </Alert>
        )}
      </div>
    </FormDialog>
  );
}
