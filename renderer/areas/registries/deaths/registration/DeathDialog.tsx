/*
 * Takes a death from the choice of the person to the saved registration. If the caller does not
 * name the deceased, a search comes first, which also offers registrations begun earlier; then the
 * form opens for that one patient. The form draws on the patient's record and present whereabouts,
 * asks for confirmation before saving, and hands the registered row to the caller. Unsaved typing
 * is kept under a name made from the patient's id and put back when the form for that patient
 * opens again. Nurses get a shorter form, and only administrators can order an autopsy with it.
 */
import {
  ActionIcon,
  Button,
  Checkbox,
  Fieldset,
  Group,
  Select,
  SimpleGrid,
  Text,
  Textarea,
  TextInput,
} from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { findWhereabouts, placeOfStay } from '#areas/inpatient/services/whereabouts';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { DiagnosisCombobox } from '#areas/patients/shared/DiagnosisCombobox';
import type { DiagnosisOption } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { facilityClockNote } from '#core/display/facilityTime';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { BegunForms } from '#ui/dialogs/BegunForms';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import type { DeceasedListRow } from '../../services/death';
import { MANNERS_AT_REGISTRATION } from '../../services/deathRules';
import { morgueBayService } from '../../services/morgueBayService';
import { postmortemService } from '../../services/postmortemService';
import { POSTMORTEM_PRIORITIES } from '../../vocabulary';
import type { DeathRights } from '../deathRights';
import { certifierKey, findCertifiers } from './certifiers';
import { DeceasedChoice } from './DeceasedChoice';
import { checkDeath, type DeathForm, firstDeathForm } from './deathForm';
import { NextOfKinRows } from './NextOfKinRows';
import { registerDeath } from './registerDeath';

export interface DeathDialogProps {
  /**
   * `isNurse` shortens the form and loosens the manner of death; `isAdmin` adds the autopsy.
   */
  rights: DeathRights;
  /** Whom the page knows of the staff, for when nobody can be searched. */
  staff: readonly object[];
  /** Who has died, where the screen knows it. */
  deceased?: { patient: Fields; diedAt?: string; place?: string };
  /**
   * Gets the saved row; it is called after the registration has succeeded, not when the user goes
   * back.
   */
  onRegistered: (death: DeceasedListRow) => void;
  onClose: () => void;
}

/** What is kept of a registration whose author's session ended, under names that begin with this. */
const BEGUN = 'death registration';
interface BegunDeath {
  /**
   * Only id and name, which is what the search step passes on to open the form again.
   */
  patient: Fields;
  /**
   * Partial, because the morgue bay is left out when it is kept.
   */
  form: Partial<DeathForm>;
}

/** Registers a death: first whose, then all that the certificate needs. */
export function DeathDialog({ deceased, ...props }: DeathDialogProps) {
  // The prop only sets the start: a caller who knows the deceased skips the search, and a later
  // change of the prop does not swap the patient under a begun form.
  const [chosen, setChosen] = useState(deceased);
  if (chosen) return <Registration {...props} deceased={chosen} />;
  return (
    <Dialog
      title="Register a death"
      onClose={props.onClose}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Cancel
        </Button>
      )}
    >
      <BegunForms<BegunDeath>
        kind={BEGUN}
        doing={begun => `registering the death of ${patientName(begun.patient)}`}
        onGoOn={({ typed }) => setChosen({ patient: typed.patient })}
      />
      <PatientSearch
        label="Who has died?"
        description="By name, patient number or phone. Compare birth date, number and ward before you choose."
        autoFocus
        value={null}
        drawItem={patient => <DeceasedChoice patient={patient as Fields} />}
        onChange={found => {
          // Null when the search field is cleared, in which case the search stays open.
          const patient = found as Fields | null;
          // Somebody who is recorded as dead already has a time of death.
          if (patient) setChosen({ patient, diedAt: asText(patient.deceasedDate) });
        }}
      />
    </Dialog>
  );
}

type RegistrationProps = DeathDialogProps & { deceased: NonNullable<DeathDialogProps['deceased']> };

/**
 * The second step, mounted only once a patient is settled, so the hooks below can rely on having
 * one.
 */
