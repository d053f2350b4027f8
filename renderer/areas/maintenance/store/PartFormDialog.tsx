/*
 * Adds a part to the store or changes one with the same form: whether a part is passed decides the
 * title, the fields and the call that saves. The record is turned into plain form values, the
 * draft holds and checks them, and saving turns them back into a body for the server. The amount
 * in store is asked for only with a new part, so changing a part never sends a balance.
 */
import { Select, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import type { StorePart } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { namesWith, toOptions, withKept } from '../shared/choices';
import { useWorkshop } from '../shared/workshop';
import '../maintenance.css';

interface PartFormDialogProps {
  part?: StorePart;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The inputs need a value, so what is not set becomes an empty string, and a missing unit "each".
 * Only null and undefined are replaced: a reorder level of 0 stays 0.
 */
const partForm = (part: StorePart | undefined) => ({
  name: part?.name ?? '',
  trade: part?.trade ?? '',
  unit: part?.unit ?? 'each',
  store: part?.store ?? '',
  supplierId: part?.supplierId ?? '',
  reorderAt: (part?.reorderAt ?? '') as number | '',
  reorderQty: (part?.reorderQty ?? '') as number | '',
  unitCost: (part?.unitCost ?? '') as number | '',
  opening: '' as number | '',
});

/** A part that the store keeps, and when more of it is ordered. */
export function PartFormDialog({ part, reload, onClose }: PartFormDialogProps) {
  const { settings, suppliers, currency } = useWorkshop();
  const draft = useDraft({
    first: partForm(part),
    ...(part && {
      meanwhile: {
        // Reads the whole list and picks this part out of it, in the same shape as the first
        // values; undefined once the part is no longer there.
        read: async () => {
          const now = (await maintenanceService.parts()).find(({ _id }) => _id === part._id);
          return now && partForm(now);
        },
      },
    }),
    check: ({ name }) => (name.trim() ? {} : { name: 'Which part?' }),
    // The opening count is taken out of the fields here, so that an update cannot carry it; only
    // the creation puts it back. Trade, store and supplier go as null when empty, while the number
    // fields go as they are.
    save: ({ opening, trade, store, supplierId, ...fields }) => {
      const body = { ...fields, trade: trade || null, store: store || null, supplierId: supplierId || null };
      return part
        ? maintenanceService.updatePart(part._id, body)
        : maintenanceService.createPart({ ...body, opening });
    },
    done: ({ name }) => `${name || part?.name} saved.`,
    reload,
    onDone: onClose,
  });
  // A trade or supplier that the workshop has dropped is added to its list again, or the select
  // would have no option for the value the part still has. The unit's warning shows while the
  // typed unit differs from the recorded one: with 40 "each" in store, changing to "box" leaves
  // the number 40.
  return (
    <FormDialog
      title={part ? `Change ${part.name}` : 'Add a part'}
      size={720}
      draft={draft}
      submit={part ? 'Save changes' : 'Add part'}
      onClose={onClose}
    >
      <div className="mt-form">
        <div className="mt-row">
          <TextInput label="Part" withAsterisk {...draft.field('name')} />
          <Select
            label="Trade"
            placeholder="Not set"
            clearable
            data={namesWith(settings.trades, part?.trade)}
            {...draft.field('trade')}
          />
          <TextInput
            label="Unit"
            description={
              part && draft.values.unit.trim() !== part.unit
                ? `The ${part.balance} in store are not converted. Count them again, and check the figures below.`
                : undefined
            }
            {...draft.field('unit')}
          />
        </div>
        <div className="mt-row">
          <NumberField label="Reorder when down to" min={0} {...draft.field('reorderAt')} />
          <NumberField label="Usual order quantity" min={0} {...draft.field('reorderQty')} />
          <NumberField label={`Unit cost (${currency})`} min={0} decimals={2} {...draft.field('unitCost')} />
        </div>
        <div className="mt-row">
          <TextInput label="Where it is kept" placeholder="For example, Store A" {...draft.field('store')} />
          <Select
            label="Usual supplier"
            placeholder="None"
            clearable
            searchable
            data={toOptions(
              withKept(suppliers, part && [{ _id: part.supplierId, name: 'No longer in the list' }]),
            )}
            {...draft.field('supplierId')}
          />
          {!part && <NumberField label="In store now" min={0} {...draft.field('opening')} />}
        </div>
      </div>
    </FormDialog>
  );
}
