/*
 * Ends an intensive care stay through a form: where the patient goes, a summary, follow-up
 * instructions and a GP address. For somebody who stays in the hospital, saving first asks the
 * chosen ward for a bed and then discharges from the unit; the order matters, because a refused
 * bed request has to stop the discharge. For somebody who leaves the hospital, a confirmation
 * comes before the save. The draft holds the form's values, and a ref beside it remembers that the
 * step with the bed request is behind.
 */
import { Select, Textarea, TextInput } from '@mantine/core';
import { type FormEvent, useRef } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { isOfflineError } from '#core/http/ApiError';
import { asText, firstOf, idOf, inside } from '#core/kit/answers';
import { Below } from '#ui/data/Below';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { PatientTitle } from '#ui/people/PatientBar';
import { isPending } from '../beds/transferRules';
import { useWards } from '../requests/WishedBed';
import { bedManagementService } from '../services/bedManagementService';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { useLeavingHospital } from '../shared/leavingHospital';
import { WardGenderNote } from '../shared/WardGenderNote';
import { bedOfStay, icuPerson } from './stayFacts';

/** Where somebody goes from intensive care: mostly to another ward of this hospital. */
export const ICU_DISCHARGE_DISPOSITIONS = [
  { value: 'ward_transfer', label: 'Transferred to Ward' },
  { value: 'home', label: 'Discharged Home' },
  { value: 'step_down', label: 'Stepped Down to HDU' },
  { value: 'deceased', label: 'Deceased' },
  { value: 'transferred_facility', label: 'Transferred to Another Facility' },
] as const;

/** They go on as patients of the hospital: a ward has to give them a bed. */
const isStaying = (disposition: string) => ['ward_transfer', 'step_down'].includes(disposition);

/**
 * Ward types that a plain ward transfer does not offer. 'hdu' is among them, so a high dependency
 * unit can be chosen as the next ward only with the disposition 'step_down'.
 */
const UNITS = ['icu', 'hdu', 'nicu', 'emergency', 'ed_resus_bays'];
/**
 * Filters the list of next wards. With 'step_down' a ward of type 'hdu' passes and 'icu' does not;
 * with 'ward_transfer' it is the types outside UNITS that pass, so 'hdu' drops out.
 */
const takes = (disposition: string, wardType: string) =>
  disposition === 'step_down' ? wardType === 'hdu' : !UNITS.includes(wardType);

/**
 * Given to the warning about a waiting discharge, whose long text asks the reader to tell two
 * units in person.
 */
const READING_TIME = 12_000;

/**
 * Every value is a string, which lets bodyOf trim them without looking at their type. The form
 * opens on 'ward_transfer', so the next ward is asked for from the start.
 */
const EMPTY = {
  dischargeDisposition: 'ward_transfer',
  toWardId: '',
  dischargeSummary: '',
  followUpInstructions: '',
  gpEmail: '',
};
type Form = typeof EMPTY;

/** A letter about the patient goes there: a slip would send it to a stranger. */
const isAddress = (text: string) => /^[^\s@<>,;]+@[^\s@<>,;]+\.[^\s@<>,;.]{2,}$/.test(text);

const checkIcuDischarge = ({ dischargeSummary, gpEmail }: Form): Problems<Form> => ({
  ...(!dischargeSummary.trim() && { dischargeSummary: 'Please enter a discharge summary.' }),
  ...(gpEmail.trim() && !isAddress(gpEmail.trim()) && { gpEmail: 'This is not an email address.' }),
});

/**
 * Leaves out toWardId, which belongs to the bed request and not to the discharge, and drops blank
 * fields. A disposition 'home' with the summary ' Stable ' and nothing else becomes just those two
 * keys, with 'Stable' trimmed.
 */
const bodyOf = ({ toWardId, ...form }: Form) =>
  Object.fromEntries(
    Object.entries(form).flatMap(([key, text]) => (text.trim() ? [[key, text.trim()]] : [])),
  );

/**
 * Asks the next ward for a bed before the one here is given back: else no ward had the patient on its list. One that was
 * asked for already counts.
 */
async function askForBed(patientId: string, form: Form): Promise<void> {
  const { toWardId, dischargeSummary, followUpInstructions } = form;
  // Both answers are needed before anything is decided. If either request fails, the whole step
  // fails and no transfer is created.
  const [stay, transfers] = await Promise.all([
    inpatientAdmissionsService.getPresentStay(patientId),
    bedManagementService.getPatientTransfers(patientId),
  ]);
  // A request that is still pending decides what follows: for another ward it is a conflict, for
  // the chosen one it is enough.
  const waiting = transfers.find(isPending);
  const wanted = waiting && asText(firstOf(waiting.toWardId, idOf(waiting.toWard)));
  // With a request pending for ward A, choosing ward B throws here and the discharge does not
  // happen; choosing A goes on to the next line, which returns without a second request. A pending
  // request that names no ward raises no conflict either.
  if (wanted && wanted !== toWardId)
    throw new Error(
      `A bed in ${asText(inside(waiting.toWard).name) || 'another ward'} was asked for already. Choose that ward, or take that request back first.`,
    );
  // The transfer hangs on the stay in the hospital, not on the one in intensive care. Without such
  // a stay there is nothing to attach it to, and the discharge goes on without a request.
  if (!stay?._id || waiting) return;
  // The receiving ward reads the summary in the notes, with the instructions on a line of their
  // own behind 'Follow-up: '. Blank instructions are filtered out, so no empty line is left at the
  // end.
  await inpatientAdmissionsService.createTransfer({
    admissionId: stay._id,
    toWardId,
    reason: 'Leaves intensive care',
    notes: [
      dischargeSummary.trim(),
      followUpInstructions.trim() && `Follow-up: ${followUpInstructions.trim()}`,
    ]
      .filter(Boolean)
      .join('\n'),
    isRequest: true,
  });
}

