/*
 * Registers a patient who arrives in the emergency department and opens the visit, then shows what
 * came of it. The draft holds the entries, while a separate record of steps goes along with each
 * attempt at saving. For a patient picked from the search, a look-up tells whether they lie in a
 * ward, and staff must confirm before going on. Unsaved entries are kept outside the component, so
 * a dialog opened later can offer to continue them with the first time of arrival. After success
 * the form gives way to the outcome, from where triage or a body map can follow.
 */
import { Alert, Button, Group, Select, SimpleGrid, Switch, TextInput } from '@mantine/core';
import { IconCircleCheck, IconCloudUpload } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import type { Stay } from '#areas/inpatient/services/stay';
import { placeOfStay } from '#areas/inpatient/services/whereabouts';
import { BodyMapModal } from '#areas/patients/shared/body-maps/BodyMapModal';
import { NOT_LOOKED_UP, OtherRecords } from '#areas/patients/shared/OtherRecords';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { BegunForms } from '#ui/dialogs/BegunForms';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type BegunForm, begunForms, forgetTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { useUnread } from '#ui/dialogs/useUnread';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { ViewTabs } from '#ui/page/ViewTabs';
import { IdentityLine } from '#ui/people/IdentityLine';
import { mayTriage } from '../services/emergencyRules';
import { TRIAGE_LEVELS } from '../services/triageLevels';
import type { EmergencyRegistrationModalProps } from '../shared/emergencyTypes';
import { TriageLevels } from '../shared/TriageLevels';
import { TriageAssessment } from '../triage/TriageAssessment';
import { LEVELS } from '../vocabulary';
import { ArrivalFields } from './ArrivalFields';
import { LOOK_UP_MS, type Registered, type RegistrationSteps, registerEmergency } from './registerEmergency';
import {
  checkRegistration,
  EMPTY_REGISTRATION,
  type EmergencyRegistrationForm,
  isOfSameArrival,
  nameOfArrival,
  type Way,
} from './registrationRules';
import { CONDITIONS } from './registrationWords';
import { useArrivalChoices } from './useArrivalChoices';

const WAYS: { value: Way; label: string }[] = [
  { value: 'quick', label: 'Quick or unidentified' },
  { value: 'search', label: 'Find patient' },
  { value: 'register', label: 'New patient' },
];

/**
 * The form stores `choice`, while the wording is found by `code`. A level whose code has no entry
 * in `TRIAGE_LEVELS` would get no label, so the two tables have to be kept in step.
 */
const levels = LEVELS.map(({ choice, code, level }) => ({
  value: choice,
  level,
  label: TRIAGE_LEVELS[code]!,
}));

/**
 * Serves both as the error of the patient field and as the error thrown while saving, so staff
 * read the same words whichever check notices it.
 */
const ADMITTED = 'This patient lies in a ward. Look at who was chosen, or press “Register anyway”.';
const GENDERS = ['Female', 'Male', 'Other', 'Unknown'].map(label => ({ value: label.toLowerCase(), label }));

/**
 * Begins the name of each kept registration and is also the kind by which they are found again, so
 * both uses have to stay the same.
 */
const BEGUN = 'emergency registration';
/**
 * What is kept of an unfinished registration. Besides the entries it needs the steps of earlier
 * attempts and the time the dialog opened, which the form itself does not show.
 */
interface BegunArrival {
  form: EmergencyRegistrationForm;
  steps: RegistrationSteps;
  openedAt: string;
}

/** Somebody may have typed it all anew, instead of going on with it. */
function forgetBegun(form: EmergencyRegistrationForm): void {
  // Runs after a successful save and drops those kept registrations that describe the same
  // arrival. Others stay, since they may belong to a different person who is still waiting to be
  // registered.
  for (const begun of begunForms<BegunArrival>(BEGUN))
    if (isOfSameArrival(begun.typed.form, form)) forgetTyping(begun.place);
}

/**
 * Asks once more during saving, for at most `LOOK_UP_MS`. A failure or a timeout counts as “no”,
 * because an emergency registration must not hang on this answer.
 */
