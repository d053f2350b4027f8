/*
 * Lists the days on which the person is on call, from the current on-call day onwards, and marks
 * that day. useRosterClock gives now and morning, onCallDay makes the first day out of them, and
 * this day drives both the request and the mark. Live updates reload the list.
 */
import { isRefusal } from '#core/http/ApiError';
import { addDays, toIsoDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { onCallDay } from '../../services/onCallDay';
import { ROSTERS, rosterService, staffingLiveUpdates } from '../../services/rosterService';
import { useRosterClock } from '../../services/useRosterClock';
import { onCallTier } from '../../vocabularyOfRosters';
import { ShiftLine } from './ShiftLine';

/**
 * In days: from a first day of 1 March the request runs to 12 April.
 */
const AHEAD = 42;

/** When this person may be rung, now and in the weeks to come; it takes no room for whoever never is. */
export function OnCallDays() {
  const { now, morning } = useRosterClock();
  // Also the view of the list below, so a new on-call day brings a new request.
  const from = onCallDay(now, morning);
  const days = useLoaded({
    view: [from],
    load: signal => rosterService.getMyOnCall({ from, to: addDays(from, AHEAD) }, signal),
    changes: [ROSTERS],
  });
  useLive(staffingLiveUpdates, { refresh: days.reload });
  // A hospital without a list of those on call refuses, and misses nothing.
  const failed = days.error && !days.data && !isRefusal(days.error);
  // The on-call day need not be the calendar day. When onCallDay still gives yesterday's date in
  // the small hours, "today" would mislead, so the tag names the morning instead, as in "until
  // 08:00".
  const until = from === toIsoDay(now) ? 'today' : `until ${morning}`;
  return (
    <NoticeRoom name="On call" awaited={days.loading}>
      {failed ? (
        <PageCard title="On call" flush>
          <LoadFailed
            error={days.error}
            what="Whether you are on call could not be loaded."
            onRetry={days.reload}
            busy={days.loading}
          />
        </PageCard>
      ) : null}
      {days.data && days.data.length > 0 && (
        <PageCard title="On call" count={days.data.length} flush>
          <SteadyList className="mys-list" aria-label="On call" pageSize={7}>
            {days.data.map(entry => (
              <ShiftLine
                key={entry._id}
                day={entry.onCallDate}
                shift={onCallTier(entry.tier)}
                under={[entry.role, entry.unitName].filter(Boolean).join(' · ')}
                marked={entry.onCallDate === from}
              >
                {entry.onCallDate === from && <Tag color="info">{until}</Tag>}
              </ShiftLine>
            ))}
          </SteadyList>
        </PageCard>
      )}
    </NoticeRoom>
  );
}
