/*
 * Draws the queue of one day as an ordered list, with operations that can be started straight from
 * a row. QueueBoard applies the filter, gets the entries from queueRules and works out what each
 * may offer; QueueRow draws that and reports clicks. The rows are memoized, so what they are given
 * is kept comparable: plain values, the appointment object itself and two handlers that stay the
 * same. Those handlers reach the current callbacks through a ref.
 */
import { CloseButton, Group, Text } from '@mantine/core';
import { memo, useEffect, useRef, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { useJustChanged } from '#ui/data/useJustChanged';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SteadyList } from '#ui/table/SteadyList';
import type { Appointment } from '../../services/appointment';
import type { AppointmentActions } from '../../shared/appointmentRules';
import type { Operation } from '../appointmentActions';
import { namesakesIn, resolvePatientName } from '../appointmentNames';
import type { AppointmentOperations } from '../useAppointmentActions';
import {
  boardStatusOf,
  expectedAt,
  filterLabel,
  type QueueEntry,
  type QueueFilter,
  queueDetail,
  queueEntries,
  quickOperations,
} from './queueRules';

interface QueueBoardProps {
  rows: readonly Appointment[];
  /** Some of them are about to change their places by themselves. */
  growing: boolean;
  day: string;
  filter?: QueueFilter;
  onClearFilter: () => void;
  allowedFor: (appointment: Appointment) => AppointmentActions;
  actions: AppointmentOperations;
  onOpen: (appointment: Appointment) => void;
}

/** One day's appointments in the order in which they will be seen. */
export function QueueBoard(props: QueueBoardProps) {
  const { rows, growing, day, filter, onClearFilter, allowedFor, actions, onOpen } = props;
  // A filter counts only for its own day. On another day it is ignored but not cleared, so it
  // applies again on the way back if the parent still passes it.
  const applied = filter?.day === day ? filter : undefined;
  const entries = queueEntries(rows, day, applied);
  // Taken from all rows rather than the filtered entries, so that a filter does not change who
  // counts as a namesake.
  const numberOf = namesakesIn(rows);
  // The same for all rows and for good: of hundreds only those that changed are drawn anew.
  const latest = useRef({ actions, onOpen });
  // Has no dependency list and so runs after each render of the board: a click then calls the
  // newest actions and onOpen, although the handlers are older.
  useEffect(() => {
    latest.current = { actions, onOpen };
  });
  // The function given to useState runs for the first render only, so open and run keep their
  // identity. Passing onOpen directly would redraw all rows whenever the parent makes a new one.
  const [handlers] = useState(() => ({
    open: (appointment: Appointment) => latest.current.onOpen(appointment),
    run: (operation: Operation, appointment: Appointment) =>
      void latest.current.actions.run(operation, appointment),
  }));

  // The offered and running operations are joined into texts because memo compares props by
  // identity: a new array would differ each time, while "checkIn,noShow" equals "checkIn,noShow".
  const draw = ({ appointment, standing, position }: QueueEntry) => {
    // Callers get no quick operations, and neither do entries whose standing is not open.
    const offered =
      standing === 'open' && !appointment.isProvisional
        ? quickOperations(appointment, allowedFor(appointment))
        : [];
    const number = numberOf(appointment);
    return (
      <QueueRow
        key={idOf(appointment)}
        appointment={appointment}
        standing={standing}
        position={position}
        number={number}
        detail={[number, queueDetail(appointment)].filter(Boolean).join(' · ')}
        offered={offered.join()}
        running={offered.filter(operation => actions.isRunning(operation, appointment)).join()}
        {...handlers}
      />
    );
  };
  return (
    <>
      <Group className="ap-hint" justify="space-between" gap="sm">
        <Text size="xs" c="dimmed">
          First-come, first-served — order follows when each appointment was booked. A no-show drops to the
          back of the queue.
        </Text>
        {applied && (
          <span className="ap-pill">
            {filterLabel(applied)}
            <CloseButton size="xs" title="Clear filter" aria-label="Clear filter" onClick={onClearFilter} />
          </span>
        )}
      </Group>
      {entries.length === 0 ? (
        <EmptyState
          type="calendar"
          size="small"
          title={`No appointments in the queue for this day${applied ? ' at this range' : ''}.`}
        />
      ) : (
        <SteadyList as="ol" className="ap-queue" aria-label="Queue" growing={growing}>
          {entries.map(draw)}
        </SteadyList>
      )}
    </>
  );
}

interface QueueRowProps extends QueueEntry {
  /** Of somebody whose name is not theirs alone. */
  number: string;
  detail: string;
  /** The operations that can be started here, and those of them that run, each with commas between. */
  offered: string;
  running: string;
  open: (appointment: Appointment) => void;
  run: (operation: Operation, appointment: Appointment) => void;
}

/**
 * Each operation that quickOperations can return needs an entry here, or its button would have no
 * text.
 */
const LABELS: Partial<Record<Operation, string>> = {
  checkIn: 'Check-in',
  start: 'Start',
  complete: 'Complete',
  notAvailable: 'Not Available',
  noShow: 'No Show',
};

/**
 * The appointment is compared by reference, so a change must come as a new object; one changed in
 * place would leave the old row standing.
 */
const QueueRow = memo((props: QueueRowProps) => {
  const { appointment, standing, position, number, detail, offered, running, open, run } = props;
  const status = boardStatusOf(appointment);
  const patient = resolvePatientName(appointment);
  const name = [patient, number].filter(Boolean).join(' · ');
  // Splitting an empty text gives one empty text, not none; without the filter, a row with nothing
  // to offer would get a blank button.
  const operations = offered.split(',').filter(Boolean) as Operation[];
  // While this is true, clicks on the operations are ignored. When Check-in gives way to Start in
  // the same spot, the second click of a double click would otherwise start the visit. The buttons
  // get aria-disabled for this rather than disabled, so that they can keep the keyboard focus.
  const justChanged = useJustChanged(`${position} ${offered}`);
  return (
    <li data-standing={standing} data-caller={appointment.isProvisional || undefined}>
      <button type="button" className="ap-queue-open" onClick={() => open(appointment)}>
        <span className="ap-place">{position}</span>
        <span className="ap-two">
          <b>{patient}</b>
          <small>{detail}</small>
        </span>
        <span className="ap-expected">{expectedAt(appointment)}</span>
        {appointment.isProvisional ? (
          <Tag color="critical">Call-In</Tag>
        ) : (
          <Tag color={status.color}>{status.label}</Tag>
        )}
      </button>
      {operations.length > 0 && (
        <span className="ap-quick">
          {operations.map(operation => (
            <button
              key={operation}
              type="button"
              data-step={!['notAvailable', 'noShow'].includes(operation) || undefined}
              aria-label={`${LABELS[operation]}: ${name}`}
              disabled={running.split(',').includes(operation)}
              aria-disabled={justChanged || undefined}
              onClick={() => !justChanged && run(operation, appointment)}
            >
              {LABELS[operation]}
            </button>
          ))}
        </span>
      )}
    </li>
  );
});
