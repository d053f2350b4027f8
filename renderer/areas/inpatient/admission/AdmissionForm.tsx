/*
 * Draws one form for admitting a patient, sending them to the emergency department and moving them
 * between beds. useAdmission holds the draft, the patient, the loaded wards and beds and the state
 * derived from them; the components here read that one object and call its functions. Patient and
 * mode come first, unless the caller has fixed them, and the mode decides which fields follow.
 * PresentStay reports what the lookup of an open stay found and can switch the mode, and
 * Destination asks for the ward and the bed.
 */
import {
  Alert,
  Button,
  Group,
  Select,
  SimpleGrid,
  Text,
  Textarea,
  TextInput,
  VisuallyHidden,
} from '@mantine/core';
import { IconAlertTriangle, IconBed } from '@tabler/icons-react';
import { TRIAGE_LEVELS } from '#areas/emergency/services/triageLevels';
import { BedPicker } from '#ui/clinical/BedPicker';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { LoadFailed } from '#ui/data/Loaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { patientName } from '#ui/people/patientFacts';
import { AboutPatient } from '../shared/AboutPatient';
import type {
  AdmissionOutcome,
  AdmitTransferModalProps,
  AdmitTransferMode,
  InpatientPerson,
} from '../shared/admissionTypes';
import { patientCondition } from '../vocabulary';
import { getsFirstBed, isFreshAdmission, isInEmergency, isTransfer, needsBed } from './admissionRules';
import { type AdmissionFormState, UNCHECKED_WARD, uncheckedStay, useAdmission } from './useAdmission';

/**
 * The level is the last character of the key, so a key ending in 3 reads "Level 3: …". This holds
 * for levels of one digit; a key ending in 10 would read as level 0.
 */
const PRIORITIES = Object.entries(TRIAGE_LEVELS).map(([value, label]) => ({
  value,
  label: `Level ${value.slice(-1)}: ${label}`,
}));

/**
 * The Record type makes the compiler demand a title for each mode, so a new mode cannot be added
 * without one. SUBMIT is tied to the modes in the same way.
 */
const TITLES: Record<AdmitTransferMode, string> = {
  'opd-to-ipd': 'Admit to a ward',
  'ed-to-ipd': 'Admit to a ward',
  'emergency-admit': 'Admit as an emergency',
  'opd-to-ed': 'Send to the emergency department',
  'ipd-transfer': 'Move to another bed',
};
/**
 * Wording of the submit button. A patient who gets a first bed sees "Give this bed" instead,
 * whatever the mode says here.
 */
const SUBMIT: Record<AdmitTransferMode, string> = {
  'opd-to-ipd': 'Admit',
  'ed-to-ipd': 'Admit',
  'emergency-admit': 'Admit',
  'opd-to-ed': 'Send to emergency',
  'ipd-transfer': 'Move',
};

interface AdmissionFormProps extends AdmitTransferModalProps {
  /**
   * Handed on to useAdmission with the other props; the markup below does not call it.
   */
  onDone: (outcome: AdmissionOutcome) => void;
}

