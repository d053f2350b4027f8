/*
 * Sends medicines from a ward back to the pharmacy. A ward has to be chosen first, because the
 * search looks through that ward's stock and the table stays hidden without one. Picks become
 * lines of the draft, where batch, restocking and quantity are filled in, and submitting hands
 * them all to returnOnce as one return.
 */
import { Checkbox, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChosenLines } from './ChosenLines';
import type { WardSupplyModalProps } from './RequestWardSupplyModal';
import { returnOnce } from './returnOnce';
import { WardPicker } from './WardPicker';
import { WardStockSearch } from './WardStockSearch';
import { checkWardLines, type WardSupplyLine, withPicked } from './wardSupplyRules';
import { amountText } from './wardSupplyWords';

interface ReturnForm {
  wardId: string;
  reason: string;
  /**
   * Belong to the ward in wardId. Choosing a ward sets both in a single change, so there is no
   * moment at which the new ward stands beside the old one's lines.
   */
  lines: WardSupplyLine[];
}

export function ReturnStockToPharmacyModal(props: WardSupplyModalProps) {
  const { wardData, preselectedWardId = '', onClose, onSuccess } = props;
  const [first] = useState<ReturnForm>({ wardId: preselectedWardId, reason: '', lines: [] });
  const draft = useDraft({
    first,
    check: checkWardLines,
    // Differs from a request in what it does with gaps: an empty medicineId is sent as null and a
    // missing unit as 'units', while a blank reason or batch number is left out. Text is trimmed
    // here and not while typing, so ' B12 ' stays in the field and goes out as 'B12'.
    save: (form: ReturnForm) =>
      returnOnce(
        {
          wardId: form.wardId,
          wardName: wardData.find(ward => ward.id === form.wardId)?.name,
          ...(form.reason.trim() && { reason: form.reason.trim() }),
          items: form.lines.map(({ of, quantity, batchNumber, restockable }) => ({
            drugCode: of.drugCode,
            medicineName: of.medicineName,
            medicineId: of.medicineId || null,
            quantity: Number(quantity),
            unit: of.unit || 'units',
            restockable,
            ...(batchNumber.trim() && { batchNumber: batchNumber.trim() }),
          })),
        },
        'The return could not be sent. Please try again.',
      ),
    done: 'Returned to the pharmacy',
    // Tells the caller first, so that it can load its figures again, and then closes.
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  const { values, field, change } = draft;
  // Picks begin with an empty quantity and not with 1, so somebody has to say how much really
  // comes back. A quantity above what the ward is known to have is marked: 12 with 10 on the ward
  // adds ', less than this', while 8 or an empty field adds nothing. An unknown stock counts as
  // infinite and is not marked. The mark does not itself stop the sending. Its attribute is
  // undefined and not false when unneeded, because React would write data-less="false" and a style
  // that asks whether the attribute is there would still match.
  return (
    <FormDialog
      title="Return Stock to Pharmacy"
      size={720}
      draft={draft}
      submit="Submit Return"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <WardPicker
          wards={wardData}
          {...field('wardId')}
          // What lies on one ward cannot come back from another.
          onChange={wardId => change({ wardId: asText(wardId), lines: [] })}
        />
        <TextInput
          label="Reason for return"
          placeholder="e.g. Surplus stock, patient discharged"
          {...field('reason')}
        />
      </SimpleGrid>
      {values.wardId ? (
        <WardStockSearch
          label="Search & add medications to return"
          wardId={values.wardId}
          onSelect={picked => change({ lines: withPicked(values.lines, picked, '') })}
        />
      ) : (
        <Text size="sm" c="gray.7" mb="sm">
          Please select a ward first to search available stock
        </Text>
      )}
      {values.wardId && (
        <ChosenLines
          lines={values.lines}
          error={field('lines').error}
          none="Nothing is chosen yet"
          columns={['Medication', 'Batch', 'Restock?', 'Qty']}
          onChange={lines => change({ lines })}
        >
          {({ of, quantity, batchNumber, restockable }, set) => (
            <>
              <td>
                {of.medicineName}
                <small data-less={Number(quantity) > (of.quantity ?? Number.POSITIVE_INFINITY) || undefined}>
                  On the ward: {amountText(of.quantity, of.unit)}
                  {Number(quantity) > (of.quantity ?? Number.POSITIVE_INFINITY) && ', less than this'}
                </small>
              </td>
              <td>
                <TextInput
                  aria-label={`Batch of ${of.medicineName}`}
                  placeholder="Batch"
                  size="xs"
                  w={120}
                  value={batchNumber}
                  onChange={event => set({ batchNumber: event.currentTarget.value })}
                />
              </td>
              <td>
                <Checkbox
                  label="Yes"
                  size="xs"
                  aria-label={`${of.medicineName} can be restocked`}
                  checked={restockable}
                  onChange={event => set({ restockable: event.currentTarget.checked })}
                />
              </td>
            </>
          )}
        </ChosenLines>
      )}
    </FormDialog>
  );
}
