/*
 * Records that one medicine came back from one ward. The draft holds the ward, the picked stock,
 * the quantity and the reason; check names what is missing, and save makes a return with a single
 * item and hands it to returnOnce. Drug code and batch number are read-only, as they come from the
 * picked stock and change only with it.
 */
import { SimpleGrid, TextInput } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { returnOnce } from './returnOnce';
import { StockMedicineSearch } from './StockMedicineSearch';
import type { StockResult } from './stockResults';
import type { WardFormProps } from './WardLinesForm';
import { WardPicker } from './WardPicker';

interface ReturnForm {
  wardId: string;
  /**
   * The whole search result is kept, because name, drug code and batch number are all taken from
   * it on saving.
   */
  medicine: StockResult | null;
  /**
   * The empty string stands for a field without a number. Number('') is 0, so check turns it away
   * just like a typed 0.
   */
  quantity: number | '';
  reason: string;
}

export function WardReturnModal({ wards, onClose }: WardFormProps) {
  const draft = useDraft({
    first: { wardId: '', medicine: null, quantity: '', reason: '' } as ReturnForm,
    // Each spread adds its key only when its test fails, so a complete form gives an empty object.
    // The quantity is tested as !(x > 0) and not as x <= 0, because NaN would slip through the
    // latter. The reason is not tested and may stay empty.
    check: ({ wardId, medicine, quantity }): Problems<ReturnForm> => ({
      ...(!wardId && { wardId: 'Select a ward first.' }),
      ...(!medicine && { medicine: 'Search for the medicine and choose it.' }),
      ...(!(Number(quantity) > 0) && { quantity: 'Enter a quantity above 0.' }),
    }),
    wrong: 'Ward, medicine name, and quantity are required.',
    // The fallbacks to an empty string are there because the type of medicine still allows null,
    // which check refuses. A picked result without a batch number is sent with an empty one.
    save: ({ wardId, medicine, quantity, reason }: ReturnForm) =>
      returnOnce({
        wardId,
        items: [
          {
            drugCode: medicine?.drugCode ?? '',
            medicineName: medicine?.medicineName ?? '',
            quantity: Number(quantity),
            batchNumber: medicine?.batchNumber ?? '',
            reason: reason.trim(),
          },
        ],
      }),
    done: 'Ward return recorded',
    onDone: onClose,
  });
  const { values, field, change } = draft;
  return (
    <FormDialog title="Record ward return" draft={draft} submit="Record return" onClose={onClose}>
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <WardPicker wards={wards} {...field('wardId')} />
        <NumberField label="Quantity" withAsterisk min={1} decimals={0} {...field('quantity')} />
      </SimpleGrid>
      <StockMedicineSearch
        label="Medicine name"
        required
        mb="sm"
        value={values.medicine}
        error={field('medicine').error}
        onChange={medicine => change({ medicine })}
      />
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <TextInput label="Drug code" readOnly value={asText(values.medicine?.drugCode)} />
        <TextInput label="Batch number" readOnly value={asText(values.medicine?.batchNumber)} />
      </SimpleGrid>
      <TextInput
        label="Reason"
        placeholder="Why is this stock being returned?"
        description="What comes back counts as stock again. Write off what nobody can be given."
        mb="md"
        {...field('reason')}
      />
    </FormDialog>
  );
}