interface IcuDischargeDialogProps {
  isOpen?: boolean;
  admission: IcuAdmission;
  onClose: () => void;
  onSuccess?: () => void;
}

/** Ends a stay in intensive care, not the one in the hospital. */
export function IcuDischargeDialog({ isOpen = true, ...props }: IcuDischargeDialogProps) {
  // The form is a component of its own so that its hooks run only while it is open. An admission
  // without an id shows nothing, since there would be no stay to end.
  return isOpen && idOf(props.admission) ? <Discharge {...props} /> : null;
}

function Discharge({ admission, onClose, onSuccess }: IcuDischargeDialogProps) {
  const person = icuPerson(admission);
  const name = admission.patient.name || 'this patient';
  const wards = useWards();
  const leaving = useLeavingHospital(person._id, name);
  // Survives a failed discharge: when the bed was asked for but the discharge was refused,
  // pressing the button again goes straight to the discharge.
  const isAsked = useRef(false);
  const draft = useDraft({
    first: EMPTY,
    // The ward is required only if the patient stays and the list of wards has arrived with at
    // least one entry. Otherwise the last operand is undefined or 0, and spreading that adds no
    // problem.
    check: form => ({
      ...checkIcuDischarge(form),
      // Without a connection nobody can choose one, and the unit has to tell the ward itself.
      ...(isStaying(form.dischargeDisposition) &&
        !form.toWardId &&
        wards.data?.length && { toWardId: 'Choose the ward that takes the patient.' }),
    }),
    save: async form => {
      if (isStaying(form.dischargeDisposition) && form.toWardId && !isAsked.current)
        await askForBed(person._id, form).catch((error: unknown) => {
          // Being offline does not hold up the discharge. Other errors, such as the conflict
          // thrown by askForBed, are passed on and keep the stay in intensive care open.
          if (!isOfflineError(error)) throw error;
        });
      isAsked.current = true;
      return icuAdmissionsService.dischargePatient(admission, bodyOf(form));
    },
    failed: 'Failed to discharge patient.',
    done: false,
    // No fixed success text is set above, because the message depends on whether the discharge
    // went through or waits on this device. Both cases then tell the parent and close the dialog.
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
  // The key carries the admission's id, so text typed for one patient does not turn up in the
  // discharge of another. Only the two long texts are named here, not the disposition, the ward or
  // the address.
  useKeptDraft(`icu discharge ${idOf(admission)}`, draft, ['dischargeSummary', 'followUpInstructions']);
  const { field, values, change } = draft;
  // Takes the place of the draft's own submit in the dialog below, so that leaving the hospital is
  // confirmed before anything is checked or saved.
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    // Has to come before the await: afterwards the browser would already have submitted the form
    // and reloaded the page.
    event?.preventDefault();
    const { dischargeDisposition } = values;
    // Staying in the hospital skips the question. For the others isMeant is awaited and learns
    // whether the patient died; a falsy answer leaves the form as it is.
    if (isStaying(dischargeDisposition) || (await leaving.isMeant(dischargeDisposition === 'deceased')))
      draft.submit();
  };
  // Changing the disposition also empties toWardId, because the two staying dispositions offer
  // different wards. An HDU chosen for a step-down would otherwise still be sent after a switch to
  // a ward transfer, though the list no longer shows it.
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
          isStaying(values.dischargeDisposition)
            ? `The ward is asked for a bed. Until it gives one, ${name} stands on Beds & Wards as admitted without a bed.`
            : undefined
        }
        data={ICU_DISCHARGE_DISPOSITIONS}
        allowDeselect={false}
        mb="sm"
        {...field('dischargeDisposition')}
        onChange={disposition => change({ dischargeDisposition: disposition ?? '', toWardId: '' })}
      />
      {isStaying(values.dischargeDisposition) && (
        <Select
          label="Next ward"
          placeholder={wards.loading ? 'Loading…' : 'Choose a ward'}
          data={(wards.data ?? [])
            .filter(({ type }) => takes(values.dischargeDisposition, type))
            .map(({ id, name: ward, availableBeds = 0 }) => ({
              value: id,
              label: `${ward} (${availableBeds} free)`,
            }))}
          searchable
          withAsterisk
          mb="sm"
          {...field('toWardId')}
          value={values.toWardId || null}
        />
      )}
      <WardGenderNote ward={wards.data?.find(({ id }) => id === values.toWardId)} patient={person} />
      {!isStaying(values.dischargeDisposition) && leaving.notes}
      <Below of={leaving.awaited}>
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
      </Below>
    </FormDialog>
  );
}
