import { Button, Group, Text } from '@mantine/core';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import type { LabReport } from '../services/labRecords';
import { EdpBadge } from '../shared/requests/LabPatientCell';
import { type HistoryRow, pendingTests, visitStatus } from './historyRules';
import { mayHaveResults } from './useVisitResults';

interface VisitCardProps {
  visit: HistoryRow;
  /** Undefined while it loads, null where it could not be loaded. */
  report: LabReport | null | undefined;
  loading: boolean;
  /** The report is being fetched. */
  fetching: boolean;
  onEdit: () => void;
  onDelete: () => void;
  onReport: () => void;
}

const COLORS: Record<string, string> = {
  critical: 'red.7',
  abnormal: 'orange.7',
  high: 'orange.7',
  low: 'blue.7',
};

const ResultLine = ({ test }: { test: Fields }) => (
  <li>
    <span>{asText(firstOf(test.name, test.testName)) || '—'}</span>
    <Text span fw={600} size="sm" c={COLORS[asText(test.flag).toLowerCase()]}>
      {asText(firstOf(test.value)) || '—'} {asText(test.unit)}
      {COLORS[asText(test.flag).toLowerCase()] && ` · ${asText(test.flag)}`}
    </Text>
    <span>{test.referenceRange ? `Ref: ${asText(test.referenceRange)}` : ''}</span>
  </li>
);

/** One request of a patient with what was found. */
export function VisitCard(props: VisitCardProps) {
  const { visit, report, loading, fetching, onEdit, onDelete, onReport } = props;
  const status = visitStatus(visit);
  const tests = report?.tests ?? [];
  const processed = firstOf(
    ...tests.map(test => asText(test.verifiedByName)),
    asText(visit.processedByName),
    asText(visit.processedBy),
  );
  const waiting = pendingTests(visit);
  const isOpen =
    !visit.dispatchedAt && !['completed', 'rejected', 'cancelled'].includes(String(visit.status));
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
      {tests.length > 0 ? (
        <ul>
          {tests.map((test, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no identity but their place
            <ResultLine key={place} test={test} />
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
          disabled={fetching || !(report || mayHaveResults(visit))}
          onClick={onReport}
        >
          {fetching ? 'Loading…' : 'Download Report'}
        </Button>
      </footer>
    </article>
  );
}
