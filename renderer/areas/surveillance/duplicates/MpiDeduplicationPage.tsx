/*
 * Lists pairs of patient records with counts, status tabs and paging, and opens one of them for a
 * decision. useMpiQueue supplies the rows, the counts, the tab and the page number; the component
 * itself keeps just the pair that is open. The button in a row sets that pair, which mounts the
 * dialog. The dialog reports a decision through onResolved, which passes the pair's id to the
 * queue, or has the queue reloaded when somebody else has decided first.
 */
import { Button, Text } from '@mantine/core';
import { IconCircleCheck, IconInfoCircle } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { isPairDecided, type PatientIdentityPair, type PatientSide } from '../services/patientIdentityPair';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import { type MpiAction, MpiPairReviewModal } from './MpiPairReviewModal';
import { MpiConfidenceBadge, MpiSourceBadge, MpiStatusBadge } from './mpiBadges';
import { formatMpiDate, MPI_COUNTS, matchedFieldLabel, sideName } from './mpiRules';
import { useMpiQueue } from './useMpiQueue';
import './duplicates.css';

/**
 * The first part of each entry is compared with queue.status and handed to setStatus; the second
 * is the label, which also goes in small letters into the text for an empty table.
 */
const TABS = [
  ['all', 'All'],
  ['pending', 'Pending'],
  ['auto_matched', 'Auto-Matched'],
  ['resolved', 'Resolved'],
  ['deferred', 'Deferred'],
  ['rejected', 'Rejected'],
] as const;

/**
 * Completes the sentence of the toast, as in 'Match accepted.' The Record type demands a word for
 * each action, so a new action does not compile without one.
 */
const DONE: Record<MpiAction, string> = { accept: 'accepted', reject: 'rejected', defer: 'deferred' };

/**
 * The date of birth is left out where it is empty, so a record without one shows its name alone.
 */
const Person = ({ side }: { side: PatientSide }) => (
  <span className="sd-person">
    <b>{sideName(side)}</b>
    {side.dateOfBirth && <small>{formatMpiDate(side.dateOfBirth)}</small>}
  </span>
);

/**
 * A source that both records share is shown once, and an empty one gets no badge.
 */
const Sources = ({ pair: { patientA, patientB } }: { pair: PatientIdentityPair }) => (
  <span className="sd-chips">
    {patientA.source && <MpiSourceBadge source={patientA.source} />}
    {patientB.source && patientB.source !== patientA.source && <MpiSourceBadge source={patientB.source} />}
  </span>
);

/**
 * Shows the first three fields and folds the rest into one tag that names them in its title: five
 * fields give three tags and '+2'.
 */
const Matched = ({ names }: { names: string[] }) =>
  names.length === 0 ? (
    '—'
  ) : (
    <span className="sd-chips">
      {names.slice(0, 3).map(name => (
        <Tag key={name}>{matchedFieldLabel(name)}</Tag>
      ))}
      {names.length > 3 && (
        <Tag title={names.slice(3).map(matchedFieldLabel).join(', ')}>+{names.length - 3}</Tag>
      )}
    </span>
  );

/**
 * The columns need nothing from the page but the callback that opens a pair, so they can be built
 * outside the component and kept between renders.
 */
const columnsWith = (review: (pair: PatientIdentityPair) => void): Column<PatientIdentityPair>[] => [
  { id: 'a', title: 'RECORD A', cell: pair => <Person side={pair.patientA} /> },
  { id: 'b', title: 'RECORD B', cell: pair => <Person side={pair.patientB} /> },
  { id: 'score', title: 'CONFIDENCE', cell: pair => <MpiConfidenceBadge score={pair.score} /> },
  { id: 'matched', title: 'MATCHED ON', width: 200, cell: pair => <Matched names={pair.matchedFields} /> },
  { id: 'source', title: 'SOURCE', cell: pair => <Sources pair={pair} /> },
  { id: 'flagged', title: 'FLAGGED', cell: pair => formatMpiDate(pair.flaggedAt) },
  {
    id: 'status',
    title: 'STATUS',
    width: 170,
    // A decided pair also shows who decided and why, as 'resolver: notes'. The filter drops an
    // empty part, so no stray colon remains when one of them is missing.
    cell: pair => (
      <CellLines>
        <MpiStatusBadge status={pair.status} />
        {/* Nobody opens it again, so its reason stands here. */}
        {isPairDecided(pair) && <small>{[pair.resolvedBy, pair.notes].filter(Boolean).join(': ')}</small>}
      </CellLines>
    ),
  },
  {
    id: 'action',
    title: 'ACTION',
    // The button is disabled once a pair is decided, so just undecided pairs reach the dialog from
    // here. The name of record A in the aria-label tells apart buttons that otherwise read the
    // same in each row.
    cell: pair => (
      <Button
        size="compact-sm"
        variant="default"
        disabled={isPairDecided(pair)}
        title={isPairDecided(pair) ? 'Already decided' : undefined}
        aria-label={`${isPairDecided(pair) ? 'View' : 'Review'} ${sideName(pair.patientA)}`}
        onClick={() => review(pair)}
      >
        {isPairDecided(pair) ? 'View' : 'Review'}
      </Button>
    ),
  },
];

