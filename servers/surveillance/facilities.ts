/*
 * Shows for each facility in reach when it last reported and how fresh that makes it, for now or
 * for an earlier day. An earlier day needs two things put back: the last report, which
 * lastReportBy finds, and the moment from which freshness is measured. Both must belong to the
 * same day, or the state would mix past and present.
 */
import { formatDay } from '#core/kit/dates';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import { hasReported } from '#servers/sample/surveillance/days';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { freshnessOf } from '#servers/shared/surveillance/figures';
import { addDays, greenwichToday, sampleDay } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf } from '#servers/shared/surveillance/scope';

/**
 * A moment in the future counts as zero hours. 47 hours are still told in hours; from 48 on it is
 * whole days, so 71 hours read as 2 days.
 */
function ago(moment: string): string {
  const hours = Math.max(0, Math.floor((Date.now() - Date.parse(moment)) / 3_600_000));
  if (hours < 1) return 'within the hour';
  if (hours < 48) return `${hours} h ago`;
  return `${Math.floor(hours / 24)} days ago`;
}

const LOOKED_BACK = 90;

/** When a facility had reported last by the end of an earlier day. */
function lastReportBy(call: Call, facility: ReportingFacility, day: string): string {
  const { lastSubmittedAt } = facility;
  if (lastSubmittedAt.slice(0, 10) <= day) return lastSubmittedAt;
  // Steps back one day at a time until the facility had reported. After 90 steps it stops and
  // returns that day, whether or not a report was made on it.
  let back = 0;
  while (back < LOOKED_BACK && !hasReported(facility, sampleDay(call, day) - back)) back += 1;
  // Only the day is found; the time is borrowed from the latest report. Two steps back from the
  // 7th, with a latest report at 08:15, gives the 5th at 08:15.
  return addDays(day, -back) + lastSubmittedAt.slice(10);
}

/** Who has reported, and when. */
export default surveillance(serve => {
  serve('getFacilityFreshness', call => {
    const { status = '', search = '', date = '' } = call.query;
    const isPast = date !== '' && date < greenwichToday();
    // The end of the asked day is the midnight that begins the next one.
    const at = isPast ? Date.parse(`${addDays(date, 1)}T00:00:00Z`) : Date.now();
    const all = facilitiesOf(call).map(facility => {
      const lastSubmittedAt = isPast ? lastReportBy(call, facility, date) : facility.lastSubmittedAt;
      return { facility, lastSubmittedAt, state: freshnessOf({ lastSubmittedAt }, at) };
    });
    // Counted before status and search are applied, so the summary keeps describing all facilities
    // in reach while the list gets shorter.
    const count = (wanted: string) => all.filter(({ state }) => state === wanted).length;
    const summary = { fresh: count('fresh'), stale: count('stale'), offline: count('offline') };
    const rows = all
      .filter(
        ({ facility, state }) =>
          (!status || state === status) && holdsTyped(`${facility.name} ${facility._id}`, search),
      )
      .sort((a, b) => b.lastSubmittedAt.localeCompare(a.lastSubmittedAt))
      .map(({ facility: { _id, name, facilityType, regionCode, districtCode }, lastSubmittedAt, state }) => ({
        _id,
        status: state,
        facilityId: _id,
        facilityName: name,
        facilityType,
        regionCode,
        districtCode,
        lastSubmittedAt,
        // Of an earlier day the hours until now say nothing: whoever had just reported would read as silent.
        lastSubmittedAgo: isPast ? `on ${formatDay(lastSubmittedAt.slice(0, 10))}` : ago(lastSubmittedAt),
      }));
    return paged(rows, call.query, { more: { summary: { ...summary, total: all.length } } });
  });
});
