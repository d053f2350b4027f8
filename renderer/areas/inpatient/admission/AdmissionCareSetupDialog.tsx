/*
 * Offers to set up care for a patient who has just been admitted: a doctor, a nurse, starter tasks
 * and the admission forms. The roster of the bed is loaded for the current shift and proposes
 * people, but whatever the user picks or clears takes precedence over it. The chosen people then
 * decide which tasks can be ticked. Saving waits until the forms bar and the roster are there,
 * hands everything to saveCareSetup in one call and closes the dialog once that is done, even if
 * parts of it had problems.
 */
import { Button, Checkbox, Chip, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { PatientFormsBar, useFormsBarReady } from '#areas/forms/shared/PatientFormsBar';
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { useAllThere } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useUnread } from '#ui/dialogs/useUnread';
import { Toast } from '#ui/feedback/Toast';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { patientName } from '#ui/people/patientFacts';
import { AboutPatient } from '../shared/AboutPatient';
import type { AdmissionCareSetupDialogProps } from '../shared/admissionTypes';
import { personId } from '../shared/personId';
import { type CareTeamChoice, choiceOfStaff, rosteredFor, STARTER_TASK_TEMPLATES } from './careSetupRules';
import { saveCareSetup } from './saveCareSetup';

/**
 * Stands in while the roster is loading, has failed or was not asked for, so the code below can
 * rely on two lists.
 */
const NOBODY = { nurses: [], doctors: [] };
const READING_TIME = 12_000;

/** Right after an admission: who looks after the patient, and what is to be done first. All of it is optional. */
export function AdmissionCareSetupDialog(props: AdmissionCareSetupDialogProps) {
  const { patient, admissionId, doctorId, doctorName, wardId, wardName, bedId, bedName, onClose } = props;
  const name = patientName(patient) || 'this patient';
  const patientId = personId(patient);
  // Undefined as long as nobody has chosen: then the roster proposes.
  const [chosenDoctor, setDoctor] = useState<CareTeamChoice | null>();
  // Three states matter: undefined takes the roster's proposal, null means the user emptied the
  // field, and a person is their choice. Starting with null would suppress the proposal.
  const [chosenNurse, setNurse] = useState<CareTeamChoice | null>();
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  // Without a bed there is no roster to ask for, and the pickers start without proposals from it.
  const coverage = useLoaded({
    choice: [bedId],
    when: Boolean(bedId),
    load: async signal =>
      rosteredFor(await nurseWardAssignmentService.getBedCoverage(bedId ?? '', getCurrentShift(), signal)),
  });
  const { nurses, doctors } = coverage.data ?? NOBODY;
  const admitting = doctorId
    ? { id: doctorId, userId: doctorId, name: doctorName || 'Attending doctor', role: 'Doctor' }
    : undefined;
  // The admitting doctor comes before the roster. With a doctorId given and two doctors rostered,
  // the admitting one is proposed and the rostered ones appear as chips. The test is for undefined
  // and not for a falsy value, because a cleared field is null and must stay empty.
  const doctor = chosenDoctor === undefined ? (admitting ?? doctors[0] ?? null) : chosenDoctor;
  // No nurse comes with the admission, so the first one on the roster is proposed, or nobody if
  // that list is empty.
  const nurse = chosenNurse === undefined ? (nurses[0] ?? null) : chosenNurse;
  const isUnread = useUnread();
  const bar = useFormsBarReady();
  // Nobody saves a care team that is not in sight yet.
  const isSeen = useAllThere(bar.ready, coverage);
  const personFor = (role: 'doctor' | 'nurse') => (role === 'doctor' ? doctor : nurse);

  const save = useAction(
    () => {
      // Filtering the templates, rather than walking through the ticks, sends the tasks in the
      // order of the templates, whatever order they were ticked in.
      const tasks = STARTER_TASK_TEMPLATES.filter(({ id }) => ticked.has(id));
      const place = { wardId, wardName, bedId, bedName };
      return saveCareSetup({ patientId, admissionId, patientName: name, doctor, nurse, tasks, ...place });
    },
    {
      done: false,
      failed: 'Could not complete setup',
      // The order of the cases matters: problems are named even if other parts worked, then comes
      // the notice that the work waits for a connection, and only after that the plain success.
      // The list of problems stays for 12 seconds because it can be long.
      onDone: ({ done, problems }, waits) => {
        if (problems.length > 0) Toast.error(`Set up, except: ${problems.join('; ')}.`, READING_TIME);
        else if (waits) Toast.warning('Set up on this device. It is sent once there is a connection.');
        else Toast.success(done > 0 ? 'Care team & tasks set up' : 'Nothing to set up — skipped');
        onClose();
      },
    },
  );
  const toggle = (id: string) =>
    setTicked(before => {
      const next = new Set(before);
      // Set.delete answers false when the id was not there, so one line covers both directions: a
      // ticked id is removed, an unticked one is added. The change is made on a copy, because
      // React would not redraw for the same Set.
      if (!next.delete(id)) next.add(id);
      return next;
    });
  // Missing parts are dropped, so "Ward A" and "Bed 4" read "Ward A · Bed 4", a ward alone stands
  // by itself, and neither reads "Admitted".
  const place = [wardName, bedName].filter(Boolean).join(' · ') || 'Admitted';
  // The save button is marked with aria-disabled while things load, so that it can hold the first
  // focus, which a disabled button cannot. Its click handler therefore has to check isSeen itself,
  // then isUnread, and only then saves. Without a patient id there is nobody to save for, and the
  // dialog just closes.
  return (
    <Dialog
      title={<AboutPatient title={`Set up care for ${name}`} patient={patient} />}
      sub={`${place} — assign the care team and any starter tasks. This is optional.`}
      size={620}
      onClose={onClose}
      busy={save.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={save.busy}>
            Skip for now
          </Button>
          <Button
            onClick={event => !isSeen || isUnread(event) || (patientId ? void save.run() : onClose())}
            disabled={save.busy}
            aria-disabled={!isSeen || undefined}
            data-autofocus
          >
            {save.busy ? 'Saving…' : 'Save & finish'}
          </Button>
        </>
      }
    >
      <ActionError of={save} />
      <PatientFormsBar
        touchpoint="ipd.admission"
        title="Admission forms"
        patientId={patientId}
        patient={patient}
        encounterType="IPD"
        onReady={bar.onReady}
      />
      {/* The names of the roster take room above the tasks. */}
      <Below of={[bar.ready, coverage]}>
        <Text fw={600} mb="xs">
          Care team
        </Text>
        <CareTeamStaffPicker
          label="Attending doctor"
          placeholder="Search doctors…"
          staffRole="Doctor"
          value={doctor}
          onSelect={setDoctor}
        />
        <RosterAlternativeChips options={doctors} current={doctor} onPick={setDoctor} />
        <CareTeamStaffPicker
          label="Primary nurse"
          placeholder="Search nurses…"
          staffRole="Nurse"
          value={nurse}
          onSelect={setNurse}
        />
        <RosterAlternativeChips options={nurses} current={nurse} onPick={setNurse} />
        {Boolean(coverage.error) && (
          <Text size="sm" c="dimmed" mb="sm">
            Who is on the roster for this bed could not be loaded.
          </Text>
        )}
        <Text fw={600} mt="md" mb="xs">
          Starter tasks (optional)
        </Text>
        {STARTER_TASK_TEMPLATES.map(({ id, label, desc, role }) => {
          // A task needs somebody to carry it out. Without a person for its role the box is
          // disabled and drawn unticked, but the id stays in the set, so the tick shows again once
          // somebody is chosen.
          const person = personFor(role);
          return (
            <Checkbox
              key={id}
              mb="xs"
              label={label}
              description={`${desc} · ${person ? `→ ${person.name}` : `Pick a ${role} above to enable`}`}
              disabled={!person}
              checked={ticked.has(id) && person !== null}
              onChange={() => toggle(id)}
            />
          );
        })}
      </Below>
    </Dialog>
  );
}