/** Who goes where: one form for all ways into a ward and between beds. */
export function AdmissionForm(props: AdmissionFormProps) {
  const admission = useAdmission(props);
  const { draft, form, patient, modes, state } = admission;
  // Empty until somebody chooses or the caller sets it, so the code below tests it before looking
  // up texts by it.
  const { mode } = form;
  const isFirstBed = getsFirstBed(state);
  // The first match wins: a first bed, then the title of the mode, then "Admit" when a bed was
  // handed in but no mode is chosen, and otherwise the general title. The first bed has to be
  // tested before the mode, since a mode of its own would otherwise set the title.
  const title = isFirstBed ? 'Give a bed' : mode ? TITLES[mode] : props.bed ? 'Admit' : 'Admit or transfer';
  // Spreads the binding of one draft field into an input. The selects set value again after the
  // spread, because the later prop wins and Mantine expects null, not an empty text, for no
  // choice.
  const { field } = draft;
  // Doctor, department and condition are asked only for a new admission; a move within a stay does
  // without them.
  const isFresh = isFreshAdmission(state);
  // Patient and mode are asked for only if the props do not fix them. A move asks for its reason
  // except when it gives the first bed, while a complaint is required for an emergency admission
  // or when no open visit supplies one. The doctor is required unless the patient has a usual one
  // or the device is offline.
  return (
    <FormDialog
      title={patient ? <AboutPatient title={title} patient={patient} /> : title}
      size={640}
      draft={draft}
      submit={isFirstBed ? 'Give this bed' : mode ? SUBMIT[mode] : 'Admit'}
      onClose={props.onClose}
    >
      {!props.patient && (
        <PatientSearch
          label="Patient"
          required
          mb="sm"
          value={patient ?? null}
          onChange={found => admission.choosePatient(found as InpatientPerson | null)}
        />
      )}
      {!props.mode && (
        <Select
          label="Transfer type"
          placeholder="Choose what happens"
          required
          data={modes}
          allowDeselect={false}
          mb="sm"
          value={mode || null}
          onChange={value => value && admission.chooseMode(value as AdmitTransferMode)}
        />
      )}
      {patient && modes.length === 0 && !props.mode && (
        <Alert color="info" mb="sm">
          You have no right to admit or move patients. Ask an administrator.
        </Alert>
      )}
      <PresentStay admission={admission} />
      {(needsBed(mode) || props.bed) && <Destination admission={admission} />}
      {(state.isManual || mode === 'emergency-admit') && !isTransfer(mode) && (
        <Textarea
          label="Chief complaint / reason"
          description={state.isManual ? 'No open visit was found that says it.' : undefined}
          autosize
          minRows={2}
          required
          mb="sm"
          {...field('chiefComplaint')}
        />
      )}
      {isTransfer(mode) && !isFirstBed && (
        <Textarea label="Reason for the move" autosize minRows={2} required mb="sm" {...field('reason')} />
      )}
      {isFresh && (
        <>
          <SimpleGrid cols={2} spacing="sm" mb="sm">
            <StaffSearch
              label="Admitting doctor"
              staffRole="Doctor"
              description={
                admission.usualDoctor.id && !admission.doctor
                  ? `${admission.usualDoctor.name || 'The patient’s doctor'}, unless you choose another`
                  : state.isOffline
                    ? 'May follow once there is a connection'
                    : undefined
              }
              required={!admission.usualDoctor.id && !state.isOffline}
              value={admission.doctor}
              onChange={admission.setDoctor}
            />
            <Select
              label="Department"
              data={admission.departments}
              placeholder={admission.usualDepartment}
              searchable
              clearable
              {...field('department')}
              value={form.department || null}
            />
          </SimpleGrid>
          <SegmentChoice
            label="Condition"
            options={patientCondition.options}
            value={form.condition || null}
            onChange={value => draft.change({ condition: value ?? '' })}
          />
          {!form.condition && (
            <Text size="xs" c="dimmed" mb="sm">
              {mode === 'emergency-admit'
                ? 'Recorded as critical unless you choose.'
                : 'Not assessed unless you choose.'}
            </Text>
          )}
        </>
      )}
      {(mode === 'emergency-admit' || (mode === 'opd-to-ed' && state.isManual)) && (
        <Select
          label="Emergency priority"
          data={PRIORITIES}
          clearable
          mb="sm"
          {...field('priority')}
          value={form.priority || null}
        />
      )}
      {mode && <TextInput label="Notes" mb="md" {...field('notes')} />}
    </FormDialog>
  );
}

/** Whether the patient lies in a ward already, or does not although they should be moved out of one. */
function PresentStay({ admission }: { admission: AdmissionFormState }) {
  const { state, encounter, patient, form, goOnAnyway, chooseMode } = admission;
  // What is worth telling depends on both the patient and the mode, so nothing is said until both
  // are known.
  if (!patient || !form.mode) return null;
  const name = patientName(patient);
  // Mostly there is nothing to tell: a line that goes again would move the fields under somebody's hand.
  if (encounter.loading) return <VisuallyHidden role="status">Looking for the open visit…</VisuallyHidden>;
  // A failed lookup is reported before the state is used, because the absence of a stay means
  // nothing if the lookup did not work.
  if (encounter.error)
    return (
      <LoadFailed
        what="Failed to look up patient records"
        error={encounter.error}
        onRetry={encounter.reload}
        busy={encounter.refreshing}
      />
    );
  // The result of the lookup, and whether the user has chosen to go on in spite of a warning.
  const { open, isAnyway } = state;
  // An admission may still go on, but whoever makes it should know that it may be the second one.
  if (open.isUnsure)
    return (
      <LoadFailed
        what={uncheckedStay(patient)}
        error={undefined}
        onRetry={encounter.reload}
        busy={encounter.refreshing}
      />
    );
  // A move needs an existing stay, so the meaning is turned round here: a found admission is the
  // normal case and says nothing, while a missing one is the warning. For the other modes below,
  // the found admission is what has to be pointed out.
  if (isTransfer(form.mode)) {
    if (open.admissionId) return null;
    // Somebody in the emergency department has no ward bed to be moved from. The button switches
    // this same form to an admission from there instead of making the user start again.
    if (open.emergencyVisitId)
      return (
        <Alert
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          mb="sm"
          title={`${name} is in the emergency department`}
        >
          <Button size="xs" variant="default" onClick={() => chooseMode('ed-to-ipd')}>
            Admit from emergency
          </Button>
        </Alert>
      );
    // The first showing offers "Admit and transfer". Once that is pressed, isAnyway is set, the
    // button goes, and the text explains that an admission is created first with the reason of the
    // move.
    return (
      <Alert color="warning" icon={<IconAlertTriangle size={18} />} mb="sm" title={`${name} is not admitted`}>
        <Group justify="space-between">
          {isAnyway
            ? 'An admission is created first, with the reason of the move.'
            : 'There is no stay that could be moved to another bed.'}
          {!isAnyway && (
            <Button size="xs" variant="default" onClick={goOnAnyway}>
              Admit and transfer
            </Button>
          )}
        </Group>
      </Alert>
    );
  }
  // Stands after the branch for moves because that branch still has something to say once the user
  // goes on anyway. The warnings below have been answered by then and disappear.
  if (isAnyway) return null;
  // Reached without an admission but with the patient in emergency. The two ways out are offered
  // only for 'opd-to-ipd', where the choice between an emergency and an elective admission is
  // open; the other modes show the title alone.
  if (!open.admissionId && isInEmergency(state))
    return (
      <Alert
        color="warning"
        icon={<IconAlertTriangle size={18} />}
        mb="sm"
        title={`${name} is in the emergency department`}
      >
        {form.mode === 'opd-to-ipd' && (
          <Group gap="xs">
            <Button size="xs" variant="default" onClick={() => chooseMode('ed-to-ipd')}>
              Admit from emergency
            </Button>
            <Button size="xs" variant="subtle" color="warning" onClick={goOnAnyway}>
              Admit as elective
            </Button>
          </Group>
        )}
      </Alert>
    );
  // With neither an admission nor an emergency stay there is nothing in the way of a new
  // admission.
  if (!open.admissionId) return null;
  // Going on here has a cost, so the text names it before the buttons: the present stay ends, and
  // with it the medicines its ward gives. The plain button leads to a transfer, which keeps the
  // stay, and the subtle one to a second admission.
  return (
    <Alert
      color="warning"
      icon={<IconAlertTriangle size={18} />}
      mb="sm"
      title={`${name} already has an active admission`}
    >
      <p style={{ margin: '0 0 8px' }}>
        {open.place || 'Without a bed so far'}. A new admission ends this stay, with what its ward gives: such
        medicines have to be ordered anew.
      </p>
      <Group gap="xs">
        <Button size="xs" variant="default" onClick={() => chooseMode('ipd-transfer')}>
          Transfer bed or ward
        </Button>
        <Button size="xs" variant="subtle" color="warning" onClick={goOnAnyway}>
          Proceed Anyway
        </Button>
      </Group>
    </Alert>
  );
}

