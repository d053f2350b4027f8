/*
 * Switches one page between the list, a booking and the assignment of a bed. The page state is
 * created here, above the views, so filters and rows outlast a booking. Finishing a booking or an
 * assignment follows one path: write, clear the old error, tell the user, then `back`, which shows
 * the list and reloads it. Leaving a booking early goes through the guard for unsaved input first.
 */
import { ActionIcon, Button } from '@mantine/core';
import { IconArrowLeft, IconPlus } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { idOf } from '#core/kit/answers';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { tellDone } from '#ui/data/tellDone';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { BookingStart } from '../booking/AppointmentBookingForm';
import { type Appointment, appointmentsService } from '../services/appointmentsService';
import { AppointmentsOverview } from './AppointmentsOverview';
import { resolvePatientName } from './appointmentNames';
import { todayCaption } from './appointmentRange';
import { BookingView } from './BookingView';
import { type AssignedBed, BedAssignmentPanel, type BedRequest } from './beds/BedAssignmentPanel';
import { DisplayTabs } from './CalendarBar';
import { useAppointmentsPage } from './useAppointmentsPage';
import './appointments.css';

interface AppointmentsPageProps extends ScreenProps {
  /** "list", "book", or "assign" with the appointment whose patient gets a bed. */
  initialView?: string;
  /**
   * Read only together with "assign"; the other views ignore it.
   */
  initialAppointment?: Appointment | null;
}

/**
 * Each view carries what it needs, so a bed cannot be assigned without an appointment, and
 * checking `name` gives access to the rest.
 */
type View =
  | { name: 'list' }
  /** `instead`: a refused booking that the new one replaces. */
  | { name: 'book'; start: BookingStart; instead?: Appointment }
  | { name: 'assign'; for: Appointment };

/**
 * "assign" without an appointment falls back to the list, as does any word that is not known here.
 */
function firstView({ initialView, initialAppointment }: AppointmentsPageProps): View {
  if (initialView === 'book') return { name: 'book', start: {} };
  if (initialView === 'assign' && initialAppointment) return { name: 'assign', for: initialAppointment };
  return { name: 'list' };
}

/** The front desk's appointments: who comes when, and what becomes of them. */
export function AppointmentsPage(props: AppointmentsPageProps) {
  const { user, onNavigate, onLogout, initialView, initialAppointment } = props;
  const state = useAppointmentsPage(user);
  const [chosen, setView] = useState(() => firstView(props));
  // Remembers the props that the view was last chosen from, since the initial state above is
  // computed only on the first render.
  const [asked, setAsked] = useState({ initialView, initialAppointment });
  // A new request from outside replaces the view. Setting state during render makes React start
  // over before it shows anything, so the former view does not flash up. Appointments are compared
  // by identity, so a new object counts as a new request.
  if (asked.initialView !== initialView || asked.initialAppointment !== initialAppointment) {
    setAsked({ initialView, initialAppointment });
    setView(firstView(props));
  }
  // Worked out on each render and not stored: without the right to assign beds the list appears,
  // and if the right arrives later, the chosen assignment comes up after all.
  const view: View = chosen.name === 'assign' && !state.canAssignBeds ? { name: 'list' } : chosen;
  // Set by input events that bubble up from the booking view, and reset by `back`; otherwise the
  // guard would still see unsaved input in the list.
  const [hasTyped, setHasTyped] = useState(false);
  const guard = useUnsaved(hasTyped);
  const back = () => {
    setHasTyped(false);
    setView({ name: 'list' });
    void state.reload();
  };
  // For giving up: `back` is handed to the guard and not called directly. A finished booking calls
  // `back` itself, as nothing is left to lose.
  const leave = () => guard.leave(back);
  const finishBooking = async (booked: string, waits: boolean) => {
    // The refused booking is removed only now that its replacement exists, and before `back`
    // reloads the list.
    if (view.name === 'book' && view.instead) await state.actions.remove(view.instead);
    state.actions.clearError();
    tellDone(booked, waits);
    back();
  };
  // The order matters: the bed is allocated first, and if that throws, neither the row nor the
  // appointment is touched, no success is told and the panel stays open. `waits` tells the message
  // whether the write is still queued.
  const assignBed = async (appointment: Appointment, request: BedRequest, bed: AssignedBed) => {
    const { waits } = await watchQueuedWrites(() => bedManagementService.allocateBed({ ...request }));
    // Puts the bed into the row at once, without waiting for the update or the reload.
    state.list.applyOptimisticPatch(idOf(appointment), { assignedBed: bed });
    // The patient has the bed already; without this note only the appointment's own line lacks it.
    await appointmentsService.update(idOf(appointment), { assignedBed: bed }).catch(() => {});
    state.actions.clearError();
    tellDone(`${resolvePatientName(appointment)} has bed ${bed.bedNumber} in ${bed.wardName}.`, waits);
    back();
  };

  // The page keeps its place while it scrolls; another view begins at its top.
  const top = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of view is what counts
  useEffect(() => {
    // The empty marker is used to find the enclosing `main`, which is what scrolls. The effect
    // hangs on the name alone, so new data within the same view leaves the position as it is.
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
        <div onInput={() => setHasTyped(true)}>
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
        <AppointmentsOverview
          state={state}
          onBook={(start, instead) => setView({ name: 'book', start, instead })}
          onAssignBed={appointment => setView({ name: 'assign', for: appointment })}
        />
      )}
    </AdminDashboardShell>
  );
}