function Registration({ rights, staff, deceased, onRegistered, onClose }: RegistrationProps) {
  const { isNurse } = rights;
  // This fuller record feeds title, checks and saving, while the id comes from the patient who was
  // handed in and is there from the first render.
  const patient = useWholePatient(deceased.patient);
  const { allergies } = usePatientAllergies(deceased.patient);
  const patientId = idOf(deceased.patient);
  // Loaded anew if the patient changes. Until it arrives, or if it fails, `where.data` is empty,
  // and the code below has to tell that apart from having no stay.
  const where = useLoaded({
    choice: [patientId],
    load: signal => findWhereabouts(patientId, signal),
  });
  const prompt = usePrompt();
  // The picked option is held beside the form, which keeps only its text and codes. Restored
  // typing brings the text back but not this option.
  const [diagnosis, setDiagnosis] = useState<DiagnosisOption | null>(null);
  const name = patientName(patient);
  // An empty note becomes undefined, so no blank description is passed to the time field.
  const clockNote = facilityClockNote(useRosterZone()) || undefined;

  const ward = where.data?.stay?.ward;
  // "Facility" on the certificate of somebody who was found dead at home would stay there for good.
  const isPlaceKnown = !where.data || Boolean(ward || where.data.emergencyVisit);

  /** Whoever was declared dead by mistake may have lost their bed, and gets no medicine until somebody orders it anew. */
  const isDeathMeant = (form: DeathForm) => {
    // The place is named from the stay first, then the emergency visit. Loaded whereabouts with
    // neither add nothing to the text, while whereabouts that never loaded are openly called
    // unknown.
    const stay = where.data?.stay;
    const noStay = where.data ? '' : ' · where they are is not known';
    const place = stay ? ` · ${placeOfStay(stay)}` : where.data?.emergencyVisit ? ' · Emergency' : noStay;
    // With the time unknown only the day is shown, as whatever stands in the disabled time field
    // does not count.
    const time = form.isTimeUnknown
      ? formatDay(form.dateOfDeath, 'short')
      : formatDateTime(`${form.dateOfDeath}T${form.timeOfDeath}`, 'short');
    // The sentence about stay and bed is left out once the whereabouts are loaded and show neither
    // a ward nor an emergency visit: such a person has no bed to give up.
    return prompt.confirm({
      title: `Register the death of ${name}?`,
      message: (
        <>
          <b>
            <IdentityLine of={patient} />
          </b>
          {place}. Died {time}.
          <br />
          {isPlaceKnown && 'Their stay ends, their bed goes to the next patient. '}All medicines and orders
          stop. None of this comes back by itself.
        </>
      ),
      confirmLabel: 'Register death',
      cancelLabel: 'Go back',
      danger: true,
    });
  };
  // Starts from the time and place that the caller knew, if any. Saving asks first and registers
  // afterwards, and only a finished registration reaches `onDone`.
  const draft = useDraft({
    first: firstDeathForm({ diedAt: deceased.diedAt, place: deceased.place ?? '' }),
    // The same flags that draw the asterisks go into the check, so that both can agree on whether
    // manner and place are required.
    check: form => checkDeath(form, { isNurse, isPlaceKnown, dateOfBirth: patient.dateOfBirth }),
    save: async form => {
      // Going back has to throw: a plain return would count as saved, and the steps after it read
      // a message and a death from the result.
      if (!(await isDeathMeant(form))) throw new Error('Nothing has been registered yet.');
      // The last argument is the known whereabouts, with the ward ahead of "Emergency"; it is
      // falsy where neither is known.
      return registerDeath(patient, form, ward || (where.data?.emergencyVisit && 'Emergency'));
    },
    done: ({ message }) => message,
    failed: 'The death could not be registered.',
    onDone: ({ death }) => onRegistered(death),
  });
  const { values, change, field } = draft;
  // The patient's id keeps the typing for two people apart, and the common beginning lets the
  // search step find both.
  const place = `${BEGUN} ${patientId}`;
  // Somebody else may lie in that bay by then.
  const { morgueBayId, morgueBay, ...typed } = values;
  // Holds the form without the bay, so reopening it means choosing a bay again.
  const kept: BegunDeath = { patient: { _id: patientId, name }, form: typed };
  // Read once, on the first render and before useKeptTyping runs below, which is given undefined
  // as long as the draft has nothing unsaved.
  const [begun] = useState(() => keptTyping<BegunDeath>(place)?.form);
  useKeptTyping(place, draft.unsaved ? kept : undefined, draft);
  // The ref keeps the function of the first render, with the typing found then; the functions made
  // on later renders are dropped.
  const restore = useRef(() => begun && change(begun));
  // Runs once after mounting. A second run would put the old typing over what has been entered
  // since. The kept part is merged in, so fields it lacks hold their first values.
  useEffect(() => void restore.current(), []);

  // Nurses do not see the chain of causes, contributing conditions, address or nationality, and
  // may leave the manner open. The ward or "Emergency" stands in the place field as a placeholder
  // only, not as a typed value. "Use" on the known contact replaces the whole list of relatives
  // with that one person. A newly added cause is empty and so takes the focus; edits and removals
  // pass on a new array and leave the old one unchanged.
  return (
    <FormDialog
      title={<PatientTitle title="Register a death" patient={patient} allergies={allergies} />}
      size={820}
      draft={draft}
      submit="Register death"
      danger
      onClose={onClose}
    >
      <div className="de-form">
        <SimpleGrid cols={3} spacing="sm">
          <DateInput label="Date of death" withAsterisk {...field('dateOfDeath')} />
          <TimeInput
            label="Time of death"
            withAsterisk={!values.isTimeUnknown}
            disabled={values.isTimeUnknown}
            description={clockNote}
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            {...field('timeOfDeath')}
          />
          <Checkbox label="The time is not known" mt={30} {...draft.tick('isTimeUnknown')} />
          <TextInput
            label="Place of death"
            withAsterisk={!isPlaceKnown}
            placeholder={ward || (where.data?.emergencyVisit ? 'Emergency' : isPlaceKnown ? 'Facility' : '')}
            {...field('bodyLocation')}
          />
          <Select
            label="Manner of death"
            withAsterisk={!isNurse}
            placeholder={isNurse ? 'The doctor may decide' : 'Choose'}
            clearable={isNurse}
            data={[...MANNERS_AT_REGISTRATION]}
            {...choiceOf(draft, 'mannerOfDeath')}
          />
          <StaffSearch
            label="Certifying doctor"
            required
            search={(text, signal) => findCertifiers(staff, text, signal)}
            itemKey={certifierKey}
            value={values.pronouncingDoctor}
            error={field('pronouncingDoctor').error as string}
            onChange={pronouncingDoctor => change({ pronouncingDoctor })}
          />
        </SimpleGrid>

        <Fieldset legend="Cause of death">
          <DiagnosisCombobox
            label="Immediate cause"
            required
            value={values.causeOfDeath}
            item={diagnosis}
            error={field('causeOfDeath').error as string}
            placeholder="Search diagnoses, or write it"
            onChange={(causeOfDeath, item) => {
              setDiagnosis(item);
              // Text and codes change together. Writing freely after picking a diagnosis gives no
              // item, and the codes are emptied, so that the code of the earlier pick does not
              // stay beside other words.
              change({
                causeOfDeath,
                causeOfDeathIcdCode: item?.icdCode ?? '',
                codeSetKey: item?.codeSetKey ?? '',
              });
            }}
          />
          {!isNurse && (
            <>
              {values.causeSequence.map((cause, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a cause has no name of its own
                <Group key={index} gap={6} wrap="nowrap" mt="xs">
                  <Text size="sm" c="gray.7" w={46}>
                    due to
                  </Text>
                  <TextInput
                    flex={1}
                    aria-label={`Due to, ${index + 1}`}
                    value={cause}
                    autoFocus={cause === ''}
                    onChange={event =>
                      change({ causeSequence: values.causeSequence.with(index, event.currentTarget.value) })
                    }
                  />
                  <ActionIcon
                    aria-label={`Remove cause ${index + 1}`}
                    onClick={() =>
                      change({ causeSequence: values.causeSequence.filter((_, at) => at !== index) })
                    }
                  >
                    <IconX size={16} />
                  </ActionIcon>
                </Group>
              ))}
              <Button
                variant="subtle"
                size="compact-sm"
                mt={6}
                leftSection={<IconPlus size={14} />}
                onClick={() => change({ causeSequence: [...values.causeSequence, ''] })}
              >
                Add what it was due to
              </Button>
              <TextInput
                label="Other conditions that contributed"
                mt="xs"
                {...field('contributingConditions')}
              />
            </>
          )}
        </Fieldset>

        <Fieldset legend="Next of kin">
          <KnownContact patient={patient} onUse={kin => change({ nextOfKin: [kin] })} />
          <NextOfKinRows rows={values.nextOfKin} onChange={nextOfKin => change({ nextOfKin })} />
        </Fieldset>

        <SimpleGrid cols={3} spacing="sm">
          <BayChoice
            value={values.morgueBayId}
            onChange={(morgueBayId, morgueBay = '') => change({ morgueBayId, morgueBay })}
          />
          <TextInput label="Witness" {...field('witnessName')} />
          <TextInput label="Designation of the witness" {...field('witnessDesignation')} />
          {!isNurse && (
            <>
              <TextInput label="Address" placeholder="As in the patient's record" {...field('address')} />
              <TextInput
                label="Nationality"
                placeholder="As in the patient's record"
                {...field('nationality')}
              />
            </>
          )}
        </SimpleGrid>
        <Textarea label="Clinical notes" autosize minRows={2} {...field('clinicalNotes')} />

        {rights.isAdmin && (
          <Fieldset legend="Autopsy">
            <Checkbox label="Order an autopsy with the registration" {...draft.tick('requestAutopsy')} />
            {values.requestAutopsy && (
              <SimpleGrid cols={3} spacing="sm" mt="sm">
                <Select
                  label="Priority"
                  allowDeselect={false}
                  data={POSTMORTEM_PRIORITIES.options}
                  {...field('autopsyPriority')}
                />
                <ExaminingDoctor
                  value={values.autopsyDoctorId}
                  onChange={autopsyDoctorId => change({ autopsyDoctorId })}
                />
                <TextInput label="Reason" {...field('autopsyReason')} />
              </SimpleGrid>
            )}
          </Fieldset>
        )}
      </div>
    </FormDialog>
  );
}

