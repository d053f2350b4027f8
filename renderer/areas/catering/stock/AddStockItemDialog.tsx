/*
 * Collects the details of a new stock item and sends them to the catering service. Name and unit
 * are required; the amounts may stay empty, and each is given its meaning for "empty" when saving.
 * After a save the draft announces the item by name, reloads the stock and closes the dialog.
 */
import { Text, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { NumberField } from '#ui/inputs/NumberField';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';

const SUPPLIES = [
  { value: 'stores', label: 'From stores' },
  { value: 'daily', label: 'Daily delivery' },
];

type Amount = number | '';
/**
 * Keeps "not given" apart from zero: an empty reorder level becomes null, while a typed 0 stays 0.
 */
const orNull = (value: Amount) => (value === '' ? null : value);

/** Adds something that the kitchen keeps. */
export function AddStockItemDialog({
  reload,
  onClose,
}: {
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}) {
  const { settings } = useKitchen();
  const draft = useDraft({
    first: {
      name: '',
      unit: '',
      supply: 'stores',
      supplier: '',
      openingBalance: '' as Amount,
      reorderLevel: '' as Amount,
      unitCost: '' as Amount,
    },
    // Both fields are tested after trimming, so spaces alone do not pass. Each gets its own
    // message, and both can show at once.
    check: ({ name, unit }) => ({
      ...(!name.trim() && { name: 'Enter the item and its unit.' }),
      ...(!unit.trim() && { unit: 'Enter the item and its unit.' }),
    }),
    // An empty opening balance is sent as 0, because a stock card has to start from some number.
    // Reorder level and unit cost may be unknown and are sent as null, as is a supplier of nothing
    // but spaces.
    save: async ({ name, unit, supply, supplier, openingBalance, reorderLevel, unitCost }) => {
      await cateringService.addStockItem({
        name: name.trim(),
        unit: unit.trim(),
        supply,
        supplier: supplier.trim() || null,
        openingBalance: openingBalance || 0,
        reorderLevel: orNull(reorderLevel),
        unitCost: orNull(unitCost),
      });
      // The returned name is what the success message below receives, trimmed as it was saved.
      return name.trim();
    },
    done: name => `${name} added.`,
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Add stock item" size={480} draft={draft} submit="Add item" onClose={onClose}>
      <div className="ml-two">
        <TextInput label="Item" placeholder="For example, brown rice" withAsterisk {...draft.field('name')} />
        <TextInput label="Unit" placeholder="For example, 25 kg bag" withAsterisk {...draft.field('unit')} />
        <NumberField label="Opening balance" min={0} {...draft.field('openingBalance')} />
        <NumberField label="Reorder at" min={0} {...draft.field('reorderLevel')} />
        <NumberField
          label={`Unit cost (${settings.currency})`}
          min={0}
          decimals={2}
          {...draft.field('unitCost')}
        />
        <TextInput label="Usual supplier" {...draft.field('supplier')} />
      </div>
      <div className="ml-fields">
        <div>
          <div className="ml-label">Supply</div>
          <ChoiceChips
            label="Supply"
            size="sm"
            options={SUPPLIES}
            value={draft.values.supply}
            onChange={supply => draft.change({ supply })}
          />
        </div>
        <Text size="sm" c="gray.7">
          Opening balance shows as the first line on its stock card.
        </Text>
      </div>
    </FormDialog>
  );
}
