import { SimpleGrid, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { withDoctorTitle } from '#core/display/names';
import { today } from '#core/kit/dates';
import { getTaxRate } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import type { BillingDoctorEntry } from '../services/billingDoctors';
import { estimatesService } from '../services/estimatesService';
import type { BillingPatient } from '../services/facilityPatients';
import { billTotals, emptyLine, filledLines, lineProblem, withConsultation } from '../shared/billLines';
import { DoctorFeePicker } from '../shared/DoctorFeePicker';
import { BillTotals, LineEditor } from '../shared/LineEditor';
import { PatientEncounterPicker } from '../shared/PatientEncounterPicker';

const emptyEstimate = () => ({
  patient: null as BillingPatient | null,
  doctor: null as BillingDoctorEntry | null,
  lineItems: [emptyLine('consultation')],
  discountPercentage: '' as number | '',
  taxPercentage: (getTaxRate() || '') as number | '',
  validUntil: '',
  notes: '',
});
type EstimateDraft = ReturnType<typeof emptyEstimate>;

function checkEstimate({ patient, lineItems, validUntil }: EstimateDraft): Problems<EstimateDraft> {
  const lines = filledLines(lineItems).length === 0 ? 'Add at least one line item.' : lineProblem(lineItems);
  return {
    ...(!patient && { patient: 'Select a patient.' }),
    ...(lines && { lineItems: lines }),
    ...(validUntil !== '' &&
      validUntil < today() && { validUntil: 'Valid Until must be today or a future date.' }),
  };
}

interface CreateEstimateModalProps {
  onClose: () => void;
  onSuccess: () => void;
}

/** Says beforehand what a treatment will cost. */
export function CreateEstimateModal({ onClose, onSuccess }: CreateEstimateModalProps) {
  const [first] = useState(emptyEstimate);
  const draft = useDraft({
    first,
    check: checkEstimate,
    save: ({ patient, lineItems, discountPercentage, taxPercentage, validUntil, notes }) =>
      estimatesService.createEstimate({
        patientId: patient?._id ?? '',
        patientName: patient?.patientName ?? '',
        lineItems: filledLines(lineItems).map(({ category, description, quantity, unitPrice }) => ({
          category: category || 'other',
          description: description.trim(),
          quantity: quantity || 1,
          unitPrice: unitPrice || 0,
        })),
        discountPercentage: discountPercentage || 0,
        taxPercentage: taxPercentage || 0,
        validUntil: validUntil || undefined,
        notes: notes.trim() || undefined,
      }),
    done: 'Estimate created.',
    failed: 'Failed to create estimate.',
    onDone: onSuccess,
  });
  const { values, change, field } = draft;
  const chooseDoctor = (doctor: BillingDoctorEntry | null) => {
    if (doctor && doctor.consultationFee === undefined)
      Toast.info(
        `Consultation fee is not fixed for ${withDoctorTitle(doctor.name)} — enter the price manually.`,
      );
    change({ doctor, lineItems: withConsultation(values.lineItems, doctor) });
  };
  const percentage = (name: 'discountPercentage' | 'taxPercentage', label: string) => (
    <NumberField label={label} unit="%" min={0} max={100} {...field(name)} />
  );
  return (
    <FormDialog title="New Estimate" size={920} draft={draft} submit="Create Estimate" onClose={onClose}>
      <SimpleGrid cols={2} mb="md">
        <PatientEncounterPicker label="Patient" required {...field('patient')} />
        <DoctorFeePicker label="Doctor" {...field('doctor')} onChange={chooseDoctor} />
      </SimpleGrid>
      <LineEditor
        lines={values.lineItems}
        onChange={lineItems => change({ lineItems })}
        doctor={values.doctor}
        error={field('lineItems').error}
      />
      <SimpleGrid cols={4} my="md">
        {percentage('discountPercentage', 'Discount')}
        {percentage('taxPercentage', 'Tax')}
        <DateInput label="Valid Until" max="" min={today()} {...field('validUntil')} />
      </SimpleGrid>
      <SimpleGrid cols={2} mb="md">
        <Textarea label="Notes" rows={3} {...field('notes')} />
        <div>
          <BillTotals
            totals={billTotals(values.lineItems, values.discountPercentage, values.taxPercentage)}
          />
          <Text size="xs" c="dimmed" ta="right" mt={4}>
            An estimate is not a bill.
          </Text>
        </div>
      </SimpleGrid>
    </FormDialog>
  );
}
