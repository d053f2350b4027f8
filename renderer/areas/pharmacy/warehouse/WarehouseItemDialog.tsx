/*
 * Adds a warehouse stock item or edits a known one, depending on whether an item is given. The
 * item becomes form values once, useDraft holds what is typed, and saving turns the values back
 * into a request body. For a known item that body has only the differences, so the starting values
 * must stay as they were when the dialog opened.
 */
import { Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useUnclear } from '#ui/data/useUnclear';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { type WarehouseStockItem, warehouseService } from '../services/warehouseService';
import {
  checkWarehouseItem,
  strengthUnitsFor,
  WAREHOUSE_STOCK_CATEGORIES,
  type WarehouseItemForm,
  warehouseItemBody,
  warehouseItemFormOf,
} from './warehouseItemForm';

interface WarehouseItemDialogProps {
  /** To edit; without it a new one is added. */
  item?: WarehouseStockItem;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export function WarehouseItemDialog({ item, reload, onClose }: WarehouseItemDialogProps) {
  // Worked out on the first render only. A reload may hand in a newer item, but the changes are
  // still measured against what the dialog opened with.
  const [first] = useState(() => warehouseItemFormOf(item));
  const unclear = useUnclear();
  const draft = useDraft({
    first,
    check: checkWarehouseItem,
    // The changes are measured against `before`; where the caller gives none, the values from
    // opening stand in.
    save: async (form: WarehouseItemForm, before = first) => {
      // Without an item the second argument is undefined, and the body then takes every field that
      // was filled in. With one, a quantity changed from 10 to 12 gives just { quantity: 12 }.
      const body = warehouseItemBody(form, item && before);
      // An edit that changed nothing ends here as a success, with no request sent.
      if (item && Object.keys(body).length === 0) return;
      const saving = item
        ? warehouseService.updateWarehouseStock(item.id, body)
        : warehouseService.addWarehouseStock(body);
      await saving.catch(inPharmacyWords());
    },
    meanwhile: item && {
      // Reads the item again by searching for its name as it was when the dialog got it. The
      // result is undefined if the item is not among the rows returned, 100 at most.
      read: async () => {
        const { rows } = await warehouseService.getWarehouseStock({
          search: item.medicationName,
          limit: 100,
        });
        // Several batches can share one medicine name, so the id decides.
        const now = rows.find(({ id }) => id === item.id);
        return now && warehouseItemFormOf(now);
      },
      parts: [{ label: 'Strength', fields: ['strengthValue', 'strengthUnit', 'strengthText'] }],
      onlyClashes: true,
    },
    reload,
    done: item ? 'Warehouse stock updated' : 'Added to the warehouse',
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  // The strength number calls `change` itself because it sets two fields at once. Entering 40
  // clears a printed "20/120 mg", and emptying the number again brings the printed text back from
  // `first`.
  const { values, field, change } = draft;
  return (
    <FormDialog
      title={item ? 'Edit warehouse stock' : 'Add warehouse stock'}
      size={680}
      draft={draft}
      submit={item ? 'Save changes' : 'Add stock'}
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} verticalSpacing="sm" mb="sm">
        <TextInput label="Medicine" withAsterisk {...field('medicationName')} />
        <div>
          <SimpleGrid cols={2} spacing="xs">
            <NumberField
              label="Strength"
              min={0}
              {...field('strengthValue')}
              onChange={strengthValue =>
                change({ strengthValue, strengthText: strengthValue === '' ? first.strengthText : '' })
              }
            />
            <Select
              label="Unit"
              allowDeselect={false}
              data={strengthUnitsFor(first.strengthUnit)}
              {...field('strengthUnit')}
            />
          </SimpleGrid>
          {values.strengthText && (
            <Text size="xs" c="gray.7" mt={4}>
              Kept as printed: <b>{values.strengthText}</b>
            </Text>
          )}
        </div>
        <Select
          label="Category"
          placeholder="Choose"
          clearable
          data={[...WAREHOUSE_STOCK_CATEGORIES]}
          {...field('category')}
          value={values.category || null}
        />
        <NumberField label="Quantity" withAsterisk min={0} decimals={0} {...field('quantity')} />
        <TextInput label="Batch number" {...field('batchNumber')} />
        <DateInput label="Expiry date" required max="" {...field('expiryDate')} />
        <MoneyInput label="Cost, each" {...field('costPrice')} />
        <MoneyInput label="Selling price, each" {...field('sellingPrice')} />
        <TextInput label="Manufacturer" {...field('manufacturer')} />
        <NumberField label="Reorder level" min={0} decimals={0} {...field('reorderLevel')} />
      </SimpleGrid>
      <Textarea label="Remarks" rows={2} mb="md" {...field('remarks')} />
      {unclear.hint}
    </FormDialog>
  );
}
