/*
 * Lists the day tallies of general practitioners and takes in new ones. A new tally is checked
 * first, then stored as a row of gp-captures, then split by eventsOfCapture into rows of the
 * events table. That order matters: the alarm rules run last, over a table that already holds the
 * new events. Reading goes back to the stored captures alone, cut down to the country, the period
 * and the facilities of the call.
 */
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { checkRequired } from '#servers/kit/routes';
import { sampleId } from '#servers/kit/sample';
import { type CaptureRow, captures, eventsOfCapture } from '#servers/sample/surveillance/captures';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { evaluateRules } from '#servers/shared/surveillance/alarm';
import { isDay, periodOf } from '#servers/shared/surveillance/period';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf } from '#servers/shared/surveillance/scope';

/** What general practitioners count: a tally of a day becomes events of the programmes. */
export default surveillance((serve, server) => {
  server.sample('gp-captures', captures);

  serve('getGpHistory', call => {
    const { from, to } = periodOf(call, 30);
    const country = countryOf(call);
    const places = new Set(facilitiesOf(call).map(each => each._id));
    // A capture with a facility shows only if that facility is in reach. One without a facility
    // shows as long as the query names none.
    const rows = call
      .table<CaptureRow>('gp-captures')
      .all()
      .filter(
        each =>
          each.countryCode === country &&
          each.eventDate >= from &&
          each.eventDate <= to &&
          (each.facilityId ? places.has(each.facilityId) : !call.query.facilityId),
      )
      .sort((a, b) => b.eventDate.localeCompare(a.eventDate) || b.createdAt.localeCompare(a.createdAt));
    return paged(rows, call.query, { limit: 20 });
  });

  serve('createGpQuickCapture', call => {
    checkRequired(call.body, ['eventDate', 'programCode', 'indicatorCode']);
    const { eventDate, facilityId, tallies = {}, countValue } = call.body;
    // East of Greenwich it is tomorrow already.
    const latest = new Date(Date.now() + 14 * 3_600_000).toISOString().slice(0, 10);
    if (!isDay(eventDate)) refuse(400, 'Dates are written like 2026-12-31');
    // Both are strings with the year first, so comparing them as text compares the days. At 11:00
    // in Greenwich the 14 hours reach 01:00 tomorrow, and tomorrow is accepted.
    if (String(eventDate) > latest) refuse(400, 'This day is still to come');
    const counts = Object.entries(tallies as Record<string, unknown>);
    // Zero is a valid count, and a capture without tallies passes because there is nothing to
    // check.
    if (counts.some(([, count]) => !Number.isInteger(count) || Number(count) < 0))
      refuse(400, 'Cases are whole numbers');
    const facility = facilityId ? call.table<ReportingFacility>('facilities').get(facilityId) : undefined;
    if (facilityId && !facilitiesOf(call, {}).some(each => each._id === facilityId))
      refuse(403, 'This facility is outside your area');
    const table = call.table<CaptureRow>('gp-captures');
    // What follows the spread overrides the body: a sender cannot choose the id, the country or
    // the name of the submitter.
    const capture = table.add({
      ...call.body,
      _id: sampleId('gp capture', `${table.size} ${Date.now()}`),
      facilityName: facility?.name ?? call.body.facilityName,
      countryCode: facility?.countryCode ?? countryOf(call),
      tallies,
      totalCases: countValue,
      submittedBy: [call.user.firstName, call.user.lastName].join(' '),
    });
    for (const event of eventsOfCapture(capture, facility))
      call.table<SurveillanceEventRow>('events').add(event);
    evaluateRules(call);
    logAct(call, 'GP_CAPTURE_ADDED', { module: 'Surveillance', resourceId: capture._id });
    return answer({ success: true, data: capture }, 201);
  });
});
