/*
 * Records one movement of a part: received, gone out or corrected after a count. The chosen type
 * steers the form, from whether a minus is accepted to the quantity's label and whether the notice
 * about an order on its way appears. Saving sends the movement together with a short text naming
 * it and the balance this computer reckons with before it.
 */
import { Alert, Select, TextInput } from '@mantine/core';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import type { StorePart } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { useWorkshop } from '../shared/workshop';
import { STOCK_MOVEMENT_TYPES } from '../vocabulary';
import { waitingOf } from './storeRules';
import '../maintenance.css';

interface StockMovementDialogProps {
  parts: readonly StorePart[];
  /**
   * Chosen when the dialog opens; another can still be picked.
   */
  part?: StorePart;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** What came in, went out, or was counted. */
export function StockMovementDialog({ parts, part: first, reload, onClose }: StockMovementDialogProps) {
  const { isSupervisor } = useWorkshop();
  // Count corrections are offered to supervisors only.
  const types = STOCK_MOVEMENT_TYPES.options.filter(({ value }) => isSupervisor || value !== 'adjusted');
  const waiting = useWaitingWrites(['maintenance-store']);
  const draft = useDraft({
    first: { partId: first?._id ?? '', type: 'received', quantity: '' as number | '', reference: '' },
    // An empty quantity and 0 both count as missing. A quantity of -4 passes that test, then is
    // refused for a receipt but accepted for "adjusted".
    check: ({ partId, type, quantity }) => ({
      ...(!partId && { partId: 'Which part?' }),
      ...(!quantity && { quantity: 'How many?' }),
      ...(Number(quantity) < 0 &&
        type !== 'adjusted' && { quantity: 'Only a count correction takes a minus.' }),
    }),
    // The last argument adds what still waits to the recorded balance: 12 in store with -3 waiting
    // gives 9. It is undefined when the part is not in the list, and an empty reference goes as
    // null.
    save: ({ partId, type, quantity, reference }) => {
      const part = parts.find(({ _id }) => _id === partId);
      return maintenanceService.move(
        { partId, type, quantity: Number(quantity), reference: reference || null },
        `${part?.name ?? 'Part'}: ${type} ${quantity}`,
        part && part.balance + waitingOf(waiting, partId),
      );
    },
    done: 'Saved.',
    reload,
    onDone: onClose,
  });
  const { type, partId } = draft.values;
  const onOrder = parts.find(({ _id }) => _id === partId)?.onOrder;
  // Goods received on a purchase enter the store there, so entering them here as well would count
  // them twice. A part without an order falls back to an empty status, which matches neither.
  const isComing = type === 'received' && ['ordered', 'part_received'].includes(onOrder?.status ?? '');
  // A correction is entered as the difference, not as the new total: with 12 recorded and 10
  // counted, it is -2. That is why the lower limit of 0 is lifted for it.
  const isCount = type === 'adjusted';
  return (
    <FormDialog title="Parts store movement" draft={draft} submit="Save" onClose={onClose}>
      <div className="mt-form">
        <Select
          label="Part"
          withAsterisk
          placeholder="Choose"
          searchable
          data={parts.map(({ _id, name, balance, unit }) => ({
            value: _id,
            label: `${name} (${balance} ${unit})`,
          }))}
          {...draft.field('partId')}
        />
        <div className="mt-row">
          <Select label="What happened" allowDeselect={false} data={types} {...draft.field('type')} />
          <NumberField
            label={isCount ? 'Change (use minus to take off)' : 'Quantity'}
            withAsterisk
            min={isCount ? undefined : 0}
            {...draft.field('quantity')}
          />
        </div>
        {isComing && (
          <Alert color="warning">
            Goods of {onOrder?.number} come into the store by "Record goods received" there. Enter here only
            what came besides, or it counts twice.
          </Alert>
        )}
        <TextInput
          label="Reference"
          placeholder={type === 'received' ? 'Delivery note or PR number' : 'Job or reason'}
          {...draft.field('reference')}
        />
        <p className="mt-quiet">
          Parts used on a job are taken off when the job is completed, so you do not need to issue them here.
        </p>
      </div>
    </FormDialog>
  );
}
