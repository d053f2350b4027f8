import { Select, Textarea, TextInput } from '@mantine/core';
import type { FormEvent } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { PatientTitle } from '#ui/people/PatientBar';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';
import { isDeathMeant } from '../shared/deathQuestion';
import { bedOfStay, icuPatientName, icuPerson } from './stayFacts';

/** Where somebody goes from intensive care: mostly to another ward of this hospital. */
export const ICU_DISCHARGE_DISPOSITIONS = [
  { value: 'ward_transfer', label: 'Transferred to Ward' },
  { value: 'home', label: 'Discharged Home' },
  { value: 'step_down', label: 'Stepped Down to HDU' },
  { value: 'deceased', label: 'Deceased' },
  { value: 'transferred_facility', label: 'Transferred to Another Facility' },
] as const;

/** They go on as patients of the hospital, and this alone brings them into no other bed. */
const STAYING = ['ward_transfer', 'step_down'];

const READING_TIME = 12_000;

const EMPTY = {
  dischargeDisposition: 'ward_transfer',
  dischargeSummary: '',
  followUpInstructions: '',
  gpEmail: '',
};
type Form = typeof EMPTY;

/** A letter about the patient goes there: a slip would send it to a stranger. */
const isAddress = (text: string) => /^[^\s@<>,;]+@[^\s@<>,;]+\.[^\s@<>,;.]{2,}$/.test(text);

export const checkIcuDischarge = ({ dischargeSummary, gpEmail }: Form): Problems<Form> => ({
  ...(!dischargeSummary.trim() && { dischargeSummary: 'Please enter a discharge summary.' }),
  ...(gpEmail.trim() && !isAddress(gpEmail.trim()) && { gpEmail: 'This is no e-mail address.' }),
});

const bodyOf = (form: Form) =>
  Object.fromEntries(
    Object.entries(form).flatMap(([key, text]) => (text.trim() ? [[key, text.trim()]] : [])),
  );

interface IcuDischargeDialogProps {
  isOpen?: boolean;
  admission: IcuAdmission;
  onClose: () => void;
  onSuccess?: () => void;
}

/** Ends a stay in intensive care, not the one in the hospital. */
export function IcuDischargeDialog({ isOpen = true, ...props }: IcuDischargeDialogProps) {
  return isOpen && idOf(props.admission) ? <Discharge {...props} /> : null;
}

function Discharge({ admission, onClose, onSuccess }: IcuDischargeDialogProps) {
  const person = icuPerson(admission);
  const name = icuPatientName(admission) || 'this patient';
  const draft = useDraft({
    first: EMPTY,
    check: checkIcuDischarge,
    save: form => icuAdmissionsService.dischargePatient(idOf(admission), bodyOf(form)),
    failed: 'Failed to discharge patient.',
    done: false,
    onDone: (_answer, waits) => {
      if (waits)
        Toast.warning(
          `The discharge of ${name} waits on this device. Until it is sent, everybody else sees ${name} in bed ${bedOfStay(admission)}: tell the unit and the next ward yourself.`,
          READING_TIME,
        );
      else Toast.success('Patient discharged from ICU/HDU.');
      onSuccess?.();
      onClose();
    },
  });
  useKeptDraft(`icu discharge ${idOf(admission)}`, draft, ['dischargeSummary', 'followUpInstructions']);
  const { field, values } = draft;
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    if (values.dischargeDisposition !== 'deceased' || (await isDeathMeant(name))) draft.submit();
  };
  return (
    <FormDialog
      title={
        <PatientTitle
          title="Discharge from ICU / HDU"
          patient={{ ...person, name }}
          allergies={usePatientAllergies(person).allergies}
        />
      }
      sub={`Bed ${bedOfStay(admission)} is given back`}
      draft={{ ...draft, submit }}
      submit="Confirm Discharge"
      onClose={onClose}
    >
      <Select
        label="Discharge Disposition"
        description={
          STAYING.includes(values.dischargeDisposition)
            ? `${name} has no bed until a ward gives one: ask for it, and tell the ward.`
            : undefined
        }
        data={ICU_DISCHARGE_DISPOSITIONS}
        allowDeselect={false}
        mb="sm"
        {...field('dischargeDisposition')}
      />
      <Textarea
        label="Discharge Summary"
        placeholder="Course in ICU, key events, condition at discharge…"
        withAsterisk
        autosize
        minRows={4}
        mb="sm"
        data-autofocus
        {...field('dischargeSummary')}
      />
      <Textarea
        label="Follow-up Instructions"
        placeholder="Follow-up plan, medications, review date…"
        autosize
        minRows={2}
        mb="sm"
        {...field('followUpInstructions')}
      />
      <TextInput
        label="GP Email (for discharge letter)"
        type="email"
        placeholder="doctor@clinic.example"
        {...field('gpEmail')}
      />
    </FormDialog>
  );
}