interface KnownContactProps {
  patient: Fields;
  /**
   * Takes the relation after translation through RELATIONS, not as the record words it.
   */
  onUse: (kin: { name: string; relation: string; phone: string }) => void;
}

/**
 * Keys are lower case, as the relationship is lowered before the lookup: "Wife" becomes "wife" and
 * is handed over as "spouse". A word without an entry, such as "uncle", is kept as it is.
 */
const RELATIONS: Readonly<Record<string, string>> = {
  mother: 'parent',
  father: 'parent',
  son: 'child',
  daughter: 'child',
  brother: 'sibling',
  sister: 'sibling',
  husband: 'spouse',
  wife: 'spouse',
  partner: 'spouse',
};

/** Whom the patient had named; a press takes them over, nothing else does. */
function KnownContact({ patient, onUse }: KnownContactProps) {
  const [name, relation, phone] = [
    asText(patient.emergencyContactName),
    asText(patient.emergencyContactRelationship).toLowerCase(),
    asText(patient.emergencyContactPhone),
  ];
  // A contact without a name is not offered, even if a phone number is recorded.
  if (!name) return null;
  return (
    <Text size="sm" c="gray.7" mb="xs">
      In the patient's record: {[name, relation, phone].filter(Boolean).join(', ')}{' '}
      <Button
        variant="subtle"
        size="compact-xs"
        onClick={() => onUse({ name, relation: RELATIONS[relation] ?? relation, phone })}
      >
        Use
      </Button>
    </Text>
  );
}

