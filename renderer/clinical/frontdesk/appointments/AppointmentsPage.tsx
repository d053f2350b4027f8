/*
 * Shows one of three views: the list of appointments, the booking form or the assignment of a bed.
 * AppointmentsPage owns the current view and the state of useAppointmentsPage, and the other views
 * return to the list through back, which reloads it. Overview draws the list with its boards and
 * keeps its own popup and dialogs, asking the page through callbacks when a booking or a bed is
 * wanted. Filters works on the filter state that the page passes down.
 */
import { ActionIcon, Alert, Button, Select } from '@mantine/core';
import { IconArrowLeft, IconInfoCircle, IconPlus } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { BookingStart } from '../booking/AppointmentBookingForm';
import { type Appointment, appointmentsService } from '../services/appointmentsService';
import { LoadedSelect } from '../shared/LoadedSelect';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { AppointmentFigures } from './AppointmentFigures';
import { type AppointmentHandlers, AppointmentsList } from './AppointmentsList';
import { dayOf, patientRecordOf, resolvePatientName, shownDoctor } from './appointmentNames';
import { todayCaption } from './appointmentRange';
import { BookingView } from './BookingView';
import { type AssignedBed, BedAssignmentPanel } from './beds/BedAssignmentPanel';
import { allocateBed, type BedAllocation } from './beds/bedService';
import { DepartmentBookingsCard } from './boards/DepartmentBookingsCard';
import { RoomStatusCard } from './boards/RoomStatusCard';
import { WalkInQueueCard } from './boards/WalkInQueueCard';
import { CalendarBar, DisplayTabs, WeekStrip } from './CalendarBar';
import { AppointmentDetailPopup } from './detail/AppointmentDetailPopup';
import { dateAndTime } from './detail/appointmentDetails';
import { RescheduleDialog } from './reschedule/RescheduleDialog';
import { type AppointmentsPageState, useAppointmentsPage } from './useAppointmentsPage';
import './appointments.css';

interface AppointmentsPageProps extends ScreenProps {
  /** "list", "book", or "assign" with the appointment whose patient gets a bed. */
  initialView?: string;
  /**
   * Needed for "assign" only; without it that view falls back to the list.
   */
  initialAppointment?: Appointment | null;
}

/**
 * Each view carries the data it cannot do without, so a bed view without an appointment cannot be
 * expressed.
 */
type View =
  | { name: 'list' }
  /** `instead`: a refused booking that the new one replaces. */
  | { name: 'book'; start: BookingStart; instead?: Appointment }
  | { name: 'assign'; for: Appointment };

function firstView({ initialView, initialAppointment }: AppointmentsPageProps): View {
  if (initialView === 'book') return { name: 'book', start: {} };
  if (initialView === 'assign' && initialAppointment) return { name: 'assign', for: initialAppointment };
  return { name: 'list' };
}

const DISCARD = {
  title: 'Discard this booking?',
  message: 'What you entered has not been booked.',
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
  danger: true,
};

