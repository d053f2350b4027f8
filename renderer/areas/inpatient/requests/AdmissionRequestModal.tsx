/*
 * Shows the form with which a doctor asks for a bed and turns it into one admission request. One
 * look-up per patient, `findObstacles`, feeds the warnings at the top, the condition and priority
 * suggested from triage, and the checks in `save`. Those checks run in a fixed order and the first
 * that fails throws, which ends the saving before anything is sent. Two acknowledgements,
 * `isMeant` and `isGenderMeant`, are kept beside the draft and let the checks for a stay and for
 * the ward's gender policy pass. A request that is already pending has no such way round.
 */
import { Alert, Button, Group, Select, SimpleGrid, Textarea } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentsOf, departmentsService } from '#areas/departments/services/departmentsService';
import { criticalFindings } from '#areas/emergency/services/criticalFindings';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { getFacilityId } from '#core/session/sessionStore';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import { isPending, writeNotes } from '../beds/transferRules';
import { bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { isRequestWaiting } from '../services/waitingPlacements';
import { findWhereabouts, placeOfStay } from '../services/whereabouts';
import { usualDepartmentOf } from '../setup/wardRules';
import { AboutPatient } from '../shared/AboutPatient';
import type { AdmissionRequestModalProps } from '../shared/admissionTypes';
import { personId } from '../shared/personId';
import { genderPolicyText, wardGenderWarning } from '../shared/wardGenderWarning';
import { patientCondition } from '../vocabulary';
import { presetOf, REQUEST_PRIORITIES } from './requestRules';
import { sendRequest } from './sendRequest';
import { useWards, WishedBed } from './WishedBed';

/**
 * Thrown by `save`; the warning it speaks of is the alert with "Ask anyway", which therefore has
 * to stay above the fields.
 */
const ADMITTED =
  'This patient already has an active admission. Please acknowledge the warning above before proceeding.';
const ASKED = 'An admission request for this patient is already pending admin approval.';
/**
 * Serves twice: as the heading over a failed look-up and as the error of a `save` that could not
 * find out either.
 */
const UNCHECKED = 'Whether the patient is admitted already could not be checked.';
const NOT_JUDGED = 'Please choose the priority: how urgent it is could not be taken from triage.';
const NOT_ENABLED =
  'Admission requests are not enabled for your account. Please ask an admin to admit the patient.';

/** Whether the patient lies in a ward, or somebody has asked for a bed already. */
async function findObstacles(patientId: string, signal?: AbortSignal) {
  // The three look-ups run side by side, and one that fails rejects the whole, so a caller never
  // mistakes half an answer for "no obstacle". `isRequestWaiting` is not given the signal, so an
  // abort does not reach it.
  const [{ stay, emergencyVisit }, transfers, isWaiting] = await Promise.all([
    findWhereabouts(patientId, signal),
    bedManagementService.getPatientTransfers(patientId, {}, signal),
    isRequestWaiting(patientId),
  ]);
  // The list holds other moves too, so an entry counts only if it is an admission and `isPending`
  // holds for it. A pending transfer to another ward does not block the form.
  const asked = transfers.some(each => each.requestType === 'admission' && isPending(each));
  return { stay, emergencyVisit, isAsked: asked || isWaiting };
}

/**
 * What is known of somebody's urgency. Where the emergency visit could not be read, nobody has triaged them or the values
 * contradict the level that somebody chose, the doctor has to say it.
 */
function presetOfPatient(found?: { emergencyVisit?: EmergencyVisit }): ReturnType<typeof presetOf> {
  // Nothing is known yet, or the look-up failed: an empty preset leaves the priority open, and
  // `save` then insists on a choice.
  if (!found) return {};
  const visit = found.emergencyVisit;
  // Looked up, and there is no emergency visit: unlike the case above this is an answer, so the
  // request starts as routine, with no condition suggested.
  if (!visit) return { priority: 'routine' };
  const isGrave = ['level_1', 'level_2'].includes(visit.priority);
  // A `level_3` visit with one critical finding gives an empty preset, while without findings it
  // gives "warning" and "urgent". A `level_2` visit keeps "critical" and "urgent" whatever the
  // findings are, since they do not contradict so grave a level.
  return isGrave || criticalFindings(visit).length === 0 ? presetOf(visit.priority) : {};
}

/** A doctor asks for a patient to be admitted; an administrator gives the bed. */
export function AdmissionRequestModal({ patient, onClose, onSuccess }: AdmissionRequestModalProps) {
  const patientId = personId(patient);
  const [isMeant, setMeant] = useState(false);
  // Belongs to the ward chosen at that moment; choosing a ward takes it back.
  const [isGenderMeant, setGenderMeant] = useState(false);
  const obstacles = useLoaded({ choice: [patientId], load: signal => findObstacles(patientId, signal) });
  // Worked out on each render and never written into the draft, so the draft still tells what the
  // doctor chose from what triage suggested.
  const preset = presetOfPatient(obstacles.data);
  const wards = useWards();
  const departments = useLoaded({
    load: async signal => departmentsOf(await departmentsService.getForNewWork({}, signal)),
  });
  // `condition` and `priority` start as undefined, not as empty strings, because `??` falls back
  // to the preset only for null or undefined. With an empty string the suggestion would be neither
  // shown nor sent.
  const draft = useDraft({
    first: {
      wardId: '',
      bedId: '',
      requirements: [] as string[],
      complaint: '',
      notes: '',
      condition: undefined as string | undefined,
      priority: undefined as string | undefined,
      department: '',
    },
    // Uses what the form has loaded, or else looks it up afresh; a failure of that becomes
    // undefined and is judged by the third check. A stay found only now still stops the saving,
    // and the reload after it brings up the alert in which it can be acknowledged.
    save: async form => {
      // Pressed while it is still looked up, nobody is free of a stay or a request.
      const known = obstacles.data ?? (await findObstacles(patientId).catch(() => undefined));
      if (known?.stay && !isMeant) throw new Error(ADMITTED);
      // Without a connection the look-up above fails, and one may have been asked for here all the same.
      if (known?.isAsked || (await isRequestWaiting(patientId))) throw new Error(ASKED);
      // What the form has said already keeps nobody from asking.
      if (!known && !obstacles.error) throw new Error(UNCHECKED);
      // Taken from `known` and not from `preset`: a look-up made just now may have found a visit
      // that the rendered form had not seen.
      const presumed = presetOfPatient(known);
      if (!form.wardId) throw new Error('Please select a destination ward.');
      const ward = wards.data?.find(({ id }) => id === form.wardId);
      // The same call decides about the alert in the form, so what stops the saving here is also
      // what the doctor can see and acknowledge there.
      const warning = wardGenderWarning(ward, patient, isGenderMeant);
      if (warning) throw new Error(genderPolicyText(warning));
      const complaint = form.complaint.trim();
      // An empty string counts as an answer for `??`, so it is not replaced by the suggestion, and
      // the request then goes out without a condition.
      const condition = form.condition ?? presumed.condition;
      if (!complaint) throw new Error('Please enter a chief complaint / reason for admission.');
      // The doctor's own choice wins over triage: an untouched field with a `level_2` visit sends
      // "urgent", and a chosen "routine" stays "routine".
      const priority = form.priority ?? presumed.priority;
      if (!priority) throw new Error(NOT_JUDGED);
      const said = writeNotes(form.notes, form.requirements);
      const facilityId = getFacilityId();
      // Optional parts are spread in only when they are filled, so an unset bed or note is missing
      // from the request and not sent as an empty value. The department is the chosen one, else
      // the usual one of the ward, else "General". The bed's requirements go out as a list besides
      // having been passed to `writeNotes`.
      const request = {
        patientId,
        toWardId: form.wardId,
        reason: complaint,
        ...(form.bedId && { toBedId: form.bedId }),
        ...(said && { notes: said }),
        requestMeta: {
          ...(condition && { condition }),
          priority,
          department: form.department || usualDepartmentOf(departments.data ?? [], ward) || 'General',
          wardName: ward?.name ?? 'Ward',
          chiefComplaint: complaint,
          bedRequirements: form.requirements,
          ...(facilityId && { facilityId }),
        },
      };
      // Without a stay this is undefined. With one, the doctor has acknowledged it, as the first
      // check would have thrown otherwise.
      const { bedNumber } = known?.stay ?? {};
      return sendRequest(inpatientAdmissionsService.createAdmissionRequest(request, bedNumber), NOT_ENABLED);
    },
    done: `Bed requested for ${patientName(patient)}`,
    failed: 'Failed to submit admission request.',
    // Whoever lies in a ward by now is asked about above.
    onFailed: obstacles.reload,
    // `onSuccess` is not waited for, so a slow refresh behind the dialog does not hold it open.
    onDone: () => {
      void onSuccess?.();
      onClose();
    },
  });
  // The patient's id is part of the key, so text typed for one patient does not turn up in the
  // form of another. Only the two free texts are named, not the choices.
  useKeptDraft(`admission request ${patientId}`, draft, ['complaint', 'notes']);
  const { field, values, change } = draft;
  const chosenWard = wards.data?.find(({ id }) => id === values.wardId);
  const warning = wardGenderWarning(chosenWard, patient, isGenderMeant);
  return (
    <FormDialog
      title={<AboutPatient title="Ask for an admission" patient={patient} />}
      size={640}
      draft={draft}
      submit="Ask for a bed"
      onClose={onClose}
    >
      {Boolean(obstacles.error) && !obstacles.loading && (
        <LoadFailed
          what={UNCHECKED}
          error={obstacles.error}
          onRetry={obstacles.reload}
          busy={obstacles.refreshing}
        />
      )}
      {obstacles.data?.isAsked && (
        <Alert color="info" mb="sm">
          {ASKED}
        </Alert>
      )}
      {obstacles.data?.stay && !isMeant && (
        <Alert
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          mb="sm"
          title="This patient already has an active admission"
        >
          <Group justify="space-between">
            {placeOfStay(obstacles.data.stay) || 'Without a bed so far'}
            <Button size="xs" variant="default" onClick={() => setMeant(true)}>
              Ask anyway
            </Button>
          </Group>
        </Alert>
      )}
      <WishedBed
        wards={wards}
        value={values}
        onChange={changes => {
          // Consent given for one ward says nothing about the next. Changes of the bed or its
          // requirements carry no `wardId` and leave the consent as it is.
          if (changes.wardId !== undefined) setGenderMeant(false);
          change(changes);
        }}
      />
      {warning && (
        <Alert
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          mb="sm"
          title={`${warning.wardName} is ${warning.policy}`}
        >
          <Group justify="space-between">
            The patient is recorded as {warning.patientGender}.
            <Button size="xs" variant="default" onClick={() => setGenderMeant(true)}>
              Go on anyway
            </Button>
          </Group>
        </Alert>
      )}
      <Textarea
        label="Chief complaint / reason"
        autosize
        minRows={2}
        required
        mb="sm"
        {...field('complaint')}
      />
      <SimpleGrid cols={3} spacing="sm" mb="sm">
        <Select
          label="Condition"
          placeholder="Not assessed"
          data={patientCondition.options}
          clearable
          {...field('condition')}
          value={(values.condition ?? preset.condition) || null}
        />
        <Select
          label="Priority"
          placeholder="Choose"
          required
          data={REQUEST_PRIORITIES}
          allowDeselect={false}
          {...field('priority')}
          value={values.priority ?? preset.priority ?? null}
        />
        <Select
          label="Department"
          placeholder={chosenWard && usualDepartmentOf(departments.data ?? [], chosenWard)}
          data={departments.data?.flatMap(({ name }) => name || []) ?? []}
          searchable
          clearable
          {...field('department')}
        />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
