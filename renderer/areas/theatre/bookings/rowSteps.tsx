import { StatusDialog } from '#ui/dialogs/StatusDialog';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { caseActions } from '../case/caseActions';
import { useCase } from '../case/useCase';
import { useLiveCase } from '../case/useLiveCase';
import { type BookingStateMachine, isRequest } from '../services/bookingStates';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { aboutOperation, type CaseFacts } from '../shared/caseRules';
import { STATUS_ACTION_LABELS } from '../vocabulary';
import { mayWithdraw } from './bookingRules';

interface StepProps {
  booking: TheatreBooking;
  action: StatusAction<CaseFacts>;
  onClose: () => void;
  onDone: () => void;
}

/** A list knows nothing of an operation's checks and counts: they are looked up before its question is asked. */
function StepWithFacts({ booking, action, onClose, onDone }: StepProps) {
  const { known, checklist, counts, zone } = useCase(booking._id, booking);
  useLiveCase(booking._id);
  if (!known || checklist.loading || counts.loading) return null;
  const facts = { booking: known, checklist: checklist.data, counts: counts.data, zone };
  // What a colleague does meanwhile is told, and not taken for what was decided on.
  const record = { ...facts, booking };
  if ('dialog' in action) return action.dialog(record, onClose, undefined, facts);
  return (
    <StatusDialog
      action={action}
      record={record}
      present={facts}
      about={aboutOperation(booking)}
      onClose={onClose}
      onDone={onDone}
    />
  );
}

const step = statusActionOf<TheatreBooking>();

const confirm = step({
  label: STATUS_ACTION_LABELS.confirmed!,
  tone: 'main',
  warn: false,
  send: booking =>
    operatingTheatresService.updateBookingStatus(booking._id, { status: 'confirmed' }, booking),
  done: 'Booking marked as confirmed.',
  failed: 'Failed to update booking status.',
});

const withdraw = step({
  label: 'Withdraw',
  tone: 'critical',
  keep: 'Keep request',
  warn: booking => `The request for ${aboutOperation(booking)} is taken back. A new one can be sent later.`,
  send: booking =>
    operatingTheatresService.updateBookingStatus(booking._id, { status: 'cancelled' }, booking),
  done: 'Request withdrawn.',
  failed: 'Failed to withdraw request.',
});

/** What a row of a list offers: the same steps, with the same questions, as the record of the operation. */
export function rowSteps(
  booking: TheatreBooking,
  {
    userId,
    machine,
    changed,
  }: { userId: string; machine: BookingStateMachine; changed: (completed?: TheatreBooking) => void },
): StatusAction<TheatreBooking>[] {
  if (mayWithdraw(booking, userId)) return [withdraw];
  // Somebody else's request awaits its approval.
  if (isRequest(booking.status)) return [];
  return caseActions(booking, machine, changed).map(action =>
    action.label === confirm.label
      ? confirm
      : {
          label: action.label,
          tone: action.tone,
          dialog: (row, onClose) => (
            <StepWithFacts booking={row} action={action} onClose={onClose} onDone={() => changed()} />
          ),
        },
  );
}
