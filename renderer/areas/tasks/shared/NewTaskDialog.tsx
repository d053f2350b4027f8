/*
 * Collects the details of a new clinical task in a form, checks them and sends them to the server.
 * The draft holds all values; some fields depend on others, so beds follow the chosen ward, and
 * appointments and stays follow the chosen patient. On saving, the form is turned into a request
 * body, the task is created, and only then is the person added to the patient's care team, if that
 * was ticked. The rules for checking, for the body and for error texts live in `newTaskRules`.
 */
import { Checkbox, Select, TagsInput, Textarea, TextInput } from '@mantine/core';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { inOtherWords } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { clinicalTasksService } from '../services/clinicalTasksService';
import { isPastDateTime } from '../services/taskActions';
import { PRIORITY_OPTIONS, TASK_TYPES } from '../vocabulary';
import {
  careTeamPlace,
  checkNewTask,
  EMPTY_TASK,
  type NewTaskForm,
  newTaskBody,
  newTaskError,
} from './newTaskRules';
import { nameOfStaff } from './taskSteps';
import { useDepartmentNames } from './useDepartmentNames';
import './new-task.css';

/**
 * Lets a field span the whole grid, from its first line to its last, instead of one of the two
 * columns.
 */
const WIDE = { gridColumn: '1 / -1' };

/**
 * Select works with strings, so each number becomes text: `[60, 'Every hour']` gives `{ value:
 * '60', label: 'Every hour' }`. The draft therefore holds minutes as text too.
 */
const minutes = (...choices: [minutes: number, label: string][]) =>
  choices.map(([value, label]) => ({ value: String(value), label }));
const REMINDERS = minutes(
  [0, 'At the due time'],
  [15, '15 minutes before'],
  [30, '30 minutes before'],
  [60, '1 hour before'],
  [1440, '1 day before'],
);
const INTERVALS = minutes(
  [60, 'Every hour'],
  [120, 'Every 2 hours'],
  [240, 'Every 4 hours'],
  [360, 'Every 6 hours'],
  [480, 'Every 8 hours'],
  [720, 'Every 12 hours'],
  [1440, 'Every day'],
);

/** Adds who does the task to those who look after the patient. The task stands, whatever becomes of this. */
async function joinCareTeam({ patient, staff }: NewTaskForm, accountId: string): Promise<void> {
  const patientId = idOf(patient);
  const facilityId = getFacilityId() ?? undefined;
  // Anything but "nurse" goes the way of doctors, as consulting. The caller has already made sure
  // that there is a place at all.
  const place = careTeamPlace(staff);
  const request =
    place === 'nurse'
      ? careTeamService.assignNurse(patientId, { nurseId: accountId, facilityId })
      : careTeamService.assignDoctor(patientId, { doctorId: accountId, facilityId, role: 'consulting' });
  // The task exists by now. A rejection passed on from here would make the save look failed, and a
  // second try could create the task twice.
  await request.catch(() => {});
}

interface NewTaskDialogProps {
  /** Who is to do it, where that is known. */
  staff?: FoundStaff;
  onClose: () => void;
}

