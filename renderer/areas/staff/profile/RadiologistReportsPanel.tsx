/*
 * Shows the reports of one radiologist, split into those of today and the older ones of the past
 * 30 days. The service is asked for the latest reports of the whole department, and load then
 * picks out this person's by name. Both lists are cut from that one answer by isOfToday, so a
 * report never stands in both. When the answer may not reach back over the whole period, isPart
 * makes the texts say so.
 */
import {
  type ImagingRequest,
  imagingRequestsService,
} from '#areas/laboratory/services/imagingRequestsService';
import { statusOf } from '#core/http/ApiError';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { addDays, formatDateTime, parseMoment, timeNow, today } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';

const REPORTED = 'reported,dispatched';
const DAYS = 30;
/**
 * The limit counts the department's reports, not this person's, so few of the 200 may remain after
 * filtering.
 */
const READ = 200;

async function load(name: string, signal: AbortSignal) {
  // Newest first is essential: the limit then cuts off the oldest reports, and isPart relies on
  // that.
  const query = { status: REPORTED, sortBy: 'reportedAt', order: 'desc', limit: READ };
  const { rows } = await imagingRequestsService.getRequests(query, signal);
  const since = addDays(today(), -DAYS);
  // A full answer is partial only if even its oldest report lies within the period. If 200 reports
  // reach back 12 days, older ones may be cut off; if one of them is 31 days old, the period is
  // covered.
  return {
    own: rows.filter(each => each.reportedByName === name && asText(each.reportedAt) >= since),
    // In a busy department the month may not fit into one answer.
    isPart: rows.length >= READ && rows.every(each => asText(each.reportedAt) >= since),
  };
}

/** Days of reports are those of UTC, as the department counts them. */
const isOfToday = ({ reportedAt }: ImagingRequest, now = timeNow()) =>
  parseMoment(reportedAt)?.toISOString().slice(0, 10) === now.toISOString().slice(0, 10);

/**
 * The first field with a value names the study, with "Study" as the last resort. The body part is
 * added only if there is one.
 */
const studyOf = ({ studyType, modality, procedureName, studyDescription, bodyPart }: ImagingRequest) =>
  [asText(firstOf(studyType, modality, procedureName, studyDescription)) || 'Study', bodyPart]
    .filter(Boolean)
    .join(' · ');

function Reports({ rows, empty }: { rows: readonly ImagingRequest[]; empty: string }) {
  if (rows.length === 0) return <EmptyState size="small" title={empty} />;
  return (
    <Rows label="Reports" rows={rows} pageSize={8}>
      {row => (
        <Row
          key={idOf(row)}
          title={patientName(row.patient ?? row)}
          detail={`${studyOf(row)} · ${formatDateTime(row.reportedAt)}`}
        >
          <Tag color="good">{inWords(asText(row.status))}</Tag>
        </Row>
      )}
    </Rows>
  );
}

/** What a radiologist has signed today, and over the past month. */
export function RadiologistReportsPanel({ name }: { name: string }) {
  // The name is the choice because load filters by it; another name needs another load.
  const reports = useLoaded({
    choice: [name],
    load: signal => load(name, signal),
    changes: ['imaging-requests'],
  });
  // A 403 gets its own text, since it concerns the account's rights and not a passing failure.
  const isRefused = statusOf(reports.error) === 403;
  return (
    <section>
      <h3>Reports</h3>
      <Loaded
        from={reports}
        failed={isRefused ? 'Reports can’t be loaded for your account' : 'The reports could not be loaded.'}
      >
        {({ own: rows, isPart }) => (
          <>
            <h4>{`Reports Today (UTC) · ${rows.filter(row => isOfToday(row)).length} finalised`}</h4>
            <p>{`Imaging studies ${name} personally reported today.`}</p>
            <Reports rows={rows.filter(row => isOfToday(row))} empty="No reports finalised today" />
            <h4>{`Recent Reports · Last ${DAYS} days${isPart ? ` · among the department’s latest ${READ}` : ''}`}</h4>
            <p>{`Reports ${name} has finalised over the past month.`}</p>
            <Reports
              rows={rows.filter(row => !isOfToday(row))}
              empty={isPart ? `None among the latest ${READ}` : 'No older reports on record'}
            />
          </>
        )}
      </Loaded>
    </section>
  );
}