/** The front desk's appointments: who comes when, and what becomes of them. */
export function AppointmentsPage(props: AppointmentsPageProps) {
  const { user, onNavigate, onLogout, initialView, initialAppointment } = props;
  // Held here and not in Overview, which is unmounted while a booking or bed view shows. Filters
  // and calendar thus survive the way there and back.
  const state = useAppointmentsPage(user);
  const [chosen, setView] = useState(() => firstView(props));
  // The props that the current view was built from. When the caller sends others, the view is set
  // anew during rendering, without first painting the old one. asked must be updated together with
  // it, or the comparison would stay true and render without end. Appointments are compared by
  // identity, so a new object with the same content also resets the view.
  const [asked, setAsked] = useState({ initialView, initialAppointment });
  if (asked.initialView !== initialView || asked.initialAppointment !== initialAppointment) {
    setAsked({ initialView, initialAppointment });
    setView(firstView(props));
  }
  // Derived on each render and not stored: without the right to assign beds the list shows, yet
  // the choice stays in chosen and takes effect if canAssignBeds becomes true later.
  const view: View = chosen.name === 'assign' && !state.canAssignBeds ? { name: 'list' } : chosen;
  const prompt = usePrompt();
  // A ref, because noting that somebody typed should not render the page again.
  const hasTyped = useRef(false);
  // The common way back to the list. The mark for typed input is cleared so that the next booking
  // starts without it, and the reload runs on without being waited for.
  const back = () => {
    hasTyped.current = false;
    setView({ name: 'list' });
    void state.reload();
  };
  // Asks only if something was typed; an untouched form closes at once. Declining the question
  // leaves the form as it is.
  const leave = async () => {
    if (!hasTyped.current || (await prompt.confirm(DISCARD))) back();
  };
  const finishBooking = async (message: string) => {
    // Runs after the new booking has been accepted or queued. Until then the refused one stays, so
    // cancelling the form loses nothing.
    if (view.name === 'book' && view.instead) await state.actions.remove(view.instead);
    state.actions.clearError();
    state.actions.setNotice(message);
    back();
  };
  const assignBed = async (appointment: Appointment, request: BedAllocation, bed: AssignedBed) => {
    // Comes first because it is the step that counts: if it rejects, neither the list nor the
    // appointment is touched, and the rejection goes back to the panel that called onAssign.
    await allocateBed(request);
    // Shows the bed in the list at once, ahead of the update and the reload that follow.
    state.list.applyOptimisticPatch(idOf(appointment), { assignedBed: bed });
    // The patient has the bed already; without this note only the appointment's own line lacks it.
    await appointmentsService.update(idOf(appointment), { assignedBed: bed }).catch(() => {});
    back();
  };

  // The page keeps its place while it scrolls; another view begins at its top.
  const top = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of view is what counts
  useEffect(() => {
    // The scrolling element is the main element around this page, not the window. If there is
    // none, nothing happens.
    void top.current?.closest('main')?.scrollTo(0, 0);
  }, [view.name]);

  const titles = { list: 'Appointments', book: 'Book appointment', assign: 'Assign bed' };
  return (
    <AdminDashboardShell
      user={user}
      activePage="appointments"
      breadcrumbItems={view.name === 'list' ? ['Appointments'] : ['Appointments', titles[view.name]]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <div ref={top} />
      <PageHeader
        title={titles[view.name]}
        detail={view.name === 'list' && todayCaption()}
        back={
          view.name !== 'list' && (
            <ActionIcon variant="default" size="lg" aria-label="Back to appointments" onClick={leave}>
              <IconArrowLeft size={18} />
            </ActionIcon>
          )
        }
      >
        {view.name === 'list' && (
          <>
            <DisplayTabs calendar={state.calendar} />
            <Button leftSection={<IconPlus size={16} />} onClick={() => setView({ name: 'book', start: {} })}>
              Book appointment
            </Button>
          </>
        )}
      </PageHeader>
      {view.name === 'book' && (
        <div
          onInput={() => {
            // Input events bubble up from the fields, so this wrapper needs no help from the form.
            // The mark stays even if the text is deleted again.
            hasTyped.current = true;
          }}
        >
          <BookingView start={view.start} onBooked={finishBooking} onCancel={leave} />
        </div>
      )}
      {view.name === 'assign' && (
        <BedAssignmentPanel
          key={idOf(view.for)}
          appointment={view.for}
          onAssign={(request, bed) => assignBed(view.for, request, bed)}
          onCancel={back}
        />
      )}
      {view.name === 'list' && (
        <Overview
          state={state}
          onBook={(start, instead) => setView({ name: 'book', start, instead })}
          onAssignBed={appointment => setView({ name: 'assign', for: appointment })}
        />
      )}
    </AdminDashboardShell>
  );
}

interface OverviewProps {
  state: AppointmentsPageState;
  onBook: (start: BookingStart, instead?: Appointment) => void;
  onAssignBed: (appointment: Appointment) => void;
}

/**
 * The popup, the reschedule dialog and the delete question each have their own state, and an
 * appointment in it means open. The boards are keyed by boardSize, so a change of size mounts them
 * afresh.
 */
function Overview({ state, onBook, onAssignBed }: OverviewProps) {
  const { calendar, boards, boardSize, list, actions } = state;
  const [open, setOpen] = useState<Appointment>();
  const [moving, openRescheduleDialog] = useState<Appointment>();
  const [deleting, setDeleting] = useState<Appointment>();
  // One set of handlers serves the list, and parts of it also serve the walk-in card and the
  // popup, so that an action behaves alike wherever it is started.
  const handlers: AppointmentHandlers = {
    onOpen: appointment => {
      // The popup is given the same actions object, so an error left by an earlier action would
      // still be in it.
      actions.clearError();
      setOpen(appointment);
    },
    onReschedule: openRescheduleDialog,
    onDelete: setDeleting,
    onAssignBed,
    // Turns a place in the calendar into the start of a booking: hour 9 in day mode gives the
    // shown day and "09:00". In the other modes the date stays empty, as no single day is meant,
    // and without an hour the time stays empty too. The doctor is filled in only if bookableDoctor
    // finds one for the key.
    onBook: (hour, doctorKey) =>
      onBook({
        date: calendar.mode === 'day' ? calendar.day : '',
        time: hour === undefined ? '' : `${String(hour).padStart(2, '0')}:00`,
        providerId: state.bookableDoctor(doctorKey)?.value,
      }),
    // Takes over patient, day and doctor but no time. The refused appointment goes along as the
    // second argument, which is what lets finishBooking remove it later.
    onBookAgain: refused =>
      onBook(
        {
          patient: { _id: patientRecordOf(refused), name: resolvePatientName(refused) },
          date: dayOf(refused),
          providerId: refused.providerId,
        },
        refused,
      ),
  };
  /** What the popup shows follows the list, so that its buttons are those of now. */
  const current = open && (list.rows.find(row => idOf(row) === idOf(open)) ?? open);
  // Builds a handler that closes the popup before the next dialog or view begins, so the two never
  // lie on top of each other. It passes on current, the row as the list has it now, not the one
  // that was clicked.
  const leaveFor = (next: (appointment: Appointment) => void) => () => {
    setOpen(undefined);
    if (current) next(current);
  };

  return (
    <>
      <AppointmentFigures from={boards.figures} total={list.total} label={calendar.label} />
      {!open && <ActionError of={actions} />}
      {actions.notice && (
        <Alert
          role="status"
          icon={<IconInfoCircle size={18} />}
          mb="md"
          withCloseButton
          closeButtonLabel="Close message"
          onClose={() => actions.setNotice('')}
        >
          {actions.notice}
        </Alert>
      )}
      <div className="ap-page" data-wide={calendar.display === 'grid' || undefined}>
        <PageCard flush>
          <CalendarBar calendar={calendar} />
          <WeekStrip calendar={calendar} />
          <Filters filters={state.filters} />
          <AppointmentsList state={state} {...handlers} />
        </PageCard>
        <aside className="ap-boards" aria-label="Today at the desk" key={boardSize}>
          <WalkInQueueCard from={boards.walkIns} size={boardSize} onOpen={handlers.onOpen} />
          <RoomStatusCard from={boards.rooms} size={boardSize} />
          <DepartmentBookingsCard from={boards.departments} size={boardSize} />
        </aside>
      </div>
      {current && (
        <AppointmentDetailPopup
          appointment={current}
          allowed={state.allowedFor(current)}
          actions={actions}
          onClose={() => setOpen(undefined)}
          onReschedule={leaveFor(openRescheduleDialog)}
          onAssignBed={leaveFor(onAssignBed)}
          onBookAgain={leaveFor(handlers.onBookAgain)}
          onDelete={leaveFor(setDeleting)}
        />
      )}
      {moving && (
        <RescheduleDialog
          appointment={moving}
          reschedule={actions.reschedule}
          onDone={() => openRescheduleDialog(undefined)}
          onClose={() => openRescheduleDialog(undefined)}
        />
      )}
      <DeleteConfirmModal
        isOpen={deleting !== undefined}
        itemType="Appointment"
        question={`Delete the appointment of ${deleting ? resolvePatientName(deleting) : 'this patient'}?`}
        // One patient may have several on one day.
        message={
          deleting && `${dateAndTime(deleting)}, ${shownDoctor(deleting)}. This action cannot be undone.`
        }
        onConfirm={async () => {
          // Waited for, so the question stays open until the removal has ended.
          if (deleting) await actions.remove(deleting);
          setDeleting(undefined);
        }}
        onCancel={() => setDeleting(undefined)}
      />
    </>
  );
}

/**
 * "all" is an entry of its own because the status box cannot be emptied.
 */
const statuses = [{ value: 'all', label: 'All statuses' }, ...APPOINTMENT_STATUSES.options];

/**
 * The doctor filter holds the whole option, value and label, while the select only reports a
 * value; the option is therefore looked up again on each change. Clearing the box matches no
 * option, so the filter becomes undefined.
 */
function Filters({ filters }: { filters: AppointmentsPageState['filters'] }) {
  const { doctor, doctors } = filters;
  const listed = doctors.data ?? [];
  // Keeps the chosen doctor selectable while the list is loading or no longer names them. If "d7"
  // is chosen and the list has only "d1" and "d2", the select gets "d7", "d1", "d2"; without this
  // it would have no label for its own value.
  const missing = doctor && !listed.some(({ value }) => value === doctor.value) ? [doctor] : [];
  return (
    <Toolbar>
      <SearchBox
        value={filters.search}
        onChange={filters.setSearch}
        placeholder="Patient, doctor or reason"
        width={230}
      />
      <Select
        aria-label="Status"
        w={150}
        allowDeselect={false}
        data={statuses}
        value={filters.status}
        onChange={status => filters.setStatus(status ?? 'all')}
      />
      <LoadedSelect
        aria-label="Doctor"
        placeholder="All doctors"
        w={200}
        clearable
        from={{ ...doctors, data: [...missing, ...listed] }}
        what="doctors"
        value={doctor?.value ?? ''}
        onChange={value => filters.setDoctor([...missing, ...listed].find(each => each.value === value))}
      />
    </Toolbar>
  );
}
