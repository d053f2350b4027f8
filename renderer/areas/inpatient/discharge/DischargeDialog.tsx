/*
 * Ends a stay in hospital or in the emergency department. DischargeDialog first looks the stay up
 * and shows the form only if there is one to end. The form then goes through its questions in a
 * fixed order: a move to another ward branches off, then come the checks about leaving and about
 * required forms, and only after them the draft is saved through dischargePatient. What is sent
 * depends on who asks and on the outcome, which formOf settles. At the end the user is told, the
 * caller is informed and the dialog closes.
 */
import { Alert, Button, Checkbox, Select, Text, Textarea } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type FormEvent, useRef, useState } from 'react';
import { placesOfEncounter } from '#areas/forms/services/formPlaces';
import { PatientFormsBar, useFormsBarReady } from '#areas/forms/shared/PatientFormsBar';
import { useRequiredFormsCheck } from '#areas/forms/shared/useRequiredFormsCheck';
import { DiagnosisCombobox } from '#areas/patients/shared/DiagnosisCombobox';
import type { DiagnosisOption } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { usePermissions } from '#core/access/accessControl';
import { normalizeUserRoles } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { Below } from '#ui/data/Below';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { patientName } from '#ui/people/patientFacts';
import { AdmitTransferModal } from '../admission/AdmitTransferModal';
import { TransferRequestModal } from '../requests/TransferRequestModal';
import { AboutPatient } from '../shared/AboutPatient';
import { type DischargeSteps, dischargePatient } from '../shared/dischargePatient';
import type { DischargeDialogProps, DischargeForm, EndedStay } from '../shared/dischargeTypes';
import { type FoundStay, findStay, isEmergency } from '../shared/findStay';
import { hasHappened, isGoneWithoutForms, useLeavingHospital } from '../shared/leavingHospital';
import { DEFAULT_DISCHARGE_OUTCOME, DISCHARGE_OUTCOMES, WARD_TRANSFER } from '../vocabulary';

const READING_TIME = 12_000;

/**
 * Emergency is asked first, so an emergency stay that also holds a bed keeps its own title.
 * Otherwise an allocation means that a bed is released along with the discharge.
 */
const titleOf = (stay: DischargeDialogProps['stay']) =>
  isEmergency(stay)
    ? 'Discharge from emergency'
    : stay.allocationId
      ? 'Release bed and discharge'
      : 'Discharge patient';

const Title = ({ stay }: Pick<DischargeDialogProps, 'stay'>) => (
  <AboutPatient title={titleOf(stay)} patient={{ ...stay.patient, _id: stay.patientId }} />
);

/** Ends a stay, once it is certain that there is one. Mount it for each patient anew. */
export function DischargeDialog(props: DischargeDialogProps) {
  const { stay, onClose } = props;
  const found = useLoaded({ choice: [stay.patientId], load: () => findStay(stay) });
  // The form gets the stay that was found, not the one the caller passed in. Until then, or when
  // the stay is unavailable, the dialog below offers nothing but closing and, after a failure,
  // another try.
  if (found.data && !found.data.unavailable) return <DischargeFields {...props} found={found.data} />;
  return (
    <Dialog
      title={<Title stay={stay} />}
      sub={stay.place}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      {found.data?.unavailable ? (
        <Alert color="info">{found.data.unavailable}</Alert>
      ) : found.error && !found.loading ? (
        <LoadFailed
          what="Whether the patient is admitted could not be checked."
          error={found.error}
          onRetry={found.reload}
          busy={found.refreshing}
        />
      ) : (
        <SkeletonRows rows={3} />
      )}
    </Dialog>
  );
}

/**
 * Whether the discharge waits is decided first: a death that has not been sent yet gets the
 * warning too, not the message that it was recorded. The released bed is mentioned only for a
 * discharge that went through and is no death.
 */
function tellEnded(name: string, isRelease: boolean, isDeath: boolean, { waits }: EndedStay): void {
  if (!waits && isDeath) Toast.success(`The death of ${name} was recorded`);
  else if (!waits)
    Toast.success(isRelease ? `${name} was discharged and the bed released` : `${name} was discharged`);
  else {
    const text = `The discharge of ${name} waits on this device. Until it is sent, everybody else sees ${name} in bed: tell the ward.`;
    Toast.warning(text, READING_TIME);
  }
}

/**
 * Everything the form can hold, whether or not the field is shown to this user. formOf decides
 * what of it is sent.
 */
interface Entered {
  dischargeOutcome: string;
  dischargeSummary: string;
  followUpInstructions: string;
  diagnosis: string;
  coded: DiagnosisOption | null;
  isInfectious: boolean;
  continueAsOutpatient: boolean;
}

