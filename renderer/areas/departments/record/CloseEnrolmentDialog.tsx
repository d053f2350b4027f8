/*
 * Asks how an enrolment ended and saves the outcome as its new status, with an optional reason.
 * Before the draft is saved, the outcome decides what stands in between: a death needs a
 * confirmation, some outcomes need a check of required forms, and the rest go straight through. A
 * patient who still has a bed can't be recorded as deceased here, since the ward does that. The
 * dialog of the forms check is rendered beside this one, so both can be on screen.
 */
import { Alert, Select, TextInput } from '@mantine/core';
import type { FormEvent } from 'react';
import { useRequiredFormsCheck } from '#areas/forms/shared/useRequiredFormsCheck';
import { isDeathMeant } from '#areas/inpatient/shared/leavingHospital';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { bedText } from '../services/enrolment';
import { ENROLMENT_STATUSES } from '../vocabulary';
import type { RecordTabProps } from './recordTabs';
import { CLOSE_STATUSES_NEEDING_FORMS, ENROLMENT_CLOSE_OUTCOMES } from './recordWords';

/**
 * Leaves canEdit out: whoever shows the dialog has to decide beforehand whether the user may close
 * the enrolment.
 */
interface CloseEnrolmentDialogProps extends Omit<RecordTabProps, 'canEdit'> {
  onClose: () => void;
}

/**
 * Labels come from the general enrolment statuses, so an outcome reads the same here as wherever
 * that status is shown.
 */
const OUTCOMES = ENROLMENT_CLOSE_OUTCOMES.map(value => ({ value, label: ENROLMENT_STATUSES.label(value) }));

/** Ends an enrolment. How it ended is nobody's guess, so nothing is chosen at first. */
export function CloseEnrolmentDialog(props: CloseEnrolmentDialogProps) {
  const { departmentId, enrolment, onChanged, onClose } = props;
  const name = patientName(enrolment);
  // Empty without an admission, so it serves both as the text for the messages and as the test for
  // lying in a bed.
  const bed = enrolment.admission && bedText(enrolment.admission);
  const forms = useRequiredFormsCheck();
  const draft = useDraft({
    first: { outcome: '', reason: '' },
    // Returns one message for the outcome field, or an empty object when nothing is wrong. Being
    // lost to follow-up while in a bed only brings up a notice in the form and doesn't stop the
    // save.
    check: ({ outcome }) => {
      if (!outcome) return { outcome: 'Choose how it ended.' };
      return outcome === 'deceased' && bed
        ? { outcome: `They lie in ${bed}: the ward records a death.` }
        : {};
    },
    // A reason of nothing but spaces is trimmed to an empty text and then sent as undefined.
    save: ({ outcome, reason }) =>
      departmentWorkspaceService.updateEnrolment(departmentId, enrolment._id, {
        status: outcome,
        closeReason: reason.trim() || undefined,
      }),
    reload: { reload: onChanged },
    done: `${name}: enrolment closed`,
    onDone: onClose,
  });
  const { outcome } = draft.values;
  // Resolves to whether the closing may go on. Death comes first and returns at once, so it is
  // answered by its own question and never reaches the forms check. Other outcomes pass without a
  // question unless they are listed as needing forms; the enrolment's id then stands as the
  // encounter.
  const mayClose = async () => {
    if (outcome === 'deceased') return isDeathMeant(name);
    if (!CLOSE_STATUSES_NEEDING_FORMS.includes(outcome)) return true;
    const { patientId, _id: encounterId } = enrolment;
    return forms.mayClose({ patientId, encounterId, encounterType: 'ENROLMENT', departmentId });
  };
  // Takes the place of the draft's own submit in the dialog, so that the questions come before the
  // save.
  const submit = (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    // Input that the check refuses goes directly to the draft, which shows the message at the
    // field. Nobody is asked to confirm a death or to complete forms for something that can't be
    // saved anyway. In the other case a refusal leaves the dialog open with its values.
    if (!outcome || (outcome === 'deceased' && bed)) draft.submit();
    else void mayClose().then(isMeant => isMeant && draft.submit());
  };
  return (
    <>
      <FormDialog
        title="Close enrolment"
        sub={`${name} · ${enrolment.deptRegNo}`}
        draft={{ ...draft, submit }}
        submit="Close enrolment"
        danger
        onClose={onClose}
      >
        <Select
          label="Outcome"
          placeholder="How did it end?"
          withAsterisk
          mb="md"
          data={OUTCOMES}
          {...draft.field('outcome')}
        />
        {outcome === 'deceased' && bed && (
          <Alert color="yellow" mb="md">
            {name} lies in {bed}. If they have died, the ward records it, and this enrolment ends with it.
          </Alert>
        )}
        {outcome === 'deceased' && !bed && (
          <Alert color="yellow" mb="md">
            The death is recorded for everybody: medicines, appointments and follow-ups end. A doctor writes
            the certificate under “Deceased”.
          </Alert>
        )}
        {outcome === 'lost_to_follow_up' && bed && (
          <Alert color="yellow" mb="md">
            {name} is not lost: they lie in {bed} now.
          </Alert>
        )}
        <TextInput label="Reason (optional)" {...draft.field('reason')} />
      </FormDialog>
      {forms.dialog}
    </>
  );
}
