/*
 * Lists the events of a period and hands out single ones, each limited to what the call may see.
 */
import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import { periodOf } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf, sentEvents } from '#servers/shared/surveillance/scope';

const EXACT = ['sourceType', 'programCode', 'indicatorCode'] as const;

/** The events themselves, the newest first. */
export default surveillance(serve => {
  serve('getEvents', call => {
    const { query } = call;
    const { from, to } = periodOf(call, 30);
    // Only filters with a value take part; each name is both a query parameter and a field of the
    // event.
    const wanted = EXACT.filter(name => query[name]);
    const rows = sentEvents(call, from, to).filter(
      event =>
        wanted.every(name => event[name] === query[name]) &&
        (query.severityFlag !== 'true' || event.severityFlag),
    );
    return paged(rows.reverse(), query, { limit: 25 });
  });
  serve('getEventById', call => {
    const event = call.table<SurveillanceEventRow>('events').need(call.params.id);
    // An id can be asked for directly, without passing the filter of the list, so the facility is
    // checked here.
    const isInScope = facilitiesOf(call, {}).some(each => each._id === event.facilityId);
    return isInScope ? event : refuse(403, 'This event is outside your area');
  });
});
