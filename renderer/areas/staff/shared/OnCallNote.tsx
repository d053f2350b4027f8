import { isRefusal } from '#core/http/ApiError';
import { toIsoDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useLive } from '#ui/data/useLive';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';
import { onCallDay } from '../services/onCallDay';
import { ROSTERS, rosterService, staffingLiveUpdates } from '../services/rosterService';
import { isSamePerson } from '../services/staffService';
import { useRosterClock } from '../services/useRosterClock';
import { onCallTier } from '../vocabulary';

interface OnCallNoteProps {
  user: StoredSessionUser;
  /** What parts it from the words before it. */
  lead?: string;
}

/** " · On call today: Surgeon", for whoever may be rung now. */
export function OnCallNote({ user, lead = ' · ' }: OnCallNoteProps) {
  const { now, morning } = useRosterClock();
  const date = onCallDay(now, morning);
  const ladder = useLoaded({
    choice: [date],
    load: signal => rosterService.getOnCallLadder({ date }, signal),
    changes: [ROSTERS],
    every: NOW_AND_THEN,
  });
  // Changes are told live; without that it looks every 30 seconds.
  useLive(staffingLiveUpdates, { refresh: ladder.reload });
  const own = ladder.data?.find(
    ({ staffId, userId, status }) => isSamePerson({ staffId, userId }, user) && status !== 'stood_down',
  );
  // A hospital without a list of those on call refuses, and misses nothing.
  if (ladder.error && !ladder.data && !isRefusal(ladder.error))
    return `${lead}Whether you are on call could not be loaded`;
  if (!own) return null;
  const until = date === toIsoDay(now) ? 'today' : `until ${morning}`;
  return (
    <b>
      {lead}On call {until}: {[onCallTier(own.tier), own.role].filter(Boolean).join(', ')}
    </b>
  );
}
