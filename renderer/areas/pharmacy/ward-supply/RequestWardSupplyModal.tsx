/*
 * Lets a ward ask the pharmacy for medicines. A pick in the search becomes a line of the draft,
 * the table of chosen lines edits it, and submitting turns the draft into a requisition. All
 * fields live in the one draft, so the search, the table and the count at the bottom work on the
 * same lines.
 */
import { Select, SimpleGrid, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { SuppliedWard } from '../services/wardSupplyCalls';
import { ChosenLines } from './ChosenLines';
import type { StockResult } from './stockResults';
import { WardPicker } from './WardPicker';
import { WardStockSearch } from './WardStockSearch';
import { checkWardLines, type WardSupplyLine, withPicked } from './wardSupplyRules';
import { amountText, itemsText, WARD_URGENCIES } from './wardSupplyWords';

/**
 * Also the props of the dialog for returns, so a change here reaches both.
 */
export interface WardSupplyModalProps {
  wardData: readonly SuppliedWard[];
  /**
   * Without it the form starts with an empty wardId, which means that no ward is chosen.
   */
  preselectedWardId?: string;
  onClose: () => void;
  onSuccess?: () => void;
}

interface RequestForm {
  wardId: string;
  urgency: string;
  /**
   * Each line keeps the picked search result under of, beside the quantity that is wanted. The
   * available amount shown in the table is that of the moment of the search.
   */
  lines: WardSupplyLine[];
  notes: string;
}

export function RequestWardSupplyModal(props: WardSupplyModalProps) {
  const { wardData, preselectedWardId = '', onClose, onSuccess } = props;
  const [first] = useState<RequestForm>({
    wardId: preselectedWardId,
    urgency: 'routine',
    lines: [],
    notes: '',
  });
  const draft = useDraft({
    first,
    check: checkWardLines,
    // Turns the form into the call. The ward's name is looked up by its id and is undefined if
    // wardData has no such ward. Notes of nothing but spaces are left out, as are an empty
    // medicineId and unit. A quantity that was emptied in the table is '', and Number makes 0 of
    // that without failing, so it is for the check to catch blanks.
    save: (form: RequestForm) =>
      pharmacyService
        .createWardRequisition({
          wardId: form.wardId,
          wardName: wardData.find(ward => ward.id === form.wardId)?.name,
          urgency: form.urgency,
          submit: true,
          ...(form.notes.trim() && { notes: form.notes.trim() }),
          items: form.lines.map(({ of, quantity }) => ({
            ...(of.medicineId && { medicineId: of.medicineId }),
            drugCode: of.drugCode,
            medicineName: of.medicineName,
            quantityRequested: Number(quantity),
            ...(of.unit && { unit: of.unit }),
          })),
        })
        .catch(inPharmacyWords('The request could not be sent. Please try again.')),
    done: 'Supplies requested from the pharmacy',
    // The caller hears of the success before the dialog is closed; onSuccess may be missing,
    // onClose may not.
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  const { values, field, change } = draft;
  // A picked medicine starts with a quantity of 1, so a request can be sent without typing a
  // number. The new lines are built from those of the present drawing and replace them as a whole.
  const add = (picked: StockResult) => change({ lines: withPicked(values.lines, picked, 1) });
  return (
    <FormDialog
      title="Request Ward Supply"
      sub="Search and select medications from pharmacy stock"
      size={720}
      draft={draft}
      submit="Submit Request"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <WardPicker wards={wardData} {...field('wardId')} />
        <Select label="Urgency" allowDeselect={false} data={WARD_URGENCIES.options} {...field('urgency')} />
      </SimpleGrid>
      <WardStockSearch label="Add Medications" onSelect={add} />
      <ChosenLines
        lines={values.lines}
        error={field('lines').error}
        none="Search and select medications from the pharmacy stock above"
        columns={['Medicine', 'Drug Code', 'Quantity']}
        onChange={lines => change({ lines })}
      >
        {({ of }) => (
          <>
            <td>
              {of.medicineName}
              <small>Available: {amountText(of.quantity, of.unit)}</small>
            </td>
            <td>{of.drugCode || '—'}</td>
          </>
        )}
      </ChosenLines>
      <Textarea
        label="Notes (optional)"
        placeholder="Additional notes for the pharmacy..."
        rows={2}
        mb="xs"
        {...field('notes')}
      />
      <Text size="sm" c="gray.7" mb="sm">
        {itemsText(values.lines.length)} selected
      </Text>
    </FormDialog>
  );
}
