/*
 * Lists the times of an operation in their fixed order and offers a button at the one that can be
 * recorded next. The button sends the present time for that step alone; the reload then brings the
 * changed booking, from which the next step is worked out again. No progress is kept in the
 * component itself.
 */
import { Button } from '@mantine/core';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { facilityClock } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useJustChanged } from '#ui/data/useJustChanged';
import type { LoadedState } from '#ui/data/useLoaded';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { PERIOPERATIVE_TIMES } from '../vocabulary';

interface CaseTimelineProps {
  booking: TheatreBooking;
  canManage: boolean;
  reload: LoadedState<unknown>;
}

/** The time that can be recorded next: each needs the one before it. */
const nextMoment = (booking: TheatreBooking) =>
  PERIOPERATIVE_TIMES.find(
    ({ key }, index) =>
      !booking[key] && (index === 0 || Boolean(booking[PERIOPERATIVE_TIMES[index - 1]!.key])),
  );

/** When each step of the operation was: recorded once, as it happens. */
export function CaseTimeline({ booking, canManage, reload }: CaseTimelineProps) {
  const zone = useRosterZone();
  const record = useAction(
    async ({ key, label }: (typeof PERIOPERATIVE_TIMES)[number]) => {
      // The time comes from serverNow and not from the device's own clock, which may be wrong. The
      // computed key sends just this one field.
      await operatingTheatresService.updateTimestamps(booking._id, { [key]: serverNow().toISOString() });
      // Handed to the done message, which names the step.
      return label;
    },
    { reload, done: label => `${label} recorded.`, failed: 'Failed to record timestamp.' },
  );
  // With the first time set and the second empty, the second is next. With all of them set, or in
  // another status, there is none and no button is shown.
  const next =
    canManage && ['confirmed', 'in_progress'].includes(booking.status) ? nextMoment(booking) : undefined;
  // Follows the step on offer. While it reports a change, presses are ignored, so a double press
  // can't record one step and then the next within a moment.
  const justChanged = useJustChanged(next?.key ?? '');
  return (
    <div className="tbd-timeline">
      <ActionError of={record} />
      <ol>
        {PERIOPERATIVE_TIMES.map(moment => (
          <li key={moment.key} data-done={booking[moment.key] ? true : undefined}>
            <span>{moment.label}</span>
            {moment === next ? (
              <Button
                size="xs"
                loading={record.busy}
                aria-disabled={justChanged || undefined}
                onClick={() => !justChanged && void record.run(moment)}
              >
                Record now: {moment.label}
              </Button>
            ) : (
              <b>{facilityClock(booking[moment.key], zone)}</b>
            )}
          </li>
        ))}
      </ol>
      <p>Each time is recorded once, at the moment of the press, and after the one above it.</p>
    </div>
  );
}
