import { Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import { useWitness } from '#ui/clinical/WitnessDialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { WriteOff } from '../services/stockCalls';
import { StockMedicineSearch } from '../ward-supply/StockMedicineSearch';
import type { StockResult } from '../ward-supply/stockResults';

export const WRITE_OFF_REASONS = vocabulary({
  expired: ['Expired'],
  damaged: ['Damaged or broken', 'warning'],
  temperature: ['Kept too warm or too cold', 'warning'],
  recalled: ['Recalled', 'critical'],
  lost: ['Lost or stolen', 'neutral'],
  other: ['Other', 'neutral'],
});

interface WriteOffForm {
  medicine: StockResult | null;
  batchNumber: string;
  quantity: number | '';
  reason: string;
  unitPrice: number | '';
  notes: string;
}

const check = ({ medicine, quantity, reason }: WriteOffForm): Problems<WriteOffForm> => ({
  ...(!medicine && { medicine: 'Please select a medicine from the search results.' }),
  ...(!(Number(quantity) > 0) && { quantity: 'Quantity must be greater than 0.' }),
  ...(!reason && { reason: 'Reason is required.' }),
});

const bodyOf = (form: WriteOffForm): WriteOff => ({
  medicineId: form.medicine?.medicineId ?? '',
  ...(form.batchNumber.trim() && { batchNumber: form.batchNumber.trim() }),
  quantity: Number(form.quantity),
  reason: form.reason,
  ...(form.unitPrice !== '' && { unitPrice: form.unitPrice }),
  ...(form.notes.trim() && { notes: form.notes.trim() }),
});

/** The batch as it stood there when it was chosen; one without an identifier can't be found again. */
const seenIn = ({ medicine, batchNumber }: WriteOffForm) =>
  medicine?.quantity !== undefined &&
  medicine.batchNumber === batchNumber.trim() &&
  !medicine.key.includes(' ')
    ? { id: medicine.key, quantity: medicine.quantity, search: medicine.drugCode || medicine.medicineName }
    : undefined;

interface WriteOffDialogProps {
  /** What it begins with. */
  batch?: StockResult;
  reason?: string;
  onClose: () => void;
}

/** Takes stock off the shelf that nobody can use; the server says when a second person has to see it. */
export function WriteOffDialog({ batch, reason = '', onClose }: WriteOffDialogProps) {
  const witness = useWitness(pharmacyService.witnessVerify);
  const [first] = useState<WriteOffForm>(() => ({
    medicine: batch ?? null,
    batchNumber: batch?.batchNumber ?? '',
    quantity: batch ? (batch.quantity ?? '') : '',
    reason,
    unitPrice: batch?.unitPrice || '',
    notes: '',
  }));
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first,
    check,
    save: async (form: WriteOffForm) => {
      const body = bodyOf(form);
      const seen = seenIn(form);
      const what = `${body.quantity} ${form.medicine?.medicineName ?? ''}`;
      const textOf = (error: unknown) => pharmacyErrorMessage(error, 'Failed to record write-off.');
      try {
        await pharmacyService.createWriteOff(body, seen);
      } catch (error) {
        if (!/witness/i.test(textOf(error))) throw inOtherWords(error, textOf(error));
        const second = await witness.ask({ action: `Write off ${what}` });
        if (!second) throw new Error('A witness is required. Nothing was written off.');
        // The token goes with this one write, and nowhere else.
        await pharmacyService
          .createWriteOff({ ...body, witnessToken: second.witnessToken })
          .catch((refusal: unknown) => {
            throw inOtherWords(refusal, textOf(refusal));
          });
      }
      return `Written off: ${what}`;
    },
    done: text => text,
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  const held = values.medicine?.quantity;
  return (
    <>
      <FormDialog title="Record write-off" draft={draft} submit="Write off" danger onClose={onClose}>
        <StockMedicineSearch
          label="Medicine and batch"
          required
          mb="sm"
          value={values.medicine}
          error={field('medicine').error}
          onChange={medicine =>
            change({
              medicine,
              batchNumber: medicine?.batchNumber ?? '',
              // All of the former batch is no quantity of this one.
              ...(values.quantity === held && { quantity: '' as const }),
              unitPrice: medicine?.unitPrice ?? '',
            })
          }
        />
        <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
          <TextInput label="Batch number" {...field('batchNumber')} />
          <NumberField
            label="Quantity"
            withAsterisk
            description={held === undefined ? undefined : `${held.toLocaleString('en')} in this batch`}
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            {...field('quantity')}
          />
          <Select
            label="Reason"
            withAsterisk
            placeholder="Choose"
            data={WRITE_OFF_REASONS.options}
            {...field('reason')}
            value={values.reason || null}
          />
          <MoneyInput label="Unit price" {...field('unitPrice')} />
        </SimpleGrid>
        <Textarea label="Notes" rows={2} mb="sm" {...field('notes')} />
        <Text size="xs" c="gray.7" mb="md">
          {asNumber(values.quantity) && values.unitPrice ? 'The loss is kept at this price. ' : ''}
          What is written off leaves the shelf at once. Controlled drugs need a witness.
        </Text>
        {unclear.hint}
      </FormDialog>
      {witness.dialog}
    </>
  );
}
