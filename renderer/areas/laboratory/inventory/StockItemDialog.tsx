/*
 * Adds a stock item or corrects an existing one in the same form; whether `row` is given decides
 * between the two. The form lives in a draft that checks it, saves it, reloads the stock and then
 * closes the dialog or goes on to the next item. For an edit the draft can also read the item
 * again, so that changes made by somebody else meanwhile are noticed. A newly entered day that is
 * already past has to be confirmed before anything is sent.
 */
import { Button, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useRef } from 'react';
import { formatDay, isOverdue } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { labInventoryService } from '../services/labInventoryService';
import { worded } from '../shared/requests/worded';
import {
  checkStockEdit,
  checkStockForm,
  formOf,
  type LabInventoryRow,
  newItemOf,
  STOCK_CATEGORIES,
  type StockForm,
  stockChanges,
  toLabInventoryRow,
} from './inventoryRules';

interface StockItemDialogProps {
  /** The item that is edited; without it a new one is added. */
  row?: LabInventoryRow;
  /**
   * The id of each department with its name; the form keeps only the id.
   */
  departments: { value: string; label: string }[];
  /**
   * Whatever shows the stock; all that is needed of it is that it can be reloaded.
   */
  stock: { reload: () => Promise<void> };
  onClose: () => void;
  /** The next item, after one was added. */
  onAgain?: () => void;
}

/**
 * Number and price start as empty text and not as zero, so a field that nobody filled in can be
 * told from a counted zero.
 */
const EMPTY: StockForm = {
  inventoryName: '',
  category: 'Equipment',
  departmentId: '',
  expiryDate: '',
  stock: '',
  price: '',
};

/** Adds an item to the stock, or corrects one. */
export function StockItemDialog({ row, departments, stock, onClose, onAgain }: StockItemDialogProps) {
  // Remembers which of the two save buttons was pressed until `onDone` runs. A ref is enough,
  // because nothing on the screen depends on it.
  const goesOn = useRef(false);
  const prompt = usePrompt();
  const draft = useDraft({
    first: row ? formOf(row) : EMPTY,
    check: row ? checkStockEdit : checkStockForm,
    // Two people count the same shelf: nobody's count replaces another one unseen.
    meanwhile: row && {
      // The fresh item takes the same way through `toLabInventoryRow` and `formOf` as the first
      // one, so both forms can be compared field by field.
      read: async () => formOf(toLabInventoryRow(await labInventoryService.getLabInventoryItem(row.id))),
      parts: [
        { label: 'In stock', fields: ['stock'] },
        { label: 'Price for one', fields: ['price'] },
        { label: 'Expires on', fields: ['expiryDate'] },
        {
          label: 'Department',
          fields: ['departmentId'],
          // The form holds an id, which would mean nothing to a reader, so the name is given;
          // without a match it is empty.
          text: ({ departmentId }) => departments.find(({ value }) => value === departmentId)?.label ?? '',
        },
      ],
      onlyClashes: true,
    },
    // `before` is the state against which changes are worked out. If none is handed in, it is the
    // form as the dialog was opened.
    async save(form, before = row ? formOf(row) : form) {
      // Only a changed day is questioned. Somebody who corrects the count of an item that expired
      // long ago is not asked again, while a new item is compared with an empty day.
      const isNewDay = form.expiryDate !== (row?._rawExpiryDate ?? '');
      if (isNewDay && isOverdue(form.expiryDate)) {
        const isMeant = await prompt.confirm({
          title: `${form.inventoryName.trim()} has expired already?`,
          message: `${formatDay(form.expiryDate)} is past. Nothing that has expired may be used at the bench.`,
          confirmLabel: 'Save it as expired',
          cancelLabel: 'Correct the day',
          danger: true,
        });
        // Throwing leaves `save` before either service is called, so the draft does not end as
        // done and the entries can be corrected.
        if (!isMeant) throw new Error('Nothing was saved. Correct the day on which it expires.');
      }
      // An edit sends what `stockChanges` finds between `before` and the form, while a new item is
      // sent whole.
      return row
        ? worded(
            'Failed to update stock item',
            labInventoryService.updateLabInventoryItem(row.id, stockChanges(before, form)),
          )
        : worded('Failed to add stock item', labInventoryService.createLabInventoryItem(newItemOf(form)));
    },
    reload: stock,
    done: row ? `${row.name} updated` : 'Stock item added',
    // Without `onAgain`, as when editing, the dialog closes whichever button was used.
    onDone: () => (goesOn.current && onAgain ? onAgain() : onClose()),
  });
  // An item may carry a category that is not among the usual ones. It is offered as an extra
  // choice, or the field could not show what the item has. "N/A" is left out of the choices
  // further below, since it names no category.
  const categories = row && !STOCK_CATEGORIES.includes(row.category) ? [row.category] : [];
  // The department's `value` stands after the spread field on purpose: Mantine's Select takes null
  // for "nothing chosen", whereas the form keeps an empty text.
  return (
    <Dialog
      title={row ? 'Edit stock item' : 'Add stock item'}
      sub={row && [row.name, row.batch].join(' · ')}
      onClose={onClose}
      onSubmit={draft.submit}
      onLeave={draft.leave}
      busy={draft.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={draft.busy}>
            Cancel
          </Button>
          {onAgain && (
            <Button
              type="submit"
              variant="default"
              disabled={draft.busy}
              onClick={() => {
                // The click is handled before the form is submitted, so the mark is set by the
                // time the save ends.
                goesOn.current = true;
              }}
            >
              Save and add another
            </Button>
          )}
          <Button
            type="submit"
            loading={draft.busy}
            onClick={() => {
              // Has to be reset here: an earlier try with the other button may have failed and
              // left the mark set, and the dialog would then go on instead of closing.
              goesOn.current = false;
            }}
          >
            {row ? 'Save changes' : 'Save item'}
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      <TextInput
        label="Inventory Name"
        withAsterisk
        data-autofocus
        mb="sm"
        {...draft.field('inventoryName')}
      />
      <SimpleGrid cols={2} spacing="sm">
        <Select
          label="Category"
          allowDeselect={false}
          data={[...categories.filter(each => each !== 'N/A'), ...STOCK_CATEGORIES]}
          {...draft.field('category')}
        />
        <Select
          label="Department"
          placeholder="All departments"
          clearable
          data={departments}
          {...draft.field('departmentId')}
          value={draft.values.departmentId || null}
        />
        <NumberField label="In stock" min={0} decimals={0} {...draft.field('stock')} />
        <MoneyInput label="Price for one" {...draft.field('price')} />
        <DateInput
          label="Expires on"
          description="Leave it empty where nothing expires."
          max=""
          {...draft.field('expiryDate')}
        />
      </SimpleGrid>
    </Dialog>
  );
}
