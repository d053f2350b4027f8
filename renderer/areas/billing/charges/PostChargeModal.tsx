import { Alert, Button, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { timesMoney } from '#core/kit/cents';
import { formatDay, today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { chargesService } from '../services/chargesService';
import { type BillingPatient, chargeEncounterType } from '../services/facilityPatients';
import { FeeSchedulePicker } from '../shared/FeeSchedulePicker';
import { PatientEncounterPicker } from '../shared/PatientEncounterPicker';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { CHARGE_CATEGORIES, CHARGE_ENCOUNTER_TYPES, CHARGE_PAYER_TYPES } from '../vocabulary';
import { sameService } from './sameService';

const emptyCharge = (patient: BillingPatient | null) => ({
  patient,
  category: 'consultation',
  /** Empty until somebody chooses: it then follows the visit. */
  encounterType: '',
  payerType: 'patient',
  description: '',
  serviceCode: '',
  serviceDate: today(),
  quantity: 1 as number | '',
  unitPrice: '' as number | '',
  notes: '',
});
type ChargeDraft = ReturnType<typeof emptyCharge>;

const NO_VISIT = {
  done: 'Patient has no active encounter.',
  running: 'The active encounter is being looked up. Please try again in a moment.',
  failed: 'The active encounter could not be looked up.',
};

const checkCharge = (
  { patient, description, quantity, unitPrice, serviceDate }: ChargeDraft,
  encounterId: string,
  /** What is known of the visit of now, where the patient's row named none. */
  lookup: keyof typeof NO_VISIT = 'done',
): Problems<ChargeDraft> => ({
  ...(!patient ? { patient: 'Select a patient.' } : !encounterId && { patient: NO_VISIT[lookup] }),
  ...(!description.trim() && { description: 'Enter a description.' }),
  ...(!(Number(quantity) >= 1) && { quantity: 'Enter a quantity of 1 or more.' }),
  ...((unitPrice === '' || unitPrice < 0) && { unitPrice: 'Enter a valid unit price.' }),
  ...(!serviceDate && { serviceDate: 'Select the day of the service.' }),
});

interface PostChargeModalProps {
  /** Whose account is open. */
  patient?: BillingPatient;
  onClose: () => void;
  onSuccess: () => void;
}

/** Charges a service to a patient's visit or stay. */
export function PostChargeModal({ patient: known, onClose, onSuccess }: PostChargeModalProps) {
  const unclear = useUnclearPayment();
  const draft = useDraft<ChargeDraft, unknown>({
    first: emptyCharge(known ?? null),
    check: form => checkCharge(form, encounterId, lookup),
    save: ({ patient, category, payerType, serviceDate, ...form }) => {
      const charge = {
        encounterId,
        encounterType: type,
        patientId: patient?._id ?? '',
        category,
        description: form.description.trim(),
        serviceCode: form.serviceCode.trim() || undefined,
        quantity: Number(form.quantity),
        unitPrice: Number(form.unitPrice),
        serviceDate,
        payerType,
        notes: form.notes.trim() || undefined,
      };
      return chargesService.postCharge(charge, patient?.patientName);
    },
    done: 'Charge posted',
    failed: 'Failed to post charge.',
    onFailed: unclear.onFailed,
    onDone: onSuccess,
  });
  const { values, change, field } = draft;
  const { patient, quantity, unitPrice } = values;
  // The list of patients may be older than a visit that has just begun, and an open account than a move to a ward.
  const active = useLoaded({
    choice: [patient?._id],
    when: patient !== null,
    load: async signal => (await chargesService.getActiveEncounter(patient?._id ?? '', signal)) ?? null,
  });
  const encounterId: string = patient?.encounterId || active.data?.encounterId || '';
  const hasFailed = Boolean(active.error) && !active.data && !patient?.encounterId;
  const present = active.data?.encounterId === encounterId ? undefined : active.data;
  const lookup: keyof typeof NO_VISIT = active.loading ? 'running' : hasFailed ? 'failed' : 'done';
  const type: string =
    values.encounterType ||
    (!present && active.data?.encounterType) ||
    chargeEncounterType(patient?.encounterType) ||
    'outpatient';
  // Operations, results and medicines are charged by themselves.
  const charged = useLoaded({
    choice: [encounterId],
    when: encounterId !== '',
    load: signal => chargesService.listEncounterCharges(encounterId, false, signal),
    changes: ['charge-items'],
  });
  const same = draft.busy ? undefined : sameService(charged.data ?? [], values.description);
  return (
    <FormDialog title="Post Charge" size={640} draft={draft} submit="Post Charge" onClose={onClose}>
      {unclear.hint}
      <PatientEncounterPicker
        label="Patient"
        placeholder="Search patient by name or Velto ID…"
        required
        disabled={known !== undefined}
        mb="md"
        {...field('patient')}
        // What was chosen belongs to the visit of the patient before.
        onChange={chosen => change({ patient: chosen, encounterType: '' })}
      />
      {hasFailed && (
        <Text size="sm" c="red.7" mb="md" role="status">
          {NO_VISIT.failed}{' '}
          <Button variant="subtle" size="compact-xs" loading={active.loading} onClick={active.reload}>
            Try again
          </Button>
        </Text>
      )}
      {patient && present && (
        <Alert color="yellow" mb="md" role="status">
          This goes to an account ({CHARGE_ENCOUNTER_TYPES.label(type)}) beside that of the present visit
          {present.encounterType && ` (${CHARGE_ENCOUNTER_TYPES.label(present.encounterType)})`}.{' '}
          <Button
            variant="subtle"
            size="compact-sm"
            onClick={() => change({ patient: { ...patient, ...present }, encounterType: '' })}
          >
            Charge the present visit
          </Button>
        </Alert>
      )}
      <SimpleGrid cols={3} mb="md">
        <Select
          label="Category"
          allowDeselect={false}
          data={CHARGE_CATEGORIES.options}
          {...field('category')}
        />
        <Select
          label="Encounter Type"
          allowDeselect={false}
          data={CHARGE_ENCOUNTER_TYPES.options}
          {...field('encounterType')}
          value={type}
        />
        <Select
          label="Payer Type"
          allowDeselect={false}
          data={CHARGE_PAYER_TYPES.options}
          {...field('payerType')}
        />
      </SimpleGrid>
      <FeeSchedulePicker
        label="Description"
        required
        placeholder="Service description"
        mb="md"
        category={values.category}
        value={values.description}
        error={field('description').error}
        onTextChange={description => change({ description })}
        onSelect={option =>
          change({
            description: option.description,
            serviceCode: option.doctorId ? '' : option.serviceCode,
            unitPrice: option.standardPrice ?? '',
          })
        }
      />
      <SimpleGrid cols={2} mb="md">
        <TextInput label="Service Code" placeholder="e.g. LAB-001" {...field('serviceCode')} />
        <DateInput label="Service Date" {...field('serviceDate')} />
        <NumberField label="Quantity" {...field('quantity')} />
        <MoneyInput label="Unit Price" withAsterisk {...field('unitPrice')} />
      </SimpleGrid>
      <Text size="sm" c="yellow.8" mih="1lh" role="status">
        {same &&
          `On this account already: ${same.description}, ${formatDay(same.serviceDate)}, ${formatMoney(same.netAmount)}.`}
      </Text>
      <Text size="sm" fw={600} ta="right" mb="sm">
        Net Amount {formatMoney(timesMoney(unitPrice, quantity))}
      </Text>
      <Textarea label="Notes" placeholder="Optional notes" rows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