/**
 * The outcome given here is a starting value for a plain discharge; DischargeFields clears it
 * where the user has to choose.
 */
const EMPTY: Entered = {
  dischargeOutcome: DEFAULT_DISCHARGE_OUTCOME,
  dischargeSummary: '',
  followUpInstructions: '',
  diagnosis: '',
  coded: null,
  isInfectious: false,
  continueAsOutpatient: false,
};

/**
 * Builds what is sent from what was entered. Fields can hold values from before the outcome was
 * changed, so it goes by the present outcome and role, not by what happens to be filled in.
 */
function formOf(entered: Entered, isClinical: boolean, isRelease: boolean): DischargeForm {
  // These four are taken out of the rest, so that none of them is sent unless a condition below
  // puts it back.
  const { diagnosis, coded, isInfectious, continueAsOutpatient, ...form } = entered;
  const hasDied = form.dischargeOutcome === 'died';
  return {
    ...form,
    // What was entered before somebody chose this outcome.
    ...(hasDied && { followUpInstructions: '' }),
    ...((isClinical || isRelease) && { isInfectious }),
    ...(isClinical && {
      continueAsOutpatient: continueAsOutpatient && !hasDied,
      finalDiagnosis: diagnosis,
      finalDiagnosisCode: coded?.icdCode ?? undefined,
      finalDiagnosisCodeSet: coded?.codeSetKey ?? undefined,
    }),
  };
}

/** What the forms that are required before a discharge are filed under. */
const encounterOf = ({ patientId, admissionId, emergencyVisitId }: FoundStay) => ({
  patientId,
  encounterId: emergencyVisitId || admissionId,
  encounterType: emergencyVisitId ? 'ED' : 'IPD',
});

/** Where "to another ward" leads: whoever gives beds moves the patient, a doctor asks for the move. */
function ToAnotherWard({ found, onClose }: { found: FoundStay; onClose: () => void }) {
  // The patient is put together from the found stay, since both dialogs need its ids and its
  // admission along with the personal data.
  const { patient, patientId, admissionId, bedNumber } = found;
  const { has } = usePermissions();
  const person = {
    ...patient,
    _id: patientId,
    id: patientId,
    type: 'IPD',
    admissionId,
    ...(bedNumber && { bedNumber }),
  };
  // A doctor gets the request even with the right to assign beds. Anybody without that right gets
  // it as well.
  const isDoctor = normalizeUserRoles(getCurrentUser()).includes('doctor');
  return !isDoctor && has('ward', 'assign') ? (
    <AdmitTransferModal patient={person} mode="ipd-transfer" onClose={onClose} />
  ) : (
    <TransferRequestModal patient={person} admissionId={admissionId} onClose={onClose} />
  );
}

/**
 * The form itself, mounted once the stay is known. Every hook has to run before the early return
 * for a move, as React needs the same hooks in each render.
 */
