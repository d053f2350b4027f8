/*
 * Draws the row of tags, buttons and further options that belongs to one roster shift.
 * ShiftActions asks factsOf what is possible at the given moment, reads the clocked times from the
 * attendance of the shift, and gathers the rarer actions into a list that ShiftOptionsMenu shows.
 * Nothing is saved directly here: clocking goes through the clock that is passed in, while
 * swapping, withdrawing and calling off go back to the caller.
 */
import { Button, Group, Menu, Text } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import type { RosterShift, ShiftSwap } from '../../services/rosterService';
import { factsOf, opensText, shiftClock } from './shiftRules';
import type { Clock } from './useClock';

interface ShiftOption {
  /**
   * Serves as the React key of the menu item too, so two options of one menu must not share a
   * label.
   */
  label: string;
  hint: string;
  danger?: boolean;
  onClick: () => void;
}

/** What else can be done about a shift; nothing where there is nothing. */
export function ShiftOptionsMenu({
  options,
  disabled,
}: {
  options: readonly ShiftOption[];
  disabled?: boolean;
}) {
  if (options.length === 0) return null;
  return (
    <Menu width={270} position="bottom-end" offset={6}>
      <Menu.Target>
        <Button size="xs" variant="default" disabled={disabled}>
          Options ▾
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {options.map(({ label, hint, danger, onClick }) => (
          <Menu.Item key={label} color={danger ? 'red' : undefined} onClick={onClick}>
            <Text size="sm" fw={600}>
              {label}
            </Text>
            <Text size="xs" c="dimmed">
              {hint}
            </Text>
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
}

interface ShiftActionsProps {
  shift: RosterShift;
  now: Date;
  clock: Clock;
  /** The request that waits for this shift. */
  waiting?: ShiftSwap;
  onSwap: () => void;
  onWithdraw: (swap: ShiftSwap) => void;
  onCallOff: () => void;
  /** Says when clocking in opens. */
  showsOpening?: boolean;
  disabled?: boolean;
}

/** How a shift stands, and what its owner can do about it: the same wherever it is shown. */
export function ShiftActions(props: ShiftActionsProps) {
  const { shift, now, clock, waiting, onSwap, onWithdraw, onCallOff, showsOpening, disabled } = props;
  const { canClockIn, canClockOut, canCallOff, isAhead, opensAt } = factsOf(shift, now);
  // A shift without attendance has neither time, and the empty object keeps the destructuring from
  // throwing. With a clock-in alone the row reads "On shift since"; once there is a clock-out, the
  // "Done" tag takes its place.
  const { clockInAt, clockOutAt } = shift.attendance ?? {};
  const isBusy = clock.busy || disabled;
  // Picks the wording alone: where several shifts share one clock, clock.busy disables the buttons
  // of them all, but just the one with this id reads "Clocking in…" or "Clocking out…".
  const isRunning = clock.runningId === shift._id;
  const options: ShiftOption[] = [];
  // Asking and withdrawing exclude each other through waiting, so a shift that is ahead offers one
  // of the two, and one that is not ahead offers neither.
  if (isAhead && !waiting)
    options.push({
      label: 'Ask a colleague to swap',
      hint: 'They agree first, then a manager approves it.',
      onClick: onSwap,
    });
  if (isAhead && waiting)
    options.push({
      label: 'Withdraw swap request',
      hint: 'You keep the shift.',
      onClick: () => onWithdraw(waiting),
    });
  // Does not look at waiting, so an open swap request by itself does not take this option away.
  if (canCallOff)
    options.push({
      label: 'Call off this shift',
      hint: 'Sick or can’t come in. Your managers are told, so it can be covered.',
      danger: true,
      onClick: onCallOff,
    });
  return (
    <Group gap="xs" justify="flex-end">
      {clockOutAt && <Tag color="neutral">Done · out {shiftClock(shift, clockOutAt)}</Tag>}
      {clockInAt && !clockOutAt && <Tag color="good">On shift since {shiftClock(shift, clockInAt)}</Tag>}
      {shift.attendance?.status === 'no_show' && <Tag color="urgent">Recorded as not attended</Tag>}
      {canClockIn && (
        <Button size="xs" disabled={isBusy} onClick={() => clock.clockIn(shift)}>
          {isRunning ? 'Clocking in…' : 'Clock in'}
        </Button>
      )}
      {canClockOut && (
        <Button size="xs" variant="default" disabled={isBusy} onClick={() => clock.clockOut(shift)}>
          {isRunning ? 'Clocking out…' : 'Clock out'}
        </Button>
      )}
      {isAhead && waiting && <Tag color="warning">Swap requested</Tag>}
      {showsOpening && opensAt && (
        <Text size="xs" c="dimmed">
          {opensText(opensAt, now, shift)}
        </Text>
      )}
      <ShiftOptionsMenu options={options} disabled={isBusy} />
    </Group>
  );
}
