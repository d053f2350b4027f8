/*
 * A dialog that collects the details of one given vaccine and sends them to the registry service.
 * All inputs share one form object that starts as EMPTY_VACCINATION, and the field helper ties an
 * input to its entry there. Submitting runs the save only if missingFields finds nothing. The
 * saved record then goes to the parent through onSaved, while a failed save shows its message
 * above the inputs.
 */
import { Button, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { today } from '#core/kit/dates';
import { type Immunization, registryService } from '#services/registries/services/registryService';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { DateInput } from '#ui/inputs/DateInput';
import {
  EMPTY_VACCINATION,
  missingFields,
  savedVaccination,
  type VaccinationField,
  type VaccinationForm,
  vaccinationBody,
} from './immunisationRules';

interface RecordVaccinationProps {
  patientId: string;
  patientName: string;
  onClose: () => void;
  onSaved: (record: Immunization) => void;
}

const ROUTES = [
  { value: 'intramuscular', label: 'Intramuscular' },
  { value: 'subcutaneous', label: 'Subcutaneous' },
  { value: 'intradermal', label: 'Intradermal' },
  { value: 'oral', label: 'Oral' },
  { value: 'intranasal', label: 'Intranasal' },
];

/**
 * The body is built once and used twice: it is sent, and savedVaccination gets it again beside the
 * server's answer to make the record that is returned.
 */
async function recordChartImmunisation(patientId: string, form: VaccinationForm): Promise<Immunization> {
  const body = vaccinationBody(patientId, form);
  return savedVaccination(await registryService.recordImmunization(body), body);
}

/** Records a vaccine that was given. */
export function RecordVaccination({ patientId, patientName, onClose, onSaved }: RecordVaccinationProps) {
  const [form, setForm] = useState(EMPTY_VACCINATION);
  const [isChecked, setIsChecked] = useState(false);
  // Nothing is marked before the first submit. From then on the list is worked out at each render,
  // so a mark goes as soon as its field is no longer missing.
  const missing = isChecked ? missingFields(form) : [];
  const save = useAction(() => recordChartImmunisation(patientId, form), {
    failed: 'Failed to record vaccination. Please try again.',
    onDone: onSaved,
  });
  // Building on the state before keeps two quick changes from overwriting each other. Each change
  // also makes a new object, and that is how the dialog's unsaved check, a comparison by identity,
  // notices an edit.
  const set = (field: VaccinationField, value: string) => setForm(before => ({ ...before, [field]: value }));
  // The required flag only draws the asterisk; what blocks a save is decided by missingFields, so
  // the two must be kept in step.
  const field = (name: VaccinationField, label: string, required = true) => ({
    label,
    withAsterisk: required,
    value: form[name],
    error: missing.includes(name) && 'Please fill this in',
    onChange: (event: { target: { value: string } }) => set(name, event.target.value),
  });
  const submit = () => {
    setIsChecked(true);
    // Asks missingFields again because the list above still belongs to this render: on the first
    // submit it is empty even when no field is filled.
    if (missingFields(form).length === 0) void save.run();
  };
  // Missing fields hide an older save error. Their message has no close button, since clearError
  // only clears the error of the save.
  const problem = { error: missing.length > 0 ? 'Please fill in all required fields.' : save.error };
  return (
    <Dialog
      title="Record vaccination"
      sub={patientName}
      onClose={onClose}
      onSubmit={submit}
      unsaved={form !== EMPTY_VACCINATION}
      busy={save.busy}
      foot={
        <Button type="submit" loading={save.busy}>
          Save vaccination
        </Button>
      }
    >
      <ActionError of={{ ...problem, clearError: save.clearError }} withCloseButton={missing.length === 0} />
      <SimpleGrid cols={2}>
        <TextInput {...field('vaccineName', 'Vaccine')} data-autofocus />
        <TextInput {...field('vaccineCode', 'Vaccine code')} />
        <TextInput {...field('doseNumber', 'Dose')} inputMode="numeric" />
        <DateInput {...field('administeredDate', 'Date given')} max={today()} />
        <Select
          label="Route"
          withAsterisk
          data={ROUTES}
          value={form.route || null}
          error={field('route', '').error}
          onChange={value => set('route', value ?? '')}
        />
        <TextInput {...field('site', 'Site')} />
        <TextInput {...field('lotNumber', 'Lot number', false)} />
        <DateInput {...field('expirationDate', 'Expires', false)} />
        <DateInput {...field('nextDueDate', 'Next dose due', false)} />
      </SimpleGrid>
    </Dialog>
  );
}
