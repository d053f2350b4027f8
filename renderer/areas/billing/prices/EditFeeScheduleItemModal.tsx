/*
 * Edits an existing fee schedule item through a draft that holds only its editable fields. On
 * saving, a possible gap in the pricing is put to the user first, and then the changes are sent
 * with the earlier values as their base. The draft can also read the item again, reduced to the
 * same fields, so that both sides have the same shape.
 */
import { Checkbox, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type FeeScheduleItem, feeScheduleService } from '../services/feeScheduleService';
import { makeSure } from '../shared/makeSure';
import { FEE_SCHEDULE_CATEGORIES } from '../vocabulary';
import { checkFeeEdit, type FeeEdit, feeEditBody, priceGap } from './feeRules';

/**
 * Service code and category are left out on purpose of the form: they appear in the dialog's
 * subtitle but cannot be edited here.
 */
const feeEditOf = (item: FeeScheduleItem): FeeEdit => {
  const { description, standardPrice, effectiveFrom, effectiveTo, isActive, notes } = item;
  return { description, standardPrice, effectiveFrom, effectiveTo, isActive, notes };
};

interface EditFeeScheduleItemModalProps {
  item: FeeScheduleItem;
  onClose: () => void;
  onSuccess: () => void;
}

export function EditFeeScheduleItemModal({ item, onClose, onSuccess }: EditFeeScheduleItemModalProps) {
  const draft = useDraft<FeeEdit, unknown>({
    first: feeEditOf(item),
    // The original item goes in beside the form, so the check can take account of what was stored
    // before.
    check: form => checkFeeEdit(form, item),
    // `before` is the base that the update body is built against. When the draft supplies none,
    // the item as it was opened serves.
    save: async (form, before = feeEditOf(item)) => {
      const message = priceGap(form, item);
      // Called with undefined when priceGap finds nothing to say. Because it is awaited first, a
      // rejection stops the update from being sent.
      await makeSure(
        message ? { title: 'No price until then?', message, confirmLabel: 'Save anyway' } : undefined,
      );
      return feeScheduleService.updateFeeScheduleItem(item.id, feeEditBody(form, before));
    },
    meanwhile: {
      // Goes through feeEditOf like the first values, so fields that the form does not hold cannot
      // show up as differences.
      read: async () => feeEditOf(await feeScheduleService.getFeeScheduleItem(item.id)),
      parts: [
        { label: 'Standard Price', fields: ['standardPrice'], text: form => formatMoney(form.standardPrice) },
        { label: 'Active', fields: ['isActive'] },
      ],
      onlyClashes: true,
    },
    done: 'Fee schedule item saved',
    failed: 'Failed to update item.',
    onDone: onSuccess,
  });
  const { field } = draft;
  return (
    <FormDialog
      title="Edit Fee Schedule Item"
      sub={[item.serviceCode, FEE_SCHEDULE_CATEGORIES.label(item.category)].filter(Boolean).join(' · ')}
      draft={draft}
      submit="Save Changes"
      onClose={onClose}
    >
      <TextInput label="Description" withAsterisk mb="md" {...field('description')} />
      <MoneyInput label="Standard Price" withAsterisk mb="md" {...field('standardPrice')} />
      <SimpleGrid cols={2} mb="md">
        <DateInput label="Effective From" max="" {...field('effectiveFrom')} />
        <DateInput label="Effective To" max="" {...field('effectiveTo')} />
      </SimpleGrid>
      <Textarea label="Notes" rows={2} mb="md" {...field('notes')} />
      <Checkbox
        label="Active"
        description="Inactive services are not offered on new invoices."
        mb="md"
        {...draft.tick('isActive')}
      />
    </FormDialog>
  );
}