function DischargeFields(props: DischargeDialogProps & { found: FoundStay }) {
  const { found, asksOutcome, onDischarged, onClose } = props;
  // Set when the user goes on to choose a ward; from then on the move dialog stands in place of
  // this form.
  const [isMoving, setMoving] = useState(false);
  // The emergency department keeps neither a final diagnosis nor a care afterwards from here.
  const isClinical = props.isClinical === true && !isEmergency(found);
  const name = patientName(found.patient);
  const isRelease = Boolean(found.allocationId);
  // A nurse who releases a ward bed is asked, since the answer decides how the bed is cleaned.
  // Without a bed to release it is asked of clinical users alone, and in emergency of nobody.
  const asksInfection = isClinical || (isRelease && !isEmergency(found));
  // One object for as long as the dialog is open. Each attempt to save hands the same one to
  // dischargePatient, so what is noted in it outlives a failed attempt; a new object per attempt
  // would lose that.
  const steps = useRef<DischargeSteps>({});
  // The later spread wins: releasing a bed clears the preset outcome, but for a patient already
  // known to be dead it is 'died' again, even with a bed to release.
  const draft = useDraft({
    // Whoever releases a bed has to say how the stay ended; one wrong press must not discharge anybody.
    first: {
      ...EMPTY,
      ...((isRelease || asksOutcome) && { dischargeOutcome: '' }),
      ...(isPatientDeceased(found.patient) && { dischargeOutcome: 'died' }),
    },
    check: ({ dischargeOutcome }) =>
      dischargeOutcome ? {} : { dischargeOutcome: 'Please choose how the stay ended.' },
    save: async entered => {
      const ended = await dischargePatient(found, formOf(entered, isClinical, isRelease), steps.current);
      // The outcome travels with the result, so the message fits what was saved and not what the
      // field says by then.
      return { ended, isDeath: entered.dischargeOutcome === 'died' };
    },
    done: false,
    // The general message is switched off above because tellEnded has its own. The caller hears of
    // the end before the dialog closes.
    onDone: ({ ended, isDeath }) => {
      tellEnded(name, isRelease, isDeath, ended);
      onDischarged?.(ended);
      onClose();
    },
  });
  // Only the two long texts are kept. The outcome and the ticks have to be chosen anew, so no old
  // choice can end a stay.
  useKeptDraft(`discharge ${found.patientId}`, draft, ['dischargeSummary', 'followUpInstructions']);
  const { field, tick, values, change } = draft;
  const hasDied = values.dischargeOutcome === 'died';
  // Only a stay in a ward turns into a move. In emergency the same outcome goes the way of a
  // normal discharge.
  const staysHere = values.dischargeOutcome === WARD_TRANSFER && !isEmergency(found);
  const forms = useRequiredFormsCheck();
  const leaving = useLeavingHospital(found.patientId, name);
  const bar = useFormsBarReady();
  // Stands in front of the draft's own submit. Each question may end it early, and then nothing is
  // saved and the form stays open as it was.
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    // Comes before all questions: nobody leaves the hospital here, so neither the forms nor the
    // leaving need a check.
    if (staysHere) return setMoving(true);
    // For an outcome that has already happened, missing forms cannot hold the patient back. The
    // user is asked by isGoneWithoutForms instead, and mayClose is skipped further down.
    const isOver = hasHappened(values.dischargeOutcome);
    if (isOver && !(await isGoneWithoutForms(encounterOf(found)))) return;
    // Asked for every outcome that gets this far, with the death passed on, since leaving means
    // something else then.
    if (!(await leaving.isMeant(hasDied))) return;
    // For the other outcomes the required forms have the last word; their dialog is rendered at
    // the end of this form.
    if (isOver || (await forms.mayClose(encounterOf(found)))) draft.submit();
  };
  if (isMoving) return <ToAnotherWard found={found} onClose={onClose} />;
  // The draft is passed on with its submit replaced, so pressing the button or Enter runs the
  // questions above. Passing the draft as it is would save at once.
  return (
    <FormDialog
      title={<Title stay={found} />}
      sub={found.place}
      draft={{ ...draft, submit }}
      submit={staysHere ? 'Choose the ward' : isRelease ? 'Release and discharge' : 'Discharge'}
      danger={isRelease && !staysHere}
      onClose={onClose}
    >
      {isRelease && !staysHere && (
        <Alert color="red" icon={<IconAlertTriangle size={18} />} mb="md">
          {name} leaves the hospital and the bed goes to the cleaners. This can't be undone.
        </Alert>
      )}
      <PatientFormsBar
        {...encounterOf(found)}
        patient={found.patient}
        touchpoint={isEmergency(found) ? 'ed.assessment' : 'ipd.discharge'}
        // Whoever learns here that a form of the stay is missing fills it here.
        also={placesOfEncounter(encounterOf(found).encounterType)}
        admissionId={found.admissionId}
        onReady={bar.onReady}
      />
      {!hasDied && !staysHere && leaving.notes}
      <Below of={[bar.ready, ...leaving.awaited]}>
        <Select
          label="Outcome"
          placeholder="Choose how the stay ended"
          data={DISCHARGE_OUTCOMES}
          allowDeselect={false}
          data-autofocus
          required
          mb="sm"
          {...field('dischargeOutcome')}
        />
        {staysHere && (
          <Alert color="info" mb="sm">
            {name} stays in the hospital: nothing is discharged. The next step moves them to the other ward.
          </Alert>
        )}
        {isClinical && (
          <DiagnosisCombobox
            label="Final diagnosis"
            mb="sm"
            value={values.diagnosis}
            item={values.coded}
            onChange={(diagnosis, coded) => change({ diagnosis, coded })}
          />
        )}
        <Textarea label="Discharge summary" autosize minRows={3} mb="sm" {...field('dischargeSummary')} />
        {!hasDied && (
          <Textarea
            label="Follow-up instructions"
            autosize
            minRows={2}
            mb="sm"
            {...field('followUpInstructions')}
          />
        )}
        {asksInfection && (
          <Checkbox
            label="Infectious"
            description="The bed gets a terminal clean before anybody else lies in it."
            mb="sm"
            {...tick('isInfectious')}
          />
        )}
        {isClinical && !hasDied && (
          <Checkbox label="Continue as an outpatient" mb="md" {...tick('continueAsOutpatient')} />
        )}
        {!found.admissionId && !isEmergency(found) && (
          <Text size="sm" c="dimmed">
            There is no connection: the server finds the admission once the discharge is sent.
          </Text>
        )}
      </Below>
      {forms.dialog}
    </FormDialog>
  );
}
