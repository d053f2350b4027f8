/*
 * Records a planned dose as already given by another clinic, using the family's card. The person
 * enters only the day, the place and perhaps a lot; vaccine, dose number, route and site are taken
 * over from the planned dose. After saving, the parent is told before the dialog closes.
 */
import { TextInput } from '@mantine/core';
import { dateOnly } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { dayToSend } from '../services/doseStatus';
import type { PlannedDose } from '../services/plannedDose';
import { registryService } from '../services/registryService';
import { doseName } from './giveRules';

interface FromCardDialogProps {
  dose: PlannedDose;
  patientId: string;
  childName: string;
  /** "2025-10-19", where it is known. */
  bornOn: string;
  onClose: () => void;
  onDone: () => void;
}

/** A dose that another clinic gave, copied from the family's card: cards have a day, and often no lot. */
export function FromCardDialog({ dose, patientId, childName, bornOn, onClose, onDone }: FromCardDialogProps) {
  const { vaccineName, doseNumber, route, site } = dose;
  const draft = useDraft({
    first: { givenOn: '', place: '', lotNumber: '' },
    // The second rule applies only once a day is entered, so the two messages for that field never
    // compete. For a child born on 2025-10-19, a dose on 2025-10-18 is turned down, while one on
    // the day of birth passes, as BCG or hepatitis B may be given then.
    check: ({ givenOn, place }) => ({
      ...(!givenOn && { givenOn: 'When was it given?' }),
      ...(givenOn && givenOn < dateOnly(bornOn) && { givenOn: 'This is before the birth' }),
      ...(!place.trim() && { place: 'Where was it given?' }),
    }),
    // The place fills the name of the giver, trimmed. A blank lot is left out entirely instead of
    // being sent as an empty string.
    save: ({ givenOn, place, lotNumber }) =>
      registryService.recordImmunization({
        patientId,
        vaccineName,
        doseNumber,
        route,
        site,
        administeredDate: dayToSend(givenOn),
        // Nobody of this hospital has given it.
        administeredBy: { name: place.trim() },
        notes: 'Copied from the vaccination card',
        ...(lotNumber.trim() && { lotNumber: lotNumber.trim() }),
      }),
    done: 'Dose recorded from the card.',
    failed: 'Could not record this dose.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  return (
    <FormDialog
      title={`${doseName(dose)}, given elsewhere`}
      sub={childName}
      draft={draft}
      submit="Record from the card"
      onClose={onClose}
    >
      <DateInput label="Date given" withAsterisk mb="md" data-autofocus {...draft.field('givenOn')} />
      <TextInput label="Clinic or hospital" withAsterisk maxLength={120} mb="md" {...draft.field('place')} />
      <TextInput label="Lot, if the card has one" maxLength={60} {...draft.field('lotNumber')} />
    </FormDialog>
  );
}
