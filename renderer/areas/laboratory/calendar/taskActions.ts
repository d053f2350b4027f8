/*
 * Defines the steps that can be taken on a calendar task, as data: each entry pairs a test of the
 * task's state with the labCalendarService call to send and, where needed, a form or a warning.
 * Whoever offers them filters by the state test, and the answers of the form reach the call as its
 * second argument. The event itself is only read here.
 */
import { asText } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { labCalendarService } from '../services/labCalendarService';
import type { LabCalendarEvent } from './taskRules';

const step = statusActionOf<LabCalendarEvent>();
const OVER = ['completed', 'cancelled', 'declined'];

/**
 * An event without a status counts as pending, so it can be accepted, started, completed or
 * declined.
 */
const stateOf = ({ status }: LabCalendarEvent) => asText(status) || 'pending';
const from =
  (...states: string[]) =>
  (event: LabCalendarEvent) =>
    states.includes(stateOf(event));
/**
 * Open is whatever isn't listed as over, so a state that no other step names, such as "confirmed",
 * still offers Complete and Decline.
 */
const isOpen = (event: LabCalendarEvent) => !OVER.includes(stateOf(event));

/** What can be done with a schedule event, in the order in which it is offered. */
export const LAB_TASK_ACTIONS: readonly StatusAction<LabCalendarEvent>[] = [
  step({
    label: 'Accept',
    tone: 'main',
    when: from('scheduled', 'pending'),
    warn: false,
    send: ({ id }) => labCalendarService.accept(id),
    done: 'Task accepted',
  }),
  step({
    label: 'Start',
    tone: 'main',
    when: from('scheduled', 'accepted', 'pending'),
    warn: false,
    send: ({ id }) => labCalendarService.start(id),
    done: 'Task started',
  }),
  step({
    label: 'Hold',
    title: 'Hold Task',
    tone: 'warning',
    when: from('accepted', 'in_progress'),
    warn: false,
    ask: { holdReason: { kind: 'reason', label: 'Reason' } },
    submit: 'Submit',
    send: ({ id }, { holdReason }) => labCalendarService.hold(id, { holdReason }),
    done: 'Task on hold',
  }),
  step({
    label: 'Resume',
    tone: 'main',
    when: from('on_hold', 'paused'),
    warn: false,
    send: ({ id }) => labCalendarService.resume(id),
    done: 'Task resumed',
  }),
  step({
    label: 'Complete',
    title: 'Complete Task',
    tone: 'main',
    when: isOpen,
    warn: false,
    ask: { completionNotes: { kind: 'note', label: 'Completion Notes', required: true } },
    submit: 'Submit',
    // Notes left out are sent as an empty string, and the completion time is taken when the step
    // is sent.
    send: ({ id }, { completionNotes = '' }) =>
      labCalendarService.complete(id, { completedAt: timeNow().toISOString(), completionNotes }),
    done: 'Task completed',
  }),
  step({
    label: 'Decline',
    title: 'Decline Task',
    tone: 'critical',
    when: isOpen,
    warn: ({ title }) => `Nobody will do “${title}” any more, and this can't be undone.`,
    ask: { reason: { kind: 'reason', label: 'Reason' } },
    submit: 'Decline task',
    keep: 'Keep task',
    send: ({ id }, { reason }) => labCalendarService.decline(id, { reason }),
    done: 'Task declined',
  }),
];