/** Makes one task, for a person, for the nurses of a ward, or for both. */
export function NewTaskDialog({ staff: given, onClose }: NewTaskDialogProps) {
  const departments = useDepartmentNames();
  // Loaded for the names as well as for the choices: saving looks up the ward's name in this list.
  const wards = useLoaded({ load: signal => bedManagementService.getWards(undefined, signal) });
  const draft = useDraft({
    first: { ...EMPTY_TASK, staff: given ?? null },
    check: checkNewTask,
    // `beds` is declared further down because it needs the ward from this draft. Reading it here
    // works only since saving runs after the component has rendered; it must not be read while the
    // draft is being set up.
    save: async form => {
      // The form keeps only ids, so the names are looked up in the loaded lists. They are
      // undefined where nothing was chosen or the list hasn't arrived.
      const ward = wards.data?.find(({ id }) => id === form.wardId)?.name;
      const bed = beds.data?.find(({ id }) => id === form.bedId)?.bedNumber;
      const body = newTaskBody(form, { ward, bed });
      // Names of the person and the patient go to `create` beside the body, not within it. What
      // wasn't chosen is left out altogether rather than sent empty.
      const shown = {
        ...(form.staff && { assigneeName: nameOfStaff(form.staff) }),
        ...(form.patient && {
          patientName: patientName(form.patient),
          patientMrn: patientNumber(form.patient),
        }),
      };
      try {
        await clinicalTasksService.create(body, shown);
      } catch (error) {
        // Still thrown, only in words that suit this form, so the save fails and the care team is
        // left alone.
        throw inOtherWords(error, newTaskError(error));
      }
      // Needs the tick, a patient and a person with a place in care teams. The tick alone won't
      // do: its checkbox disappears when patient or person is taken out, but the value may remain
      // in the draft.
      const joins = form.joinsCareTeam && form.patient && careTeamPlace(form.staff);
      // The care team is joined by account, so somebody for whom the body has no account id is
      // passed over.
      if (joins && body.assignedToId) await joinCareTeam(form, body.assignedToId);
    },
    done: 'Task created',
    onDone: onClose,
  });
  const { wardId, patient, staff, repeats } = draft.values;
  // Asked again for each ward, and not at all while none is chosen, when the bed field is disabled
  // as well.
  const beds = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getAll({ wardId }, signal),
  });
  // The ward and patient fields set `onChange` after the spread props, which replaces the handler
  // from the draft. That order matters: another ward must empty the bed, and another patient the
  // appointment and the admission, or the task would point to a bed or visit that belongs
  // elsewhere.
  return (
    <FormDialog title="New task" size={720} draft={draft} submit="Create task" onClose={onClose}>
      <div className="tm-fields" data-two>
        <TextInput style={WIDE} label="Title" withAsterisk data-autofocus {...draft.field('title')} />
        <StaffSearch label="Assign to" placeholder="Search staff…" {...draft.field('staff')} />
        <Select
          label="Ward"
          placeholder="Its nurses get the task"
          data={(wards.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
          clearable
          searchable
          {...choiceOf(draft, 'wardId')}
          onChange={ward => draft.change({ wardId: ward ?? '', bedId: '' })}
          error={draft.field('wardId').error ?? (wards.error ? 'The wards could not be loaded.' : undefined)}
        />
        <DateTimeInput
          label="Due date & time"
          withAsterisk
          max=""
          {...draft.field('dueDate')}
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          description={
            isPastDateTime(draft.values.dueDate)
              ? 'This time has passed: the task will be overdue at once.'
              : undefined
          }
        />
        <Select label="Priority" allowDeselect={false} data={PRIORITY_OPTIONS} {...draft.field('priority')} />
        <Select label="Type" allowDeselect={false} data={TASK_TYPES.options} {...draft.field('type')} />
        <Select
          label="Department"
          data={departments}
          clearable
          searchable
          {...choiceOf(draft, 'department')}
        />
        <PatientSearch
          label="Patient"
          {...draft.field('patient')}
          onChange={found => draft.change({ patient: found, appointmentId: '', admissionId: '' })}
        />
        <Select
          label="Bed"
          data={(beds.data ?? []).map(({ id, bedNumber }) => ({ value: id, label: bedNumber }))}
          disabled={!wardId}
          clearable
          searchable
          {...choiceOf(draft, 'bedId')}
        />
        {patient && <PatientVisits key={idOf(patient)} patientId={idOf(patient)} draft={draft} />}
        {patient && staff && careTeamPlace(staff) && (
          <Checkbox
            style={WIDE}
            label={`Add ${nameOfStaff(staff)} to the care team of ${patientName(patient)}`}
            {...draft.tick('joinsCareTeam')}
          />
        )}
        <Textarea style={WIDE} label="Description" autosize minRows={2} {...draft.field('description')} />
        <DateTimeInput label="Planned for" max="" {...draft.field('scheduledAt')} />
        <Select
          label="Reminder"
          allowDeselect={false}
          data={REMINDERS}
          {...draft.field('reminderMinutesBefore')}
        />
        <DateInput label="Shift date" max="" {...draft.field('shiftDate')} />
        <TagsInput label="Tags" placeholder="Type and press Enter" {...draft.field('tags')} />
        <Checkbox style={WIDE} label="Repeat this task" {...draft.tick('repeats')} />
        {repeats && (
          <>
            <Select
              label="How often"
              allowDeselect={false}
              data={INTERVALS}
              {...draft.field('intervalMinutes')}
            />
            <DateTimeInput label="Until" max="" {...draft.field('repeatsUntil')} />
          </>
        )}
        <Textarea style={WIDE} label="Notes" autosize minRows={2} {...draft.field('notes')} />
      </div>
    </FormDialog>
  );
}

interface PatientVisitsProps {
  patientId: string;
  /**
   * Just the part of the draft that is used here, so this component can't touch other fields.
   */
  draft: {
    field: (name: 'appointmentId' | 'admissionId') => { value: string; onChange: (id: unknown) => void };
  };
}

/**
 * Matches parts of a status, so both "cancelled" and "canceled" are caught, and "completed" too.
 * It expects lower case.
 */
const ENDED = /cancel|complet|no_show/;

/** The appointment or the stay that the task comes from, where the patient has any. */
function PatientVisits({ patientId, draft }: PatientVisitsProps) {
  const appointments = useLoaded({
    choice: [patientId],
    // Ended appointments are dropped while loading, so the choice below appears only if one
    // remains that a task can come from.
    load: async signal => {
      const rows = await appointmentsService.getByPatient(patientId, signal);
      return rows.filter(({ status }) => !ENDED.test(status));
    },
  });
  const stays = useLoaded({
    choice: [patientId],
    load: signal => bedManagementService.getAllocations({ patientId }, signal),
  });
  const options = (appointments.data ?? []).map(({ _id, scheduledDate, type }) => ({
    value: _id,
    label: `${formatDateTime(scheduledDate)} · ${inWords(type)}`,
  }));
  // A stay without an admission id has no value to save and is left out. The label joins what is
  // known, such as "Ward A · 12", or just one of the two, and falls back to "Present stay".
  const admissions = (stays.data ?? []).flatMap(stay => {
    const id = asText(stay.admissionId);
    const place = [asText(stay.wardName), asText(stay.bedNumber)].filter(Boolean).join(' · ');
    return id ? [{ value: id, label: place || 'Present stay' }] : [];
  });
  // While the lists load, or if they can't be read, they count as empty and neither field is
  // shown; the task can be made without them.
  return (
    <>
      {options.length > 0 && (
        <Select label="Appointment" data={options} clearable {...choiceOf(draft, 'appointmentId')} />
      )}
      {admissions.length > 0 && (
        <Select label="Admission" data={admissions} clearable {...choiceOf(draft, 'admissionId')} />
      )}
    </>
  );
}
