import { Button, Skeleton } from '@mantine/core';
import { IconClockPlay, IconClockStop } from '@tabler/icons-react';
import type { RosterShift } from '../../services/rosterService';
import {
  factsOf,
  formatHours,
  nextShiftHeading,
  nextShiftTiming,
  opensText,
  rosteredHours,
  shiftClock,
  shiftColour,
  shiftName,
  shiftPlace,
  shiftTimes,
} from './shiftRules';
import type { Clock } from './useClock';
import './my-shifts.css';

interface NextShiftProps {
  shift: RosterShift;
  now: Date;
  clock: Clock;
}

/**
 * The order of the tests matters: a finished shift has both times, so clockOutAt is asked first,
 * or it would still read "On shift since". An opening yet to come goes before the open clock, and
 * '' makes the caller leave the hint out.
 */
function clockHint(shift: RosterShift, now: Date): string {
  // A shift without attendance gives {} and so two undefined times.
  const { clockInAt, clockOutAt } = shift.attendance ?? {};
  const { opensAt, canClockIn } = factsOf(shift, now);
  if (clockOutAt) return `Done · out ${shiftClock(shift, clockOutAt)}`;
  if (clockInAt) return `On shift since ${shiftClock(shift, clockInAt)}`;
  if (opensAt) return opensText(opensAt, now, shift);
  return canClockIn ? `Clock in is open until ${shiftClock(shift, shift.shiftEnd)}` : '';
}

/** Keeps its place: most people have one, and the lists below stay where they are. */
export const NextShiftToCome = () => (
  <div className="mys-now" aria-hidden>
    <Skeleton height={48} width={240} />
  </div>
);

export const NoNextShift = () => (
  <section className="mys-now" aria-label="Next shift">
    <div>
      <small>Next shift</small>
      <h2>None yet</h2>
    </div>
  </section>
);

/** The shift of now or the next one, with the clock: what most people open this page for. */
export function NextShift({ shift, now, clock }: NextShiftProps) {
  const { canClockIn, canClockOut } = factsOf(shift, now);
  // Changes only the words on the button of the shift being clocked; busy disables the button
  // whichever shift is running.
  const isRunning = clock.runningId === shift._id;
  const timing = nextShiftTiming(shift, now);
  const hint = clockHint(shift, now);
  return (
    <section className="mys-now" aria-label="Next shift" style={{ borderLeftColor: shiftColour(shift) }}>
      <div>
        <small>{nextShiftHeading(shift, now)}</small>
        <h2>
          {shiftName(shift)} {shiftTimes(shift, ' – ')}
        </h2>
      </div>
      <p>
        <b>{shiftPlace(shift)}</b>
        <small>{[shift.roleRequired, formatHours(rosteredHours(shift))].filter(Boolean).join(' · ')}</small>
      </p>
      <p>
        {timing && <b>{timing}</b>}
        {hint && <small>{hint}</small>}
      </p>
      {canClockIn && (
        <Button
          size="lg"
          leftSection={<IconClockPlay size={20} />}
          disabled={clock.busy}
          onClick={() => clock.clockIn(shift)}
        >
          {isRunning ? 'Clocking in…' : 'Clock in'}
        </Button>
      )}
      {canClockOut && (
        <Button
          size="lg"
          variant="default"
          leftSection={<IconClockStop size={20} />}
          disabled={clock.busy}
          onClick={() => clock.clockOut(shift)}
        >
          {isRunning ? 'Clocking out…' : 'Clock out'}
        </Button>
      )}
    </section>
  );
}