const liesInWard = (patientId: string): Promise<boolean> =>
  inpatientAdmissionsService.getPresentStay(patientId, AbortSignal.timeout(LOOK_UP_MS)).then(
    found => found !== undefined,
    () => false,
  );

/** Registers an arriving patient and opens their emergency visit, in one pass. */
export function EmergencyRegistration({ isOpen = true, ...props }: EmergencyRegistrationModalProps) {
  // The inner component exists only while the dialog is open, so closing throws away its state and
  // the next opening gets a new time and an empty form.
  return isOpen ? <Registration {...props} /> : null;
}

function Registration({ onClose, onEmergencyAdded }: EmergencyRegistrationModalProps) {
  const [registered, setRegistered] = useState<Registered>();
  // Handed to `registerEmergency` at each attempt, so that a retry gets the same object as the
  // attempt before. It is a ref because a change to it must not draw the form again.
  const steps = useRef<RegistrationSteps>({});
  // Set once when the dialog opens, by the server's clock, so neither typing slowly nor a wrong
  // clock on the device moves it.
  const [openedAt] = useState(() => serverNow().toISOString());
  // Nobody has an identifier yet, and the next patient must not get this text.
  const [place, setPlace] = useState(() => `${BEGUN} ${openedAt}`);
  const choices = useArrivalChoices();
  // Follows the picked patient in the draft. It stands apart because the look-up of the stay is
  // set up before the draft, whose check in turn needs the result.
  const [pickedId, setPickedId] = useState('');
  // Remembers for whom “Register anyway” was pressed, not merely that it was. If it was pressed
  // for p1 and p2 is then picked, the two differ, the warning counts again and the button is back.
  const [meantFor, setMeantFor] = useState('');
  const isMeant = meantFor === pickedId;
  const presentStay = useLoaded({
    choice: [pickedId],
    when: pickedId !== '',
    // Null says that there is no present stay, undefined that no answer has come yet. The check
    // during saving depends on this difference.
    load: async signal => (await inpatientAdmissionsService.getPresentStay(pickedId, signal)) ?? null,
  });
  const stay = presentStay.data;
  const draft = useDraft({
    first: EMPTY_REGISTRATION,
    // A known stay blocks the form like any wrong field, but only in the search way and until it
    // is confirmed. The spread comes last, so its message replaces another one for the same field.
    check: form => ({
      ...checkRegistration(form),
      ...(form.way === 'search' && form.picked && stay && !isMeant && { picked: ADMITTED }),
    }),
    wrong: 'Not registered yet: please fill in the marked fields.',
    save: async form => {
      // Whoever presses before the look-up has ended is told all the same.
      const isLookingUp = stay === undefined && !presentStay.error && !isMeant;
      // Catches the moment that the check above cannot see, when the answer is still on its way.
      // It throws before `registerEmergency` is called, so nothing has been written yet. A look-up
      // that has already failed is not repeated: the form shows a warning for that, and saving
      // goes on.
      if (form.way === 'search' && form.picked && isLookingUp && (await liesInWard(idOf(form.picked))))
        throw new Error(ADMITTED);
      const result = await registerEmergency(form, choices.namesOf(form), steps.current);
      // Only reached after success, so a failed attempt leaves the kept entries in place.
      forgetBegun(form);
      return result;
    },
    failed: 'Failed to register emergency patient. Please try again.',
    // The dialog itself says what was registered, and whether it waits on this device.
    done: false,
    // Setting the result swaps the form for the outcome. The dialog stays open, and the caller may
    // already refresh its list behind it.
    onDone: result => {
      setRegistered(result);
      onEmergencyAdded?.(result.added);
    },
  });
  const { field, values, change } = draft;
  const typed: BegunArrival = { form: values, steps: steps.current, openedAt };
  // Nothing is handed over while the form is untouched or once the patient is registered, so
  // neither an empty form nor a finished one is offered later.
  useKeptTyping(place, draft.unsaved && !registered ? typed : undefined, draft);
  const goOn = ({ place: begunAs, typed: begun }: BegunForm<BegunArrival>) => {
    // A registration opened at 10:00, cut off and taken up again at 10:20 still has the patient
    // arriving at 10:00. If it was already continued once, `arrivedAt` is set and wins over the
    // opening time, so the first moment survives several interruptions.
    const { madeFor, patientId, arrivedAt = begun.openedAt } = begun.steps;
    // A fresh object with just these three, put in place before the next attempt, so what an
    // earlier attempt had reached is carried on.
    steps.current = { madeFor, patientId, arrivedAt };
    change(begun.form);
    // Changing the draft does not touch this state. Without this line a restored patient would not
    // be looked up, and the warning about a ward would be missing.
    setPickedId(idOf(begun.form.picked));
    // From now on the entries are kept under their old name, so continuing does not leave a second
    // copy of the same arrival.
    setPlace(begunAs);
  };
  if (registered) return <Outcome registered={registered} onClose={onClose} />;
  // Name fields make sense for a new patient and for a quick one whose name is known. In the
  // search way the person comes from the record or the card number.
  const isNamed = values.way === 'register' || (values.way === 'quick' && !values.unidentified);
  return (
    <FormDialog title="Emergency registration" size={980} draft={draft} submit="Register" onClose={onClose}>
      <BegunForms<BegunArrival>
        kind={BEGUN}
        doing={({ form }) => `registering ${nameOfArrival(form)}`}
        disabled={draft.unsaved || draft.busy}
        onGoOn={goOn}
      />
      <div className="em-why">
        <TextInput
          label="What happened"
          placeholder="Symptoms, in the words of whoever brought them"
          size="md"
          data-autofocus
          mb="xs"
          {...field('symptoms')}
        />
        <ChoiceChips
          label="Condition"
          variant="outline"
          options={CONDITIONS.map(condition => ({ value: condition, label: condition }))}
          value={values.chiefCondition}
          onChange={chiefCondition => change({ chiefCondition })}
        />
        <Problem of={field('chiefCondition').error} />
      </div>
      <TriageLevels
        label="Triage level"
        levels={levels}
        value={values.triageLevel}
        onChange={triageLevel => change({ triageLevel })}
        error={field('triageLevel').error}
        disabled={draft.busy}
      />
      <section className="em-part" aria-label="Who it is">
        <Group justify="space-between" mb="sm">
          <h3 style={{ margin: 0, fontSize: 14 }}>Who it is</h3>
          <ViewTabs label="Who it is" options={WAYS} value={values.way} onChange={way => change({ way })} />
        </Group>
        {values.way === 'quick' && (
          <Switch
            label="Nobody knows who it is"
            description="The patient gets a temporary number. Name and papers can follow."
            mb="sm"
            {...draft.tick('unidentified')}
          />
        )}
        {values.way === 'search' && (
          <SimpleGrid cols={2}>
            <div>
              <PatientSearch
                label="Patient"
                value={values.picked}
                error={field('picked').error}
                onChange={picked => {
                  // The draft and `pickedId` are set together, as the first is saved and the
                  // second starts the look-up. Clearing the search gives no identifier, and then
                  // nothing is looked up.
                  change({ picked });
                  setPickedId(idOf(picked));
                }}
              />
              {Boolean(presentStay.error) && presentStay.data === undefined && (
                <Alert color="warning" mt={6} p="xs">
                  Whether this patient lies in a ward could not be looked up.
                </Alert>
              )}
              {stay && (
                <PresentStay stay={stay} onMeant={isMeant ? undefined : () => setMeantFor(pickedId)} />
              )}
            </div>
            <TextInput
              label="Or a number read from a card"
              placeholder="Velto ID, government ID or passport"
              description="The server finds whose it is"
              disabled={values.picked !== null}
              {...field('searchId')}
            />
          </SimpleGrid>
        )}
        {isNamed && (
          <SimpleGrid cols={3}>
            <TextInput label="First name" {...field('firstName')} />
            <TextInput label="Last name" {...field('lastName')} />
            <DateInput label="Date of birth" {...field('dateOfBirth')} />
            <Select label="Sex" clearable data={GENDERS} {...field('gender')} />
            <TextInput label="Phone" inputMode="tel" {...field('phoneNumber')} />
            {values.way === 'register' && <TextInput label="Village" {...field('village')} />}
          </SimpleGrid>
        )}
      </section>
      {values.way !== 'quick' && <ArrivalFields draft={draft} choices={choices} />}
    </FormDialog>
  );
}

