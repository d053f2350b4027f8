/*
 * Lays out the list view: figures on top, calendar, filters and list below, boards at the side,
 * and the popup and dialogs that a row can open. Local state holds just the appointment that is
 * open, being moved or about to be deleted; rows, filters and actions come from the state passed
 * in. The handlers built here serve the list and, through `leaveFor`, the popup. Booking and bed
 * assignment leave this view through the two callbacks.
 */
import { Select } from '@mantine/core';
import { useState } from 'react';
import { patientOf } from '#areas/patients/services/patient';
import { idOf } from '#core/kit/answers';
import { twoDigits } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { useAllThere } from '#ui/data/useAllThere';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import type { BookingStart } from '../booking/AppointmentBookingForm';
import type { Appointment } from '../services/appointmentsService';
import { LoadedSelect } from '../shared/LoadedSelect';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { AppointmentFigures } from './AppointmentFigures';
import { type AppointmentHandlers, AppointmentsList } from './AppointmentsList';
import { dayOf, resolvePatientName, shownDoctor } from './appointmentNames';
import { DepartmentBookingsCard } from './boards/DepartmentBookingsCard';
import { RoomStatusCard } from './boards/RoomStatusCard';
import { WalkInQueueCard } from './boards/WalkInQueueCard';
import { CalendarBar, WeekStrip } from './CalendarBar';
import { AppointmentDetailPopup } from './detail/AppointmentDetailPopup';
import { dateAndTime } from './detail/appointmentDetails';
import { RescheduleDialog } from './reschedule/RescheduleDialog';
import type { AppointmentsPageState } from './useAppointmentsPage';

interface AppointmentsOverviewProps {
  state: AppointmentsPageState;
  onBook: (start: BookingStart, instead?: Appointment) => void;
  onAssignBed: (appointment: Appointment) => void;
}

/** The appointments of the chosen time, with whatever may be done with each of them. */
export function AppointmentsOverview({ state, onBook, onAssignBed }: AppointmentsOverviewProps) {
  // `boardSize` is also the key of the side column, so another size mounts the boards anew. Until
  // all three are there the column is hidden by visibility, which keeps its space.
  const { calendar, boards, boardSize, list, actions } = state;
  // One below the other, a late one would push the rest away.
  const areInPlace = useAllThere(boards.walkIns, boards.rooms, boards.departments);
  // Holds the row as it was when opened. `current` looks up the same id in the list and falls back
  // to this copy when the row is no longer there, for instance after a change of filter. Undefined
  // means closed.
  const [open, setOpen] = useState<Appointment>();
  const [moving, openRescheduleDialog] = useState<Appointment>();
  // Set by a row or the popup, this only opens the question; nothing is removed before it is
  // confirmed.
  const [deleting, setDeleting] = useState<Appointment>();
  const handlers: AppointmentHandlers = {
    onOpen: appointment => {
      actions.clearError();
      setOpen(appointment);
    },
    onReschedule: openRescheduleDialog,
    onDelete: setDeleting,
    onAssignBed,
    // The date is filled in only when a single day is chosen, since a range names no one day. Hour
    // 14 becomes "14:00", and hour 0 counts as chosen because the test is for undefined. Without a
    // matching bookable doctor the provider stays open.
    onBook: (hour, doctorKey) =>
      onBook({
        date: calendar.mode === 'day' ? calendar.day : '',
        time: hour === undefined ? '' : `${twoDigits(hour)}:00`,
        providerId: state.bookableDoctor(doctorKey)?.value,
      }),
    // Patient, day and doctor are carried over, but not the time. The refused booking goes along
    // as second argument, so that the page can remove it once the new one is made.
    onBookAgain: refused =>
      onBook(
        {
          patient: patientOf({ _id: refused.patientId, name: resolvePatientName(refused) }),
          date: dayOf(refused),
          providerId: refused.doctorId,
        },
        refused,
      ),
  };
  /** What the popup shows follows the list, so that its buttons are those of now. */
  const current = open && (list.rows.find(row => idOf(row) === idOf(open)) ?? open);
  // Closes the popup before the next step opens, so the two do not lie on each other. `current`
  // still has its value from this render, so `next` gets the row as the list has it now.
  const leaveFor = (next: (appointment: Appointment) => void) => () => {
    setOpen(undefined);
    if (current) next(current);
  };

  return (
    <>
      <AppointmentFigures from={boards.figures} total={list.total} label={calendar.label} />
      {!open && <ActionError of={actions} />}
      <div className="ap-page" data-wide={calendar.display === 'grid' || undefined}>
        <PageCard flush>
          <CalendarBar calendar={calendar} />
          <WeekStrip calendar={calendar} />
          <Filters filters={state.filters} />
          <AppointmentsList state={state} {...handlers} />
        </PageCard>
        <aside
          className="ap-boards"
          aria-label="Today at the desk"
          key={boardSize}
          style={{ visibility: areInPlace ? undefined : 'hidden' }}
        >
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
          // Waiting here keeps the question open until the removal is through; clearing the state
          // first would close it at once.
          if (deleting) await actions.remove(deleting);
          setDeleting(undefined);
        }}
        onCancel={() => setDeleting(undefined)}
      />
    </>
  );
}

/**
 * `all` is a real value, because this select cannot be emptied; a null from it is turned back into
 * `all` as well.
 */
const statuses = [{ value: 'all', label: 'All statuses' }, ...APPOINTMENT_STATUSES.options];

/**
 * Keeps nothing itself: each control reads from the page's filters and writes back to them, so the
 * choices do not depend on this toolbar staying mounted.
 */
function Filters({ filters }: { filters: AppointmentsPageState['filters'] }) {
  const { doctor, doctors } = filters;
  const listed = doctors.data ?? [];
  // A chosen doctor who is not among the loaded ones is put in front, so that the select can still
  // name the choice. While the list is empty, that doctor is the only option; once listed, nothing
  // is added and no value stands twice.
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
