/*
 * Shows a doctor their appointments, the walk-in queue and the doctors' hours, and lets them act
 * on each appointment. Everything on show comes from one useDoctorAppointments state, and actions
 * that change an appointment reload that state. A row's button goes through take, which asks first
 * when the visit would end, then through step, which calls the service; a successful start goes on
 * to open the patient's record with a new visit. Booking and rescheduling are dialogs mounted by
 * local state, and both reload the same state when they succeed.
 */
import { Button, Select, Text, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import {
  type Appointment,
  appointmentsService,
  type DoctorAvailability,
  whileAsShown,
} from '#areas/frontdesk/services/appointmentsService';
import { isStillHere } from '#areas/frontdesk/services/stillHere';
import { patientService } from '#areas/patients/services/patientService';
import { openDangersOf } from '#areas/patients/shared/openDangers';
import { isPastDateTime, TASK_PAST_DATE_MESSAGE } from '#areas/tasks/services/taskActions';
import { withDoctorTitle } from '#core/display/names';
import { inOtherWords } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { type Fields, idOf } from '#core/kit/answers';
import { formatDateTime, localMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { holdsTyped } from '#core/kit/searchText';
import { StateTag } from '#ui/badges/StateTag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import { wordsOf } from '../home/homeRules';
import { AppointmentSchedulingForm } from './AppointmentSchedulingForm';
import { AppointmentState, appointmentColumns } from './appointmentColumns';
import {
  APPOINTMENT_DATE_FILTERS,
  type AppointmentStep,
  type DateFilter,
  identityOf,
  isClosed,
  isLeftByDeath,
  momentOf,
  nextStep,
  patientNameOf,
  patientOf,
  STATUS_FILTERS,
  waitText,
} from './doctorAppointments';
import { useDoctorAppointments } from './useDoctorAppointments';
import './appointments.css';

interface DoctorAppointmentsPageProps extends ScreenProps {
  /**
   * Left out, the page opens with the booking form closed.
   */
  openBookingOnArrival?: boolean;
}

/**
 * The Record type makes the compiler ask for an entry here when AppointmentStep gains a member.
 * The label stands on the row's button, while the key itself goes into the error text, as in
 * "Could not start appointment".
 */
const STEPS: Record<AppointmentStep, { label: string; call: (id: string) => Promise<unknown> }> = {
  checkIn: { label: 'Check-in', call: id => appointmentsService.checkIn(id) },
  start: { label: 'Start', call: id => appointmentsService.start(id) },
  complete: { label: 'Done', call: id => appointmentsService.complete(id) },
};

/**
 * Join turns missing fields into empty text, so a row without a number can still be found by its
 * name. The fields are searched as one line, patient first, with a space between them.
 */
const matches = (row: Appointment, search: string) =>
  holdsTyped([patientNameOf(row), row.doctorName, row.patientId, row.mrn, row.veltoId].join(' '), search);

/** The patient's record. Some bookings only know the number on the patient's card. */
async function findPatient(row: Appointment): Promise<Fields> {
  // A row with a patientId is answered from the row itself; only the others cost a search.
  if (row.patientId) return patientOf(row);
  // The search may return records that merely resemble the number, so only one whose veltoId or
  // mrn equals it exactly is taken. A row with neither a patientId nor a veltoId skips the search,
  // and found stays undefined.
  const found = row.veltoId
    ? (await patientService.search({ search: row.veltoId, limit: 5 })).rows.find(each =>
        [each.veltoId, each.mrn].includes(row.veltoId),
      )
    : undefined;
  // Throwing here keeps open from navigating without a record; its catch turns this into the
  // message that the page shows.
  if (!found) throw new Error(`no patient record found for ${row.veltoId || 'this appointment'}.`);
  // The _id comes after the spread, so it wins over whatever the found record holds under that
  // key.
  return { ...found, _id: idOf(found) };
}

/** The doctor's appointments and the people who wait. */
export function DoctorAppointmentsPage(props: DoctorAppointmentsPageProps) {
  const { user, onNavigate, openBookingOnArrival = false } = props;
  // The memo hands the hook the same identity object until user changes, instead of a new one on
  // each render.
  const me = useMemo(() => identityOf({ ...user }), [user]);
  // The lists, the day and status filters and reload all live in this one state, so the table, the
  // queue and the dialogs work on the same data.
  const state = useDoctorAppointments(me);
  const { list, queue, figures, doctors } = state;
  const [search, setSearch] = useState('');
  const [isBooking, setBooking] = useState(openBookingOnArrival);
  // The initial value of isBooking covers only the first render. This opens the form when the prop
  // turns true while the page is already mounted; the prop turning false does not close it.
  useEffect(() => {
    if (openBookingOnArrival) setBooking(true);
  }, [openBookingOnArrival]);
  // Holds the row being rescheduled; undefined means that the dialog is closed.
  const [moving, move] = useState<Appointment>();
  const { confirm } = usePrompt();

  // Brings the user to the patient's record. Only a started appointment passes openNewVisit as
  // true; the row menu, the table and the queue pass false and just look at the record.
  const open = useAction(
    async (row: Appointment, openNewVisit: boolean) => {
      try {
        const patient = await findPatient(row);
        // Whoever looks at the record of somebody who is still to come sees nobody for that appointment.
        const isCome = openNewVisit || isStillHere(row, serverNow());
        // Spreading false adds nothing, so a mere look at somebody who is still to come carries
        // over neither openNewVisit nor appointmentId. After a start both are set, whatever
        // isStillHere would say.
        onNavigate('patientDetails', {
          ...patient,
          ...(openNewVisit && { openNewVisit }),
          ...(isCome && { appointmentId: row._id }),
        });
      } catch (error) {
        // The second argument is the text for errors that offer no message of their own.
        const reason = apiErrorMessage(error, 'Please try again.');
        // The error is thrown again rather than swallowed, so that useAction sees the failure and
        // the ActionError for open can show it.
        throw inOtherWords(error, `Could not open the patient profile: ${reason}`);
      }
    },
    { done: false },
  );
  // Carries out one step for one row. The same action serves all rows, so its busy flag disables
  // the step buttons of the whole table while one step is running.
  const step = useAction(
    async (row: Appointment, name: AppointmentStep) => {
      try {
        await STEPS[name].call(row._id);
      } catch (error) {
        const reason = apiErrorMessage(error, 'Please try again.');
        throw inOtherWords(error, `Could not ${name} appointment: ${reason}`);
      }
      // Reached only when the service call went through, since the catch above throws. It is not
      // awaited: the step counts as done even if the record cannot be opened, and such a failure
      // is reported by open, not by step.
      if (name === 'start') void open.run(row, true);
    },
    // A colleague may have been quicker: the list must show what the appointment is by now.
    { reload: state, onFailed: () => void state.reload() },
  );
  // Unlike the steps, which send only the id, this also passes what whileAsShown makes of the row
  // on the screen; Reschedule does the same.
  const cancel = useAction((row: Appointment) => appointmentsService.cancel(row._id, {}, whileAsShown(row)), {
    reload: state,
    done: 'Appointment cancelled',
    failed: 'The appointment could not be cancelled.',
  });
  /** Nothing opens an appointment again that was ended by a slip. */
  const isEndMeant = async (row: Appointment) => {
    // The dangers must be known before the question is put, because they follow the date in its
    // message and decide whether it is styled as dangerous. With none, the doctor reads only the
    // date; with two, the date and then both texts, parted by spaces.
    const dangers = await openDangersOf(row.patientId);
    return confirm({
      title: `End the appointment of ${patientNameOf(row)}?`,
      message: [`${formatDateTime(momentOf(row))}.`, ...dangers].join(' '),
      confirmLabel: 'End appointment',
      cancelLabel: 'Go on with it',
      danger: dangers.length > 0,
    });
  };
  // Only complete asks for confirmation; check-in and start run at once, because the condition
  // stops before isEndMeant is called. A refusal leaves the appointment as it is and sends
  // nothing.
  const take = async (row: Appointment, name: AppointmentStep) => {
    if (name !== 'complete' || (await isEndMeant(row))) await step.run(row, name);
  };
  // Nothing is sent unless the answer is yes. The question is styled as dangerous every time,
  // while the one about ending depends on the patient's open dangers.
  const askToCancel = async (row: Appointment) => {
    const sure = await confirm({
      title: `Cancel the appointment of ${patientNameOf(row)}?`,
      message: formatDateTime(momentOf(row)),
      confirmLabel: 'Cancel appointment',
      cancelLabel: 'Keep appointment',
      danger: true,
    });
    if (sure) await cancel.run(row);
  };

  const columns = useMemo(() => appointmentColumns({ ...user }), [user]);
  // The search runs over the rows already loaded and sends no request. When the list is cut, a
  // patient outside the loaded rows is therefore not found by typing, only by choosing other days
  // or another status. Until data arrives the list counts as empty.
  const shown = useMemo(() => (list.data ?? []).filter(row => matches(row, search)), [list.data, search]);
  // Tells three cases apart: the value once data is there, null when loading failed or the data
  // lacks that figure, and undefined while neither data nor an error has come. A total of 0 stays
  // 0, because only null and undefined are replaced.
  const figure = (read: (data: NonNullable<typeof figures.data>) => string | number | undefined) =>
    figures.data ? (read(figures.data) ?? null) : figures.error ? null : undefined;

  return (
    <>
      <PageHeader title="Appointments">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setBooking(true)}>
          New appointment
        </Button>
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Total appointments', value: figure(data => data.total) },
          {
            label: 'Average wait',
            value: figure(data => data.avgWaitTime),
            detail: figures.data && `${figures.data.avgWaitTimeAll} over all days`,
          },
          {
            label: 'Peak hours',
            value: figure(data => data.peakHours),
            detail: figures.data && `${figures.data.peakHoursAll} over all days`,
          },
        ]}
      />
      <ActionError of={step} mb="sm" />
      <ActionError of={open} mb="sm" />
      <ActionError of={cancel} mb="sm" />
      <div className="da-page">
        <PageCard flush>
          <Toolbar>
            <SearchBox value={search} onChange={setSearch} placeholder="Patient or number" width={220} />
            <Select
              aria-label="Days"
              w={210}
              allowDeselect={false}
              data={[...APPOINTMENT_DATE_FILTERS]}
              value={state.filter}
              onChange={value => state.setFilter((value ?? 'today') as DateFilter)}
            />
            <Select
              aria-label="Status"
              w={150}
              allowDeselect={false}
              data={STATUS_FILTERS}
              value={state.status}
              onChange={value => state.setStatus(value ?? 'all')}
            />
          </Toolbar>
          {state.isCut && (
            <Text role="status" size="xs" px="md" py={6} bg="yellow.0" c="yellow.8">
              Only 100 appointments are shown. Choose fewer days or a status to see the others.
            </Text>
          )}
          <Loaded from={list} failed="Your appointments could not be loaded.">
            {() => (
              <DataTable
                label="Appointments"
                name="doctor appointments table"
                done={isClosed}
                rows={shown}
                columns={columns}
                people
                pageSize={25}
                onOpen={row => void open.run(row, false)}
                openLabel=""
                next={row => {
                  // Without a next step, as for a completed appointment, the result is undefined
                  // and the row gets no button. A row that is checked in yields start, so its
                  // button reads "Start".
                  const name = nextStep(row);
                  return (
                    name && {
                      label: STEPS[name].label,
                      disabled: step.busy,
                      // Goes through take and not straight to step.run, or a visit would end
                      // without the question.
                      onClick: () => void take(row, name),
                    }
                  );
                }}
                actions={row => [
                  { label: 'View patient profile', onClick: () => void open.run(row, false) },
                  !isClosed(row) && !isLeftByDeath(row) && { label: 'Reschedule…', onClick: () => move(row) },
                  !isClosed(row) && {
                    label: 'Cancel appointment…',
                    danger: true,
                    disabled: cancel.busy,
                    // A row left by death can still be cancelled although it can no longer be
                    // rescheduled; a closed row offers neither.
                    onClick: () => void askToCancel(row),
                  },
                ]}
                filtered={search !== '' || state.status !== 'all'}
                onClearFilters={() => {
                  // Resets the two things that filtered looks at. The chosen days stay, since they
                  // do not count as a filter there.
                  setSearch('');
                  state.setStatus('all');
                }}
                empty={<EmptyState type="appointments" size="small" title="No appointments" />}
              />
            )}
          </Loaded>
        </PageCard>
        <aside className="da-side">
          <PageCard title="Walk-in queue" count={queue.data?.length} flush>
            <Loaded
              from={queue}
              // The doctors' entries tell which of those who wait are one's own.
              also={[doctors]}
              failed="The walk-in queue could not be loaded."
              empty={<p className="da-none">Nobody is waiting without an appointment</p>}
            >
              {rows => (
                <Rows label="Walk-in queue" rows={rows} pageSize={8}>
                  {({ appointment, name, wait }) => (
                    <Row
                      key={appointment._id}
                      title={name}
                      detail={<AppointmentState of={appointment} />}
                      onOpen={() => void open.run(appointment, false)}
                    >
                      <b>{wait > 0 ? `in ${waitText(wait)}` : 'Next'}</b>
                    </Row>
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
          <PageCard title="Availability" flush>
            <Loaded
              from={doctors}
              failed="The doctors' hours could not be loaded."
              empty={<p className="da-none">No hours are entered</p>}
            >
              {rows => (
                <Rows label="Availability" rows={rows} pageSize={5}>
                  {doctor => <Doctor key={idOf(doctor)} of={doctor} />}
                </Rows>
              )}
            </Loaded>
          </PageCard>
        </aside>
      </div>
      {isBooking && (
        <AppointmentSchedulingForm
          doctorId={idOf(user)}
          onClose={() => setBooking(false)}
          onSuccess={() => void state.reload()}
        />
      )}
      {moving && (
        <Reschedule appointment={moving} onClose={() => move(undefined)} onDone={() => void state.reload()} />
      )}
    </>
  );
}

/**
 * One line of the availability list. Missing details fall back to general words, so an entry
 * without a name or specialization still gets a readable row.
 */
function Doctor({ of: doctor }: { of: DoctorAvailability }) {
  const name = doctor.name || 'Unknown';
  // Compared with undefined further down, so that a count of 0 is shown as "0 patients today" and
  // only an unknown count is left out.
  const count = doctor.patientsToday;
  // Leave comes before everything else: a doctor on leave reads "On leave" even on a working day.
  // The status is looked at only on a working day, and one that yields no words reads
  // "Unavailable".
  const state = doctor.isOnLeave
    ? 'On leave'
    : doctor.isWorkingDay
      ? wordsOf(doctor.status) || 'Unavailable'
      : 'Off today';
  return (
    <Row
      icon={<PersonAvatar name={name} />}
      title={
        <>
          {withDoctorTitle(name)} <StateTag>{state}</StateTag>
        </>
      }
      detail={[doctor.specialization || 'General', count !== undefined && `${count} patients today`]
        .filter(Boolean)
        .join(' · ')}
    />
  );
}

/**
 * Moves one appointment to another time. The page mounts it only while a row is chosen, so each
 * opening starts with a fresh draft holding that row's present time and an empty reason.
 */
function Reschedule(props: { appointment: Appointment; onDone: () => void; onClose: () => void }) {
  const { appointment, onDone, onClose } = props;
  const draft = useDraft({
    first: { at: localMoment(momentOf(appointment)), reason: '' },
    // An empty field is caught first, so the test for a past time gets a real entry. An empty
    // object means that nothing is wrong. The reason is not checked and may stay empty.
    check: ({ at }) =>
      !at ? { at: 'Enter the new day and time.' } : isPastDateTime(at) ? { at: TASK_PAST_DATE_MESSAGE } : {},
    save: ({ at, reason }) => {
      // A date and time without an offset is read as local time and sent as UTC: 10:00 in a zone
      // two hours ahead goes out as 08:00Z. An unreadable date would make toISOString throw, which
      // is why an empty entry must be stopped by check.
      const scheduledDate = new Date(at).toISOString();
      const change = { scheduledDate, reason };
      return appointmentsService.reschedule(appointment._id, change, {}, whileAsShown(appointment));
    },
    done: `The appointment of ${patientNameOf(appointment)} was moved`,
    failed: 'Failed to reschedule',
    // Reloads the page's lists and then clears the chosen row, which unmounts this dialog.
    onDone: () => {
      onDone();
      onClose();
    },
  });
  return (
    <FormDialog
      title="Reschedule appointment"
      sub={`${patientNameOf(appointment)} · ${formatDateTime(momentOf(appointment))}`}
      size={480}
      draft={draft}
      submit="Reschedule"
      onClose={onClose}
    >
      <DateTimeInput label="New date and time" withAsterisk max="" mb="sm" {...draft.field('at')} />
      <Textarea label="Reason" autosize minRows={2} mb="md" {...draft.field('reason')} />
    </FormDialog>
  );
}