/** The ward and the bed, or the one that was chosen on the beds' screen. */
function Destination({ admission }: { admission: AdmissionFormState }) {
  // A fixedBed was chosen before the form opened, so it is shown as a notice and cannot be changed
  // here. Without one the user picks the ward first, as the bed picker is told whether a ward is
  // set.
  const { form, draft, wards, beds, fixedBed, state, chooseWard, acknowledgeGender } = admission;
  // Present while the policy of the ward and the recorded gender of the patient call for a
  // warning; acknowledgeGender is the user's answer to it.
  const { genderWarning } = state;
  // A failed load of the wards counts only while there are no earlier wards to show. With the
  // selects it appears as an error on the ward field; with a fixed bed that field is missing, so a
  // notice with a retry takes its place. The bed picker gets null for a failed load, which differs
  // from the undefined of beds that have not arrived. A ward without a count reads "(0 free)".
  return (
    <>
      {fixedBed ? (
        <Alert color={fixedBed.reservation ? 'warning' : 'info'} icon={<IconBed size={18} />} mb="sm">
          Bed <b>{fixedBed.bedNumber}</b>, {fixedBed.wardName}
          {fixedBed.reservation && (
            <>
              {' · '}
              <b>{fixedBed.reservation}</b>: give it only to whom it was kept for.
            </>
          )}
        </Alert>
      ) : (
        <SimpleGrid cols={2} spacing="sm" mb="sm">
          <Select
            label="Ward"
            placeholder={wards.loading ? 'Loading…' : 'Choose a ward'}
            error={wards.error && !wards.data ? 'The wards could not be loaded.' : undefined}
            data={(wards.data ?? []).map(({ id, name, availableBeds = 0 }) => ({
              value: id,
              label: `${name} (${availableBeds} free)`,
            }))}
            searchable
            allowDeselect={false}
            required
            value={form.wardId || null}
            onChange={wardId => chooseWard(wardId ?? '')}
          />
          <BedPicker
            beds={beds.error && !beds.data ? null : beds.data}
            hasWard={form.wardId !== ''}
            required
            value={form.bedId}
            onChange={bedId => draft.change({ bedId })}
          />
        </SimpleGrid>
      )}
      {fixedBed && !wards.data && Boolean(wards.error) && (
        <LoadFailed
          what={UNCHECKED_WARD}
          error={wards.error}
          onRetry={wards.reload}
          busy={wards.refreshing}
        />
      )}
      {genderWarning && (
        <Alert
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          mb="sm"
          title={`${genderWarning.wardName} is ${genderWarning.policy}`}
        >
          <Group justify="space-between">
            The patient is recorded as {genderWarning.patientGender}.
            <Button size="xs" variant="default" onClick={acknowledgeGender}>
              Go on anyway
            </Button>
          </Group>
        </Alert>
      )}
    </>
  );
}