/**
 * The empty string stands for no choice. The optional name comes along only from the choice of a
 * bay, as its bay number; the choice of a doctor passes the id alone.
 */
interface ChoiceProps {
  value: string;
  onChange: (value: string, name?: string) => void;
}

/** Only bays in which nobody lies. */
function BayChoice({ value, onChange }: ChoiceProps) {
  // Reloads when the morgue bays change, so a bay taken elsewhere can leave the list while the
  // form is open.
  const bays = useLoaded({
    remember: 'morgue bays',
    // The list of the deceased shares this answer.
    load: signal => morgueBayService.getAll({ limit: 200 }, signal),
    changes: ['morgue-bays'],
  });
  // The limit of 200 applies to bays of whatever status; the free ones are picked out afterwards.
  // While loading the list is empty, which is why the placeholder looks at `bays.data` before it
  // says that none is free.
  const free = (bays.data ?? []).filter(({ status }) => status === 'available');
  // The Select wants null for no choice, the form an empty string, so both directions convert.
  // Clearing passes no bay number, and the dialog then empties the number along with the id. The
  // error shows only if there is no earlier list to choose from, and it does not stop the
  // registration.
  return (
    <Select
      label="Morgue bay"
      clearable
      searchable
      placeholder={bays.data ? (free.length > 0 ? 'Not placed yet' : 'No bay is free') : 'Loading…'}
      error={bays.error && !bays.data ? 'The bays could not be loaded. Choose one later.' : undefined}
      data={free.map(({ _id, bayNumber, label }) => ({
        value: _id,
        label: [bayNumber, label].filter(Boolean).join(' · '),
      }))}
      value={value || null}
      onChange={bay => onChange(bay ?? '', free.find(({ _id }) => _id === bay)?.bayNumber)}
    />
  );
}

/**
 * Mounted only after the autopsy box is ticked, so the doctors are not loaded for a registration
 * without one.
 */
function ExaminingDoctor({ value, onChange }: ChoiceProps) {
  const doctors = useLoaded({ load: signal => postmortemService.getAssignableDoctors({}, signal) });
  // May stay empty, as the doctor can be assigned later; a failed load says the same and leaves
  // the rest of the form usable.
  return (
    <Select
      label="Examining doctor"
      clearable
      searchable
      placeholder="Assign later"
      error={
        doctors.error && !doctors.data ? 'The doctors could not be loaded. Assign one later.' : undefined
      }
      data={(doctors.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
      value={value || null}
      onChange={doctor => onChange(doctor ?? '')}
    />
  );
}
