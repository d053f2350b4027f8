/*
 * Draws one visit: its date, tests and state, then the results or the reason why there are none,
 * then the buttons. It keeps no state and fetches nothing; the parent passes the report in and
 * gets the clicks back. What can be done follows from the visit, what is said about results mostly
 * from whether the report is there, null or undefined.
 */
import { Button, Group, Text } from '@mantine/core';
import { readableUnits } from '#core/display/measures';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import type { LabReport } from '../services/labReport';
import { isCriticalFlag, type LabResult } from '../services/labResult';
import { EdpBadge } from '../shared/requests/LabPatientCell';
import { type HistoryRow, pendingTests, visitStatus } from './historyRules';
import { mayHaveResults } from './useVisitResults';

interface VisitCardProps {
  visit: HistoryRow;
  /** Undefined while it loads, null where it could not be loaded. */
  report: LabReport | null | undefined;
  /**
   * Also true while results that are already there are being refreshed.
   */
  loading: boolean;
  /** The report is being fetched. */
  fetching: boolean;
  onEdit: () => void;
  onDelete: () => void;
  onReport: () => void;
}

const COLORS: Record<string, string> = {
  abnormal: 'orange.7',
  high: 'orange.7',
  low: 'blue.7',
};

/**
 * The flag is written out only where it has a colour, so that the colour is not the sole sign.
 * "high" gives an orange value followed by "· high"; a flag that is neither critical nor in COLORS
 * leaves the value plain.
 */
function ResultLine({ result: { testName, value, unit, flag, referenceRange } }: { result: LabResult }) {
  const color = isCriticalFlag(flag) ? 'red.7' : COLORS[flag];
  return (
    <li>
      <span>{testName || '—'}</span>
      <Text span fw={600} size="sm" c={color}>
        {value || '—'} {readableUnits(unit)}
        {color && ` · ${flag}`}
      </Text>
      <span>{referenceRange && `Ref: ${referenceRange}`}</span>
    </li>
  );
}

/** One request of a patient with what was found. */
export function VisitCard(props: VisitCardProps) {
  const { visit, report, loading, fetching, onEdit, onDelete, onReport } = props;
  const status = visitStatus(visit);
  // Empty for null and undefined alike, so the choice below asks `report` itself: null says that
  // loading failed, undefined that it is still under way or has nothing to show. Merging the two
  // would hide a failure.
  const results = report?.results ?? [];
  // The first result that names a verifier decides; the name on the request is only the fallback.
  const processed = results.map(each => each.verifiedByName).find(Boolean) || visit.processedBy;
  const waiting = pendingTests(visit);
  // A report that failed to load does not block the button as long as the visit may have results,
  // because a click fetches it again.
  const hasReport = Boolean(report) || mayHaveResults(visit);
  // Editing and deleting end once the request is dispatched, whatever its status says, or has
  // reached one of these three states.
  const isOpen = !visit.dispatchedAt && !['completed', 'rejected', 'cancelled'].includes(visit.status);
  return (
    <article className="lab-visit">
      <header>
        <div>
          <b>{formatDateTime(visit.dateRaw)}</b> {visit._isExternalOrder && <EdpBadge />}
          <p>{[visit.testLabel, visit.doctor === '—' ? '' : visit.doctor].filter(Boolean).join(' · ')}</p>
        </div>
        <Group gap="xs">
          <SyncPendingBadge item={visit} />
          <Tag color={status.color}>{status.label}</Tag>
        </Group>
      </header>
      {results.length > 0 ? (
        <ul>
          {results.map((result, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no identity but their place
            <ResultLine key={place} result={result} />
          ))}
        </ul>
      ) : loading && report === undefined ? (
        <p>Loading results…</p>
      ) : report === null ? (
        <p role="alert">The results could not be loaded.</p>
      ) : report === undefined && mayHaveResults(visit) ? (
        <p>The results are in the report.</p>
      ) : waiting.length > 0 ? (
        <ul>
          {waiting.map(name => (
            <li key={name}>
              <span>{name}</span>
              <Text span c="gray.7" size="sm">
                Pending
              </Text>
              <span />
            </li>
          ))}
        </ul>
      ) : (
        <p>No results recorded.</p>
      )}
      <footer>
        <span>{processed && `Processed by: ${processed}`}</span>
        {isOpen && (
          <>
            <Button size="compact-sm" variant="subtle" onClick={onEdit}>
              Edit request
            </Button>
            <Button size="compact-sm" variant="subtle" color="red" onClick={onDelete}>
              Delete record
            </Button>
          </>
        )}
        <Button
          size="compact-sm"
          variant="default"
          disabled={fetching || !hasReport}
          title={hasReport ? undefined : 'No results yet'}
          onClick={onReport}
        >
          {fetching ? 'Loading…' : 'Download Report'}
        </Button>
      </footer>
    </article>
  );
}
