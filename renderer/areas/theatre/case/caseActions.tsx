/*
 * Builds the actions that can be offered for a theatre booking. `caseActions` asks the state
 * machine which states may follow, keeps the matching entries of an ordered table and adds
 * rescheduling for a booking that has not begun. Confirming and starting send the new status
 * themselves; the other steps open a dialog, which is given the caller's `changed` callback or
 * calls it after the update.
 */
import { Box, List } from '@mantine/core';
import { facilityClock } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { PatientLine } from '#ui/people/PatientBar';
import { type BookingStateMachine, nextStates } from '../services/bookingStates';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { BookingCancelModal, type CancelMode, cancelBody } from '../shared/BookingCancelModal';
import { aboutOperation, type CaseFacts, openThings } from '../shared/caseRules';
import { useBookingPatient } from '../shared/useBookingPatient';
import { STATUS_ACTION_LABELS } from '../vocabulary';
import { CompleteSurgeryDialog } from './CompleteSurgeryDialog';
import { RescheduleDialog } from './RescheduleDialog';

/** The last moment at which an allergy, a critical result or a pregnancy can stop an operation. */
function Whom({ booking }: { booking: TheatreBooking }) {
  // A hook may only run in a component, and `warn` below is a plain function: hence this small
  // component.
  const { patient, allergies } = useBookingPatient(booking);
  return (
    <Box mb={6}>
      <PatientLine patient={patient} allergies={allergies} />
    </Box>
  );
}

/**
 * The first call only fixes the type of the facts, so that `warn` and `send` need no annotations.
 */
const step = statusActionOf<CaseFacts>();

const confirm = step({
  label: STATUS_ACTION_LABELS.confirmed!,
  tone: 'main',
  warn: false,
  send: ({ booking }) =>
    operatingTheatresService.updateBookingStatus(booking._id, { status: 'confirmed' }, booking),
  done: 'Booking confirmed.',
  failed: 'Failed to update booking status.',
});

const start = step({
  label: STATUS_ACTION_LABELS.in_progress!,
  tone: 'main',
  // What is still open is listed but stops nobody: `send` does not look at it.
  warn: facts => {
    const open = openThings(facts, 'in_progress');
    return (
      <>
        <Whom booking={facts.booking} />
        {`The operation begins now, at ${facilityClock(serverNow(), facts.zone)}, and the theatre counts as occupied.`}
        {open.length > 0 && (
          <>
            {' '}
            Still open:
            <List size="sm" mt={4}>
              {open.map(each => (
                <List.Item key={each}>{each}</List.Item>
              ))}
            </List>
          </>
        )}
      </>
    );
  },
  // The start is read when the step is sent, not when the question was shown: asked at 09:00 and
  // answered at 09:03, it is stored as 09:03.
  send: ({ booking }) =>
    operatingTheatresService.updateBookingStatus(
      booking._id,
      { status: 'in_progress', actualStartTime: serverNow().toISOString() },
      booking,
    ),
  done: 'Surgery started.',
  failed: 'Failed to update booking status.',
});

/**
 * Postponing, cancelling and aborting differ only in mode, label and tone; the same mode chooses
 * the modal's form and the body that is sent.
 */
const stopping = (
  mode: CancelMode,
  label: string,
  tone: 'critical' | 'warning',
  changed: () => void,
): StatusAction<CaseFacts> => ({
  label,
  tone,
  dialog: (facts, onClose) => (
    <BookingCancelModal
      mode={mode}
      about={aboutOperation(facts.booking)}
      onConfirm={async choice => {
        // A failed update throws here, so `changed` is not called and the error reaches the modal.
        // After success the modal learns from the result whether the bed was kept.
        const { bedKept } = await operatingTheatresService.updateBookingStatus(
          facts.booking._id,
          cancelBody(mode, choice),
          facts.booking,
        );
        changed();
        return bedKept;
      }}
      onClose={onClose}
    />
  ),
});

/** The steps that the server allows from where an operation stands, the usual next one first. `changed` hears which one is over. */
export function caseActions(
  { status }: CaseFacts['booking'],
  machine: BookingStateMachine,
  changed: (completed?: CaseFacts['booking']) => void,
): StatusAction<CaseFacts>[] {
  const next = nextStates(machine, status);
  // Used for the step back to `scheduled` and for "Reschedule". A new time is the main step only
  // for a postponed booking.
  const move = (label: string): StatusAction<CaseFacts> => ({
    label,
    tone: status === 'postponed' ? 'main' : undefined,
    dialog: ({ booking }, onClose) => (
      <RescheduleDialog booking={booking} onDone={changed} onClose={onClose} />
    ),
  });
  // `present` holds newer facts where the host passes them, else those from the opening. The
  // booking is set after the spread, so it stays the one the dialog was opened for.
  const complete: StatusAction<CaseFacts> = {
    label: STATUS_ACTION_LABELS.completed!,
    tone: 'main',
    // A swab may be missed while the surgeon already fills this in.
    dialog: (facts, onClose, _, present = facts) => (
      <CompleteSurgeryDialog {...present} booking={facts.booking} onDone={changed} onClose={onClose} />
    ),
  };
  const steps: [state: string, action: StatusAction<CaseFacts>][] = [
    ['confirmed', confirm],
    ['in_progress', start],
    ['completed', complete],
    ['scheduled', move(STATUS_ACTION_LABELS.scheduled!)],
    ['postponed', stopping('postpone', 'Postpone', 'warning', changed)],
    ['cancelled', stopping('cancel', 'Cancel booking', 'critical', changed)],
    ['aborted', stopping('abort', STATUS_ACTION_LABELS.aborted!, 'critical', changed)],
  ];
  // The order comes from the table, not from the machine, and a state without an entry in the
  // table gets no button.
  const offered = steps.filter(([state]) => next.includes(state)).map(([, action]) => action);
  if (!['scheduled', 'confirmed'].includes(status)) return offered;
  // If a confirmed booking may be started, postponed or cancelled, this gives start, Postpone,
  // Reschedule, Cancel booking: critical steps stand last.
  const isEnd = ({ tone }: StatusAction<CaseFacts>) => tone === 'critical';
  // What still waits for its day can be moved without postponing it first.
  return [...offered.filter(each => !isEnd(each)), move('Reschedule'), ...offered.filter(isEnd)];
}
