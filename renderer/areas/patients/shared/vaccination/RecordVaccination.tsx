/*
 * Shows the form for a vaccine that was given and sends it to the registry. useDraft holds the
 * values, their check and the saving, while the rules themselves come from immunisationRules.
 * Submitting first looks for doubts against earlier immunisations, asks the person about them, and
 * only then lets the draft save; the resulting record goes to onSaved.
 */
import { Select, SimpleGrid, TextInput } from '@mantine/core';
import type { FormEvent, ReactNode } from 'react';
import { type Immunization, registryService } from '#areas/registries/services/registryService';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import {
  checkVaccination,
  doubtsAbout,
  EMPTY_VACCINATION,
  savedVaccination,
  vaccinationBody,
} from './immunisationRules';

interface RecordVaccinationProps {
  patientId: string;
  /** The patient's bar: a vaccine is given to somebody, with their allergies in sight. */
  who: ReactNode;
  dateOfBirth?: string;
  /** Given before; undefined where it could not be read. */
  before: readonly Immunization[] | undefined;
  onClose: () => void;
  onSaved: (record: Immunization) => void;
}

/**
 * The value is what the form holds, the label what is shown.
 */
const ROUTES = [
  { value: 'intramuscular', label: 'Intramuscular' },
  { value: 'subcutaneous', label: 'Subcutaneous' },
  { value: 'intradermal', label: 'Intradermal' },
  { value: 'oral', label: 'Oral' },
  { value: 'intranasal', label: 'Intranasal' },
];

/** Records a vaccine that was given. */
export function RecordVaccination(props: RecordVaccinationProps) {
  const { patientId, who, dateOfBirth, before, onClose, onSaved } = props;
  const draft = useDraft({
    first: EMPTY_VACCINATION,
    // The birth date is no field of the form, so it is handed to the check separately.
    check: form => checkVaccination(form, dateOfBirth),
    wrong: 'Please fill in all required fields.',
    // One body serves twice: it is sent, and savedVaccination gets it together with the answer to
    // form the record for onSaved.
    save: async form => {
      const body = vaccinationBody(patientId, form);
      return savedVaccination(await registryService.recordImmunization(body), body);
    },
    done: 'Vaccination recorded',
    failed: 'Failed to record vaccination. Please try again.',
    onDone: onSaved,
  });
  const { field, values } = draft;
  // preventDefault keeps the browser from sending the form itself and reloading the page; it has
  // to run before the first await, as later it would have no effect.
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    // Worked out anew at each attempt from the current values. An undefined `before` is passed on
    // as it is, so that an unread history is not taken for an empty one.
    const doubts = doubtsAbout(values, before);
    // Without doubts nothing is asked. Several are joined into one message, so two doubts still
    // mean one question.
    const isMeant =
      doubts.length === 0 ||
      (await askPerson({
        title: 'Record this vaccination anyway?',
        message: doubts.join(' '),
        confirmLabel: 'Record it',
        cancelLabel: 'Look again',
      }));
    // After "Look again" nothing is sent, and the form stays open with its values.
    if (isMeant) draft.submit();
  };
  // `submit` must follow the spread, or the draft's own would replace it and the question about
  // doubts would be skipped.
  return (
    <FormDialog
      title="Record vaccination"
      draft={{ ...draft, submit }}
      submit="Save vaccination"
      onClose={onClose}
    >
      {who}
      <SimpleGrid cols={2} my="md">
        <TextInput label="Vaccine" withAsterisk data-autofocus {...field('vaccineName')} />
        <TextInput label="Vaccine code" withAsterisk {...field('vaccineCode')} />
        <TextInput label="Dose" withAsterisk inputMode="numeric" {...field('doseNumber')} />
        <DateInput label="Date given" withAsterisk {...field('administeredDate')} />
        <Select label="Route" withAsterisk data={ROUTES} {...field('route')} />
        <TextInput label="Site" withAsterisk {...field('site')} />
        <TextInput label="Lot number" {...field('lotNumber')} />
        <DateInput label="Expires" {...field('expirationDate')} />
        <DateInput label="Next dose due" {...field('nextDueDate')} />
      </SimpleGrid>
    </FormDialog>
  );
}
