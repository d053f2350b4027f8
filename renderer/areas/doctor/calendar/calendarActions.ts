/*
 * Decides which steps an appointment or a schedule event offers in its state, and builds the
 * dialog action that carries out each. calendarActionsFor reads a table of rules and gives names;
 * statusActionsFor looks these up in the matching table of actions, so a rule and its action must
 * share one name. The order of the rules is the order of the result. Requests go through worded,
 * which turns a failure into a sentence for the user.
 */
import { appointmentsService, whileAsShown } from '#areas/frontdesk/services/appointmentsService';
import { scheduleEventsService } from '#areas/frontdesk/services/scheduleEventsService';
import { isVisitEndMeant, VISIT_STAYS_OPEN } from '#areas/patients/shared/openDangers';
import { isPastDateTime, TASK_PAST_DATE_MESSAGE } from '#areas/tasks/services/taskActions';
import { ApiError, statusOf } from '#core/http/ApiError';
import { timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { CalendarEvent } from './calendarEvents';

const is =
  (...statuses: string[]) =>
  (status: string) =>
    statuses.includes(status);
const isNot =
  (...statuses: string[]) =>
  (status: string) =>
    !statuses.includes(status);
const always = () => true;

type Rule = [action: string, when: (status: string) => boolean];

/**
 * The order here is the order of the steps: "accepted" gives start, hold, complete, decline,
 * request_reassignment and snooze.
 */
const EVENT_RULES: readonly Rule[] = [
  ['start', is('scheduled', 'accepted')],
  ['hold', is('accepted', 'in_progress')],
  ['resume', is('on_hold')],
  ['complete', always],
  ['decline', isNot('completed', 'cancelled', 'declined', 'missed', 'noted', 'skipped')],
  ['note', is('missed')],
  ['reschedule', is('missed')],
  ['request_reassignment', always],
  ['snooze', always],
];

/**
 * Apart from resume and suggest_follow_up, these rules name the states that forbid a step. A
 * status that no rule mentions, such as "confirmed", is therefore offered everything except
 * resume; a new status has to be added wherever it should forbid something.
 */
const APPOINTMENT_RULES: readonly Rule[] = [
  ['start', isNot('checked_in', 'cancelled', 'in_progress', 'paused', 'completed', 'no_show')],
  ['pause', isNot('paused', 'cancelled', 'completed')],
  ['resume', is('paused')],
  ['complete', isNot('checked_in', 'cancelled', 'completed', 'no_show')],
  ['cancel', isNot('cancelled', 'completed', 'no_show')],
  ['reschedule', isNot('cancelled', 'completed', 'rescheduled')],
  ['no_show', isNot('cancelled', 'completed', 'checked_in', 'in_progress', 'no_show', 'paused')],
  ['suggest_follow_up', always],
  ['check_in', isNot('cancelled', 'completed', 'checked_in', 'in_progress', 'no_show', 'paused')],
];

/** What can be done with an entry in its state; tasks have steps of their own. */
export function calendarActionsFor({ source, status }: Pick<CalendarEvent, 'source' | 'status'>): string[] {
  const rules = source === 'appointment' ? APPOINTMENT_RULES : source === 'schedule_event' ? EVENT_RULES : [];
  // No rule mentions "pending", so an entry without a status passes the rules that exclude states
  // and fails those that require one.
  return rules.filter(([, when]) => when(status || 'pending')).map(([action]) => action);
}

const asked = statusActionOf<CalendarEvent>();
/**
 * Taken from the entry that the dialog holds, so it carries the status that was on the screen and
 * not one read afresh.
 */
const asShown = ({ id, status }: CalendarEvent) => whileAsShown({ _id: id, status });

/**
 * The request is already under way when it arrives here, since callers start it in the argument;
 * only its rejection is reworded.
 */
async function worded(action: string, send: Promise<unknown>): Promise<unknown> {
  try {
    // The await is needed: a promise returned without it would reject outside this try and keep
    // its own text.
    return await send;
  } catch (error) {
    const words = action.replaceAll('_', ' ');
    const isRefused = statusOf(error) === 403;
    const text = isRefused
      ? `You don't have permission to ${words}. Ask an administrator.`
      : apiErrorMessage(error, `Failed to ${words}`);
    // The status goes along, so that whoever catches the new error can still tell a refusal from
    // another failure.
    throw new ApiError(text, { status: statusOf(error) });
  }
}

const reason = { kind: 'note', label: 'Reason / Note', required: true } as const;
const later = { kind: 'dateTime', max: '' } as const;

/**
 * The action words the failure and the label the success: "Failed to start" against "Start done".
 */
const eventStep = (action: string, label: string, send: (id: string) => Promise<unknown>, tone?: 'main') =>
  asked({ label, tone, warn: false, done: `${label} done`, send: ({ id }) => worded(action, send(id)) });

const eventReason = (
  action: string,
  label: string,
  send: (id: string, reason: string) => Promise<unknown>,
  tone?: 'critical',
) =>
  asked({
    label,
    tone,
    warn: false,
    ask: { reason },
    submit: 'Submit',
    done: `${label} done`,
    // The dialog always calls its answer "reason"; the caller puts it under the name that the
    // request wants, holdReason for hold and reason for the others.
    send: ({ id }, answers) => worded(action, send(id, answers.reason)),
  });

/**
 * A function, so that the time is taken when the step is sent; a constant would hold the time at
 * which the module was loaded.
 */
const now = () => timeNow().toISOString();

/**
 * Start, resume and reschedule hand over the service's functions without their object, which works
 * only as long as those do not use "this".
 */
const EVENT_ACTIONS: Record<string, StatusAction<CalendarEvent>> = {
  start: eventStep('start', 'Start', scheduleEventsService.start, 'main'),
  hold: eventReason('hold', 'Hold', (id, holdReason) => scheduleEventsService.hold(id, { holdReason })),
  resume: eventStep('resume', 'Resume', scheduleEventsService.resume, 'main'),
  complete: asked({
    label: 'Complete',
    tone: 'main',
    warn: false,
    ask: { completionNotes: { kind: 'note', label: 'Completion Notes', required: true } },
    submit: 'Submit',
    done: 'Complete done',
    send: ({ id }, { completionNotes }) =>
      worded('complete', scheduleEventsService.complete(id, { completedAt: now(), completionNotes })),
  }),
  decline: eventReason(
    'decline',
    'Decline',
    (id, why) => scheduleEventsService.decline(id, { reason: why }),
    'critical',
  ),
  note: eventReason('note', 'Mark as Noted', (id, why) => scheduleEventsService.note(id, { reason: why })),
  reschedule: eventStep('reschedule', 'Reschedule', scheduleEventsService.reschedule),
  request_reassignment: eventReason('request_reassignment', 'Request Reassignment', (id, why) =>
    scheduleEventsService.requestReassignment(id, { reason: why }),
  ),
  snooze: asked({
    label: 'Snooze',
    warn: false,
    ask: { snoozeUntil: { ...later, label: 'Snooze Until' } },
    // The message is keyed by the field it belongs to, and an empty object means that there is
    // nothing to object to.
    check: ({ snoozeUntil }) => (isPastDateTime(snoozeUntil) ? { snoozeUntil: TASK_PAST_DATE_MESSAGE } : {}),
    submit: 'Submit',
    done: 'Snooze done',
    send: ({ id }, { snoozeUntil }) => worded('snooze', scheduleEventsService.snooze(id, { snoozeUntil })),
  }),
};

const appointmentStep = (
  action: string,
  label: string,
  send: (id: string) => Promise<unknown>,
  tone?: 'main',
) => eventStep(action, label, id => send(id), tone);

const APPOINTMENT_ACTIONS: Record<string, StatusAction<CalendarEvent>> = {
  start: appointmentStep('start', 'Start', id => appointmentsService.start(id), 'main'),
  pause: appointmentStep('pause', 'Pause', id => appointmentsService.pause(id)),
  resume: appointmentStep('resume', 'Resume', id => appointmentsService.resume(id), 'main'),
  complete: asked({
    label: 'Complete',
    tone: 'main',
    warn: false,
    ask: {
      condition: { kind: 'text', label: 'Condition' },
      treatmentAdvised: { kind: 'note', label: 'Treatment Advised', required: true },
    },
    submit: 'Submit',
    done: 'Appointment completed',
    send: async ({ id, patientId, patientName }, answers) => {
      // Settled before the request is made: on a no, nothing is sent. This error does not pass
      // through worded, so its text stays as it is.
      if (!(await isVisitEndMeant(patientId, patientName || 'the patient')))
        throw new Error(VISIT_STAYS_OPEN);
      return worded('complete', appointmentsService.complete(id, answers));
    },
  }),
  cancel: asked({
    label: 'Cancel appointment',
    tone: 'critical',
    keep: 'Keep appointment',
    warn: ({ patientName }) => `${patientName || 'The patient'} is no longer expected.`,
    done: 'Appointment cancelled',
    // Cancel, reschedule and no show send the shown status along, unlike the other steps of an
    // appointment.
    send: event => worded('cancel', appointmentsService.cancel(event.id, {}, asShown(event))),
  }),
  reschedule: asked({
    label: 'Reschedule',
    warn: false,
    ask: { newDate: { ...later, label: 'New Date & Time' }, reason: { kind: 'text', label: 'Reason' } },
    check: ({ newDate }) => (isPastDateTime(newDate) ? { newDate: TASK_PAST_DATE_MESSAGE } : {}),
    submit: 'Submit',
    done: 'Appointment moved',
    // The server wants the time that it had beside the new one.
    send: (event, { newDate, reason: why }) => {
      const change = { newDate, scheduledDate: event.start.toISOString(), reason: why };
      return worded('reschedule', appointmentsService.reschedule(event.id, change, {}, asShown(event)));
    },
  }),
  no_show: asked({
    label: 'No Show',
    tone: 'critical',
    warn: ({ patientName }) => `${patientName || 'The patient'} is noted as not having come.`,
    keep: 'Go back',
    done: 'Noted as no show',
    send: event => worded('no_show', appointmentsService.noShow(event.id, {}, asShown(event))),
  }),
  suggest_follow_up: asked({
    label: 'Suggest Follow Up',
    warn: false,
    done: 'Follow-up suggested',
    send: ({ id }) => worded('suggest_follow_up', appointmentsService.suggestFollowUp(id)),
  }),
  check_in: appointmentStep('check_in', 'Check In', id => appointmentsService.checkIn(id), 'main'),
};

export function statusActionsFor(event: CalendarEvent): StatusAction<CalendarEvent>[] {
  // Any source but an appointment gets the table of events. For a task that has no effect, because
  // calendarActionsFor gives no names for it.
  const table = event.source === 'appointment' ? APPOINTMENT_ACTIONS : EVENT_ACTIONS;
  // A name without an action in the table is left out instead of putting undefined into the list.
  return calendarActionsFor(event).flatMap(action => table[action] ?? []);
}