interface CareTeamStaffPickerProps {
  label: string;
  placeholder: string;
  staffRole: string;
  value: CareTeamChoice | null;
  /**
   * Called with null when the field is emptied, which the dialog keeps apart from a field that was
   * not touched.
   */
  onSelect: (person: CareTeamChoice | null) => void;
}

/** One person of the care team: proposed by the roster, or found by name. */
function CareTeamStaffPicker({ value, onSelect, ...field }: CareTeamStaffPickerProps) {
  // The search field works with staff records and the dialog with CareTeamChoice, so the value is
  // translated on the way in and back on the way out. The roster tag depends on fromRoster, which
  // the admitting doctor built in the dialog does not carry.
  return (
    <>
      <StaffSearch
        {...field}
        value={value && { _id: value.id, name: value.name, role: value.role }}
        onChange={person => onSelect(person && choiceOfStaff(person))}
      />
      <Text size="xs" c="dimmed" mt={2} mb="xs">
        {value?.role} {value?.fromRoster && <Tag color="info">From roster (this shift)</Tag>}
      </Text>
    </>
  );
}

interface RosterAlternativeChipsProps {
  options: readonly CareTeamChoice[];
  current: CareTeamChoice | null;
  onPick: (person: CareTeamChoice) => void;
}

/** The others who cover this bed now. */
function RosterAlternativeChips({ options, current, onPick }: RosterAlternativeChipsProps) {
  // The person already in the field is left out by id. With nobody chosen the whole roster is
  // offered, and the heading changes with it.
  const others = options.filter(({ id }) => id !== current?.id);
  if (others.length === 0) return null;
  // The chips are held unticked and act as buttons: a picked person moves into the field and
  // leaves this row, while the one replaced returns to it if they are on the roster.
  return (
    <Group gap="xs" mb="sm">
      <Text size="sm">{current ? 'Also on the roster for this bed:' : 'On the roster for this bed:'}</Text>
      {others.map(person => (
        <Chip key={person.id} size="xs" checked={false} onChange={() => onPick(person)}>
          {person.name}
        </Chip>
      ))}
    </Group>
  );
}
