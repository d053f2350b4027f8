/*
 * Measures how long laboratory and imaging requests take and how many critical results were found
 * and answered. Both turnaround functions choose the caller's facility's requests by the day of
 * the order, then take times only from those already reported, so the percentiles say nothing of
 * requests still waiting; these are counted as pending. The trend of critical results follows the
 * days asked for, but the list of unanswered ones beside it does not.
 */
import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import { requestsOf } from '../laboratory';
import { openCriticals } from '../laboratoryCriticals';
import { permission, permissionsOf } from '../rights';
import { staffNamed } from '../staffPerson';
import { countsOf, eachDay, groupsOf, minutesBetween, percentile, type ReportDays, share } from './days';

/**
 * The median is a value that occurs, not an average of two: of 10, 20, 30 and 40 the p50 is the
 * third, 30, and the p90 is 40. Without values both are null.
 */
const timesOf = (values: readonly number[]) => ({ p50: percentile(values, 50), p90: percentile(values, 90) });

/** From the order to the report that left the laboratory. */
export function laboratoryTurnaround(call: Call, { isIn }: ReportDays) {
  // A request ordered within the days counts even if its report left after them.
  const requests = requestsOf(call)
    .by('requestingFacilityId', call.facilityId)
    .filter(({ status, requestDate }) => !['cancelled'].includes(String(status)) && isIn(requestDate));
  // One entry for each test, all with the time of their request, so a request with three tests
  // weighs three times in the percentiles. One without tests adds no time but still counts as a
  // request.
  const done = requests.flatMap(({ requestDate, dispatchedAt, tests = [] }) =>
    dispatchedAt
      ? tests.map(({ testName }) => ({
          test: String(testName),
          took: minutesBetween(requestDate, dispatchedAt),
        }))
      : [],
  );
  const rejected = requests.filter(each => each.specimenRejectedAt || each.status === 'rejected').length;
  // The rejection rate is a fraction, 1 of 4 giving 0.25, unlike the percentages that share
  // returns.
  return {
    ...timesOf(done.map(({ took }) => took)),
    requests: requests.length,
    pending: requests.filter(each => !each.dispatchedAt && each.status !== 'rejected').length,
    rejectionRate: requests.length > 0 ? rejected / requests.length : null,
    byTestType: [...groupsOf(done, ({ test }) => test)]
      .map(([test, own]) => ({ test, count: own.length, ...timesOf(own.map(({ took }) => took)) }))
      .sort((a, b) => b.count - a.count),
  };
}

/**
 * A modality that is not listed is shown by its own code.
 */
const MODALITIES: Readonly<Record<string, string>> = {
  x_ray: 'X-ray',
  ct_scan: 'CT',
  mri: 'MRI',
  ultrasound: 'Ultrasound',
  mammography: 'Mammography',
};

/** From the order to the radiologist's report. */
export function imagingTurnaround(call: Call, { isIn }: ReportDays) {
  const requests = call
    .table<{
      requestedAt?: string;
      reportedAt?: string;
      modality?: string;
      status?: string;
      facilityId: string;
    }>('ehr:imaging-requests')
    .by('facilityId', call.facilityId)
    .filter(each => each.status !== 'cancelled' && isIn(each.requestedAt));
  const done = requests.flatMap(({ requestedAt, reportedAt, modality }) =>
    reportedAt
      ? [{ modality: String(modality ?? 'other'), took: minutesBetween(requestedAt, reportedAt) }]
      : [],
  );
  // Each request gives at most one entry in done, so the difference is exactly those without a
  // report. The laboratory cannot subtract like this, because its entries are tests.
  return {
    ...timesOf(done.map(({ took }) => took)),
    requests: requests.length,
    pending: requests.length - done.length,
    byModality: [...groupsOf(done, ({ modality }) => modality)]
      .map(([modality, own]) => ({
        modality,
        modalityName: MODALITIES[modality] ?? modality,
        count: own.length,
        ...timesOf(own.map(({ took }) => took)),
      }))
      .sort((a, b) => b.count - a.count),
  };
}

/** Who has a dangerous result that nobody has answered, the longest first; for whoever may open these records. */
function unanswered(call: Call): Fields[] | undefined {
  // Undefined tells the reader of the report that the list is withheld, where an empty list means
  // that nothing is open.
  const reading = permission('patient', 'read').id;
  if (!permissionsOf(call, call.user).some(({ id }) => id === reading)) return undefined;
  return openCriticals(call)
    .map(({ _id, patientId, patientName, text, room, resultedAt, responsibleDoctorId }) => ({
      id: _id,
      patientId,
      patientName,
      result: text,
      place: room,
      resultedAt,
      mrn: call.table('ehr:patients').get(patientId)?.mrn,
      doctorName: staffNamed(call, responsibleDoctorId)?.name,
    }))
    .sort((a, b) => String(a.resultedAt).localeCompare(String(b.resultedAt)));
}

/** Results that had to be told at once, answered by now or not, on the day on which they were found. */
export function criticalTrend(call: Call, days: ReportDays) {
  const here = (table: string) => call.table(table).by('facilityId', call.facilityId) as Row[];
  // Imaging keeps its acknowledgement under another name and marks critical results by status, so
  // the three tables are first brought to one shape. A row without a moment lies in no range and
  // drops out.
  const found = [
    ...here('ehr:critical-results').map(row => ({ at: row.resultedAt, note: row.acknowledgedAt })),
    ...here('ehr:external-criticals').map(row => ({ at: row.resultedAt, note: row.acknowledgedAt })),
    ...here('ehr:imaging-requests')
      .filter(row => row.resultStatus === 'critical')
      .map(row => ({ at: row.reportedAt, note: row.criticalAcknowledgedAt })),
  ].filter(({ at }) => days.isIn(at));
  const byDay = countsOf(found, ({ at }) => days.dayOf(at));
  // Days without a critical result appear with 0, so the points have no gaps. The percentage is
  // null when nothing was found.
  return {
    total: found.length,
    notAcknowledged: found.filter(({ note }) => !note).length,
    acknowledgedPercent: share(found.filter(({ note }) => note).length, found.length),
    points: eachDay(days).map(date => ({ date, count: byDay.get(date) ?? 0 })),
    unanswered: unanswered(call),
  };
}
