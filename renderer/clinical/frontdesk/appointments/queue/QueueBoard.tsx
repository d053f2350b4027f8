import { Button, CloseButton, Group, Text, UnstyledButton } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import type { Appointment } from '../../services/appointment';
import { type AppointmentActions, normaliseAppointmentStatus } from '../../shared/appointmentRules';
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
} from './queueRules';

interface QueueBoardProps {
  rows: readonly Appointment[];
  day: string;
  filter?: QueueFilter;
  onClearFilter: () => void;
  allowedFor: (appointment: Appointment) => AppointmentActions;
  actions: AppointmentOperations;
  onOpen: (appointment: Appointment) => void;
}

/** One day's appointments in the order in which they will be seen. */
export function QueueBoard({ rows, day, filter, onClearFilter, ...row }: QueueBoardProps) {
  const applied = filter?.day === day ? filter : undefined;
  const entries = queueEntries(rows, day, applied);
  const numberOf = namesakesIn(rows);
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
        <ol className="ap-queue" aria-label="Queue">
          {entries.map(entry => (
            <QueueRow
              key={idOf(entry.appointment)}
              entry={entry}
              number={numberOf(entry.appointment)}
              {...row}
            />
          ))}
        </ol>
      )}
    </>
  );
}

type QueueRowProps = { entry: QueueEntry; number: string } & Pick<
  QueueBoardProps,
  'allowedFor' | 'actions' | 'onOpen'
>;

function QueueRow({ entry, number, allowedFor, actions, onOpen }: QueueRowProps) {
  const { appointment, standing, position } = entry;
  const status = boardStatusOf(appointment);
  return (
    <li data-standing={standing} data-caller={appointment.isProvisional || undefined}>
      <UnstyledButton className="ap-queue-open" onClick={() => onOpen(appointment)}>
        <span className="ap-place">{position}</span>
        <span className="ap-two">
          <b>{resolvePatientName(appointment)}</b>
          <small>{[number, queueDetail(appointment)].filter(Boolean).join(' · ')}</small>
        </span>
        <span className="ap-expected">{expectedAt(appointment)}</span>
        {appointment.isProvisional ? (
          <Tag color="critical">Call-In</Tag>
        ) : (
          <Tag color={status.color}>{status.label}</Tag>
        )}
      </UnstyledButton>
      {standing === 'open' && !appointment.isProvisional && (
        <QuickActions
          appointment={appointment}
          name={[resolvePatientName(appointment), number].filter(Boolean).join(' · ')}
          allowed={allowedFor(appointment)}
          actions={actions}
        />
      )}
    </li>
  );
}

interface QuickActionsProps {
  appointment: Appointment;
  name: string;
  allowed: AppointmentActions;
  actions: AppointmentOperations;
}

function QuickActions({ appointment, name, allowed, actions }: QuickActionsProps) {
  const isScheduled = normaliseAppointmentStatus(appointment) === 'scheduled';
  const offered: { operation: Operation; label: string; main?: boolean }[] = [
    ...(allowed.checkIn && isScheduled
      ? [{ operation: 'checkIn', label: 'Check-in', main: true } as const]
      : []),
    ...(allowed.start ? [{ operation: 'start', label: 'Start', main: true } as const] : []),
    ...(allowed.complete ? [{ operation: 'complete', label: 'Complete', main: true } as const] : []),
    ...(allowed.notAvailable ? [{ operation: 'notAvailable', label: 'Not Available' } as const] : []),
    ...(allowed.noShow ? [{ operation: 'noShow', label: 'No Show' } as const] : []),
  ];
  return (
    <Group gap={6} wrap="nowrap" className="ap-quick">
      {offered.map(({ operation, label, main }) => (
        <Button
          key={operation}
          size="compact-sm"
          variant={main ? 'light' : 'default'}
          aria-label={`${label}: ${name}`}
          disabled={actions.isRunning(operation, appointment)}
          onClick={() => void actions.run(operation, appointment)}
        >
          {label}
        </Button>
      ))}
    </Group>
  );
}
