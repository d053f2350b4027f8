/*
 * Shows who is on call, in one section for each day that onCallDays returns. The roster clock
 * supplies the present time and the start of the morning, and from these come one or two dates.
 * Each section loads its own list, drops people who were stood down and sorts the rest by tier. It
 * loads again on live updates and when the page's refresh counter changes.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { callNote } from '../../services/onCallDay';
import { ROSTERS, rosterService, staffingLiveUpdates } from '../../services/rosterService';
import { useRosterClock } from '../../services/useRosterClock';
import { dateLabel } from '../../shared/my-shifts/shiftRules';
import { onCallTier } from '../../vocabulary';
import { onCallDays } from './commandCentreRules';

/**
 * Longer lists are cut to this many rows until the button is pressed: with 8 people, 5 show and
 * the button says "and 3 more".
 */
const MOST = 5;

/** Whom to ring now. After midnight that is still last evening's list, and its date says so. */
export function OnCallNow({ refreshes }: { refreshes: number }) {
  const { now, morning } = useRosterClock();
  // At 02:00 on 10 March this can give 9 and 10 March, last evening's list first; once the morning
  // has begun it gives 10 March alone. The titles below rely on that order.
  const days = onCallDays(now, morning);
  return days.map((date, at) => (
    <OnCallOfDay
      key={date}
      date={date}
      refreshes={refreshes}
      title={
        days.length === 1 ? 'On call today' : at === 0 ? 'On call now, since' : 'On call from this evening,'
      }
    />
  ));
}

function OnCallOfDay({ date, title, refreshes }: { date: string; title: string; refreshes: number }) {
  // Each day opens its own full list, so expanding one leaves the other short.
  const [showsAll, setShowsAll] = useState(false);
  const ladder = useLoaded({
    choice: [date],
    view: [refreshes],
    // People stood down are removed before the rows are counted, so a list of nobody else reads as
    // empty. The lowest tier comes first and therefore survives the cut.
    load: async signal =>
      (await rosterService.getOnCallLadder({ date }, signal))
        .filter(({ status }) => status !== 'stood_down')
        .toSorted((a, b) => a.tier - b.tier),
    changes: [ROSTERS],
  });
  // The page's own live reload does not include this list, so it has to listen for itself.
  useLive(staffingLiveUpdates, { refresh: ladder.reload });
  const heading = `${title} ${dateLabel(date)}`;
  return (
    <section aria-label={heading}>
      <h4 className="cc-head">{heading}</h4>
      <Loaded
        from={ladder}
        failed="Who is on call could not be loaded."
        empty={
          <Text px="md" py="xs" size="sm">
            Nobody rostered on call.
          </Text>
        }
      >
        {rows => (
          <ul>
            {rows.slice(0, showsAll ? rows.length : MOST).map(entry => (
              <li key={entry._id} className="cc-gap">
                <span>
                  <b>{entry.name || 'On call'}</b>
                  {entry.role && ` · ${entry.role}`}
                  <small>
                    {[onCallTier(entry.tier), entry.phone, callNote(entry)].filter(Boolean).join(' · ')}
                  </small>
                </span>
              </li>
            ))}
            {!showsAll && rows.length > MOST && (
              <li>
                <Button size="compact-sm" variant="subtle" mx="sm" onClick={() => setShowsAll(true)}>
                  and {rows.length - MOST} more
                </Button>
              </li>
            )}
          </ul>
        )}
      </Loaded>
    </section>
  );
}