/** Pairs of records that the index takes for one patient: they stay out of all figures until somebody decides. */
export function MpiDeduplicationPage() {
  const queue = useMpiQueue();
  // Keeps the pair itself and not its id, so the dialog still has its data when the rows change
  // behind it. The dialog is keyed by _id, so another pair begins with an empty form.
  const [open, setOpen] = useState<PatientIdentityPair>();
  // React keeps setOpen the same between renders, so the empty dependency list is enough and the
  // table gets the same columns each time.
  const columns = useMemo(() => columnsWith(setOpen), []);
  // Undefined until the counts arrive. At 0 pending the tag in the header is left out and the tab
  // gets null in place of a number.
  const counts = queue.counts.data;
  // Used for the text of an empty table; a status without a tab falls back to 'All'.
  const tab = TABS.find(([value]) => value === queue.status)?.[1] ?? 'All';
  // Before the queue has answered there are no records and one page, so the paging below has
  // numbers to work with.
  const { total = 0, totalPages = 1 } = queue.queue.data ?? {};
  // Gives the number as text, null when the counts failed, and undefined while there is neither an
  // answer nor an error. Counts already at hand are asked for first, so they stay visible even if
  // an error stands beside them.
  const countOf = (name: (typeof MPI_COUNTS)[number][0]) =>
    counts ? counts[name].toLocaleString() : queue.counts.error ? null : undefined;

  return (
    <>
      <PageHeader
        title="MPI Deduplication Review"
        detail="Review patient identity conflicts before they propagate into surveillance aggregates"
      >
        {counts && counts.pending > 0 && (
          <Tag color="warning">{counted(counts.pending, 'pending review')}</Tag>
        )}
      </PageHeader>
      <StatTiles tiles={MPI_COUNTS.map(([name, label, color]) => ({ label, color, value: countOf(name) }))} />
      <PageCard
        flush
        title={
          <span className="sd-count">{queue.queue.data ? counted(total, 'record') : 'Review queue'}</span>
        }
        tools={
          <ViewTabs
            label="Status"
            value={queue.status}
            onChange={queue.setStatus}
            options={TABS.map(([value, label]) => ({
              value,
              label,
              ...(value === 'pending' && {
                count: counts ? counts.pending || null : queue.counts.error ? null : undefined,
              }),
            }))}
          />
        }
      >
        <Loaded from={queue.queue} failed="The review queue could not be loaded.">
          {() => (
            <DataTable
              label="Review queue"
              rows={queue.rows}
              columns={columns}
              people
              empty={
                <span className="sd-clear">
                  <IconCircleCheck size={22} aria-hidden />
                  {queue.status === 'pending'
                    ? 'No pending conflicts — queue is clear.'
                    : `No ${tab.toLowerCase()} records found.`}
                </span>
              }
            />
          )}
        </Loaded>
        <SurveillancePagination page={queue.page} totalPages={totalPages} onPage={queue.setPage} />
      </PageCard>
      <Below of={[queue.queue]}>
        <Text component="p" size="sm" className="sd-note">
          <IconInfoCircle size={18} aria-hidden />
          <span>
            Pending conflicts are <strong>excluded from aggregates</strong> until resolved. Accept a match to
            merge records; reject to keep them separate. Accepted merges can optionally trigger late-sync
            aggregate reprocessing.
          </span>
        </Text>
      </Below>
      {open && (
        <MpiPairReviewModal
          key={open._id}
          item={open}
          onClose={() => setOpen(undefined)}
          onDecidedElsewhere={queue.reload}
          onResolved={(pairId, action) => {
            // The dialog calls this once the decision is saved, and calls onClose right after it,
            // which clears the open pair.
            queue.resolved(pairId);
            Toast.success(`Match ${DONE[action]}. Record updated.`, 3500);
          }}
        />
      )}
    </>
  );
}
