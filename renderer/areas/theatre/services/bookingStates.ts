/** How an operation may move from state to state, and where it ends. The server decides; these hold until it has answered. */
export interface BookingStateMachine {
  transitions: Readonly<Record<string, readonly string[]>>;
  terminal: readonly string[];
}

export const BOOKING_STATE_MACHINE: BookingStateMachine = {
  transitions: {
    scheduled: ['confirmed', 'cancelled', 'postponed'],
    confirmed: ['in_progress', 'cancelled', 'postponed'],
    in_progress: ['completed', 'aborted'],
    postponed: ['scheduled', 'cancelled'],
  },
  terminal: ['completed', 'cancelled', 'aborted'],
};

/** What a state may become; nothing from where there is no way out, whatever a table says. */
export const nextStates = (
  { transitions, terminal }: BookingStateMachine,
  status: string,
): readonly string[] =>
  terminal.includes(status) || !Object.hasOwn(transitions, status) ? [] : transitions[status]!;

/** An operation that was asked for and that nobody has decided on. */
export const isRequest = (status: string): boolean => status === 'requested' || status === 'under_review';

/** Somebody is or was on the table: only then something is written down of the operation. */
export const hasBegun = (status: string): boolean => ['in_progress', 'completed', 'aborted'].includes(status);