/** Whoever lies in a ward is seldom brought here: more often it is a slip of the search. */
const PresentStay = ({ stay, onMeant }: { stay: Stay; onMeant?: () => void }) => (
  <Alert color="warning" mt={6} p="xs" title={`Admitted: ${placeOfStay(stay) || 'without a bed so far'}`}>
    {onMeant && (
      <Button size="compact-sm" variant="default" onClick={onMeant}>
        Register anyway
      </Button>
    )}
  </Alert>
);

/**
 * Shows the error of the condition chips, which get none themselves. It is drawn only when there
 * is one, with the role of an alert so that screen readers announce it.
 */
const Problem = ({ of }: { of: ReactNode }) =>
  of ? (
    <p className="em-problem" role="alert" data-problem>
      {of}
    </p>
  ) : null;

/** What was registered, and what may come next. */
function Outcome({ registered, onClose }: { registered: Registered; onClose: () => void }) {
  // Undefined shows the result itself. The other two values replace this dialog with triage or the
  // body map, and closing those closes the whole registration.
  const [next, setNext] = useState<'triage' | 'map'>();
  // The older record, and what somebody is allergic to, may stand here alone.
  const isUnread = useUnread();
  const { name, patient, waits, visitNumber, visitId, patientId } = registered;
  const { duplicates, bodyMap, doctorMissing } = registered;
  // Triage has to be attached to a visit, so without an identifier neither the button nor this
  // branch is available.
  if (next === 'triage' && visitId)
    return (
      <TriageAssessment patient={{ _id: patientId, name }} emergencyVisitId={visitId} onClose={onClose} />
    );
  // The body map can do without a visit identifier: it needs only the kind named in `bodyMap`,
  // which also decides whether its button appears.
  if (next === 'map' && bodyMap)
    return (
      <BodyMapModal
        patientId={patientId}
        patientName={name}
        encounter={{ id: visitId, type: 'ED' }}
        initialKind={bodyMap}
        onClose={onClose}
      />
    );
  return (
    <Dialog
      title="Emergency registration"
      onClose={onClose}
      foot={
        <>
          {bodyMap && (
            <Button variant="default" onClick={() => setNext('map')}>
              Open {bodyMap} map
            </Button>
          )}
          {visitId && mayTriage(getCurrentUser()) && (
            <Button variant="default" onClick={() => setNext('triage')}>
              Record triage
            </Button>
          )}
          <Button onClick={event => isUnread(event) || onClose()} data-autofocus>
            Finish
          </Button>
        </>
      }
    >
      <div className="em-done" role="status">
        {waits ? (
          <IconCloudUpload size={36} color="var(--mantine-color-orange-8)" />
        ) : (
          <IconCircleCheck size={36} />
        )}
        <strong>{name}</strong>
        <p>
          {waits
            ? 'Visit number (saved offline): this waits on this device and is sent once there is a connection. Until then nobody else sees the patient, so tell the team.'
            : `Emergency visit ${visitNumber}`}
          {patient && (
            <>
              <br />
              <IdentityLine of={patient} />
            </>
          )}
        </p>
      </div>
      {doctorMissing && (
        <Alert color="warning" mt="md">
          The doctor could not be assigned. Assign them from the patient's list.
        </Alert>
      )}
      {!duplicates && (
        <Alert color="warning" mt="md">
          {NOT_LOOKED_UP}
        </Alert>
      )}
      {duplicates && duplicates.length > 0 && (
        <Alert color="warning" mt="md" title="There may be an older record of this person">
          <OtherRecords records={duplicates} />
          The two records stay apart. Whoever treats the patient has to open the other one, too.
        </Alert>
      )}
    </Dialog>
  );
}
