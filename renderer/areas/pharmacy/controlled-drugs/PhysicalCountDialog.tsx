/*
 * Takes a physical count of one drug and then shows how it compares with the register. One
 * component shows two dialogs in turn: the form stands until a result is stored, and the result
 * dialog replaces it from then on. Saving sends the count, joins the server's answer with what was
 * entered, and passes that on as the result. Closing either dialog goes to the same onClose.
 */
import { Alert, Button, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { asNumber } from '#core/kit/answers';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import { inWords, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { ControlledDrugPicker } from './ControlledDrugPicker';
import {
  type ControlledDrug,
  type CountResult,
  countResultOf,
  drugLabel,
  isDiscrepant,
} from './registerRules';

/**
 * The quantity may be text or a number because an input can be blank; the check and the save each
 * turn it into a number.
 */
const FIRST = { drug: null as ControlledDrug | null, countedQuantity: '' as string | number, notes: '' };

interface PhysicalCountDialogProps {
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** Compares what lies in the safe with the register. The expected number is shown only afterwards. */
export function PhysicalCountDialog({ reload, onClose }: PhysicalCountDialogProps) {
  const [result, setResult] = useState<CountResult>();
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: FIRST,
    // Zero is a valid count, as the shelf may be empty. The condition is written as a negation so
    // that a missing number, a negative one and NaN are all refused.
    check: ({ drug, countedQuantity }) => {
      const counted = asNumber(countedQuantity);
      return {
        ...(!drug && { drug: 'Select a medicine first.' }),
        ...(!(counted !== undefined && counted >= 0) && {
          countedQuantity: 'Enter a valid counted quantity.',
        }),
      };
    },
    // The drug is taken as present because the check refuses a draft without one. Notes are
    // trimmed and left out of the request if nothing remains.
    save: async ({ drug, countedQuantity, notes }) => {
      const [medicineName, counted] = [drugLabel(drug!), Number(countedQuantity)];
      const count = { medicineId: drug!.id, medicineName, countedQuantity: counted };
      const answer = await pharmacyService
        .createControlledCount({ ...count, ...(notes.trim() && { notes: notes.trim() }) })
        .catch(inWords(pharmacyErrorMessage));
      return countResultOf(answer, medicineName, counted);
    },
    reload,
    done: false,
    onFailed: unclear.onFailed,
    onDone: setResult,
  });
  // Has to stay below the hooks: React needs the same hooks in the same order on each render, also
  // once the result is there.
  if (result) return <CountResultDialog result={result} onClose={onClose} />;
  const { field, values, change } = draft;
  return (
    <FormDialog title="Physical count" size={520} draft={draft} submit="Record count" onClose={onClose}>
      <ControlledDrugPicker
        value={values.drug}
        onChange={drug => change({ drug })}
        error={field('drug').error}
      />
      <NumberField label="Counted quantity" withAsterisk min={0} mb="md" {...field('countedQuantity')} />
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
      {unclear.hint}
    </FormDialog>
  );
}

function CountResultDialog({ result, onClose }: { result: CountResult; onClose: () => void }) {
  // The default of 0 covers an answer without a discrepancy. Whether there was anything to compare
  // is decided by expected alone: undefined leads to the plain text, while an expected 0 is a real
  // balance and leads to the coloured alert. A discrepancy of 3 is shown as "+3", one of -2 as
  // "-2".
  const { medicineName, counted, expected, discrepancy = 0 } = result;
  return (
    <Dialog
      title="Physical count"
      size={520}
      onClose={onClose}
      foot={<Button onClick={onClose}>Close</Button>}
    >
      <FactList
        facts={[
          ['Medicine', medicineName, true],
          ['Counted', counted.toLocaleString('en')],
          ['Expected balance', expected?.toLocaleString('en') ?? '—'],
        ]}
      />
      {expected === undefined ? (
        <Text size="sm" my="md">
          No prior register entries exist for this drug yet, so there is nothing to compare this count
          against. It has been recorded as the starting balance — record a receipt or supply entry to begin
          tracking this drug's running balance.
        </Text>
      ) : (
        <Alert role="status" color={isDiscrepant(result) ? 'red' : 'green'} my="md">
          <b>
            Discrepancy: {discrepancy > 0 && '+'}
            {discrepancy.toLocaleString('en')}
          </b>
          <br />
          {isDiscrepant(result)
            ? 'An investigation has been auto-opened for this discrepancy.'
            : 'Physical count matches the register — no discrepancy.'}
        </Alert>
      )}
    </Dialog>
  );
}
