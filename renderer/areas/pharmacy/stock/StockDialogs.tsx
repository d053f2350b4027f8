import { SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { unparted } from '#core/display/measures';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { pharmacyService } from '../services/pharmacyService';
import { checkPackUnits, type PackUnits, packUnitsBody, packUnitsOf } from './packUnits';
import { type StockRow, stockRowName, stockRowOf } from './stockRows';

interface Reloadable {
  reload: () => Promise<void>;
}

/** What every dialog about stock does once it has changed something. */
export interface StockChange {
  reload: readonly Reloadable[];
  onClose: () => void;
}

interface OfRow extends StockChange {
  row: StockRow;
}

const failing =
  (what: string) =>
  (error: unknown): never => {
    throw inOtherWords(error, `${what}: ${apiErrorMessage(error, 'Unknown error')}`);
  };

/** Sets how many there are, after somebody has counted them. */
export function AdjustStockDialog({ row, ...change }: OfRow) {
  const draft = useDraft({
    first: { quantity: row.stock as number | '' },
    check: ({ quantity }) => {
      const number = asNumber(quantity);
      if (number === undefined) return { quantity: 'New quantity must be a valid number.' };
      return number < 0 ? { quantity: 'Quantity cannot be negative.' } : {};
    },
    save: ({ quantity }) =>
      pharmacyService
        .updateStock(
          row.id,
          { quantity: Number(quantity) },
          { quantity: row.stock, search: row.drugCode || row.name },
        )
        .catch(failing('Failed to adjust stock')),
    reload: change.reload,
    done: 'Stock adjusted',
    onDone: change.onClose,
  });
  return (
    <FormDialog
      title="Adjust stock"
      sub={stockRowName(row)}
      size={420}
      draft={draft}
      submit="Save quantity"
      onClose={change.onClose}
    >
      <NumberField
        label="New quantity"
        description={`${row.stock.toLocaleString('en')} when this list was loaded. Enter what lies there now, not the difference.`}
        withAsterisk
        mb="md"
        {...draft.field('quantity')}
      />
    </FormDialog>
  );
}

/** How the medicine is bought and handed out; it holds for all of its batches. */
export function PackUnitsDialog({ row, ...change }: OfRow) {
  const [first] = useState(() => packUnitsOf(row));
  const draft = useDraft({
    first,
    check: units => checkPackUnits(units, first),
    save: async (units: PackUnits, before = first) => {
      if (!row.medicineId)
        throw new Error(
          'This row has no medicine reference, so units cannot be saved. Reload and try again.',
        );
      await pharmacyService.updateMedicineUom(row.medicineId, packUnitsBody(units, before));
    },
    meanwhile: {
      read: async () => {
        const { rows } = await pharmacyService.getStockInventory({
          search: row.drugCode || row.name,
          limit: 100,
        });
        const now = rows.map(stockRowOf).find(({ id }) => id === row.id);
        return now && packUnitsOf(now);
      },
      onlyClashes: true,
    },
    reload: change.reload,
    done: 'Units saved',
    failed: 'Could not save units. Please try again.',
    onDone: change.onClose,
  });
  const { field } = draft;
  return (
    <FormDialog
      title="Pack size & units"
      sub={unparted([row.name, row.strength].filter(Boolean).join(' '))}
      draft={draft}
      submit="Save units"
      onClose={change.onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <NumberField label="Pack size" placeholder="e.g. 100" {...field('packSize')} />
        <NumberField
          label="Conversion factor"
          placeholder="Dispense units in one purchase unit"
          {...field('conversionFactor')}
        />
        <TextInput label="Purchase unit" placeholder="e.g. box" {...field('purchaseUnit')} />
        <TextInput label="Dispense unit" placeholder="e.g. tablet" {...field('dispenseUnit')} />
      </SimpleGrid>
    </FormDialog>
  );
}

export function NewCategoryDialog({ reload, onClose }: { reload: Reloadable; onClose: () => void }) {
  const draft = useDraft({
    first: { name: '' },
    check: ({ name }) => (name.trim() ? {} : { name: 'Category name is required' }),
    save: ({ name }) => pharmacyService.createCategory(name.trim()),
    reload,
    done: 'Category created',
    failed: 'Failed to create category',
    onDone: onClose,
  });
  return (
    <FormDialog title="New category" size={420} draft={draft} submit="Create category" onClose={onClose}>
      <TextInput label="Name" withAsterisk mb="md" {...draft.field('name')} />
    </FormDialog>
  );
}
