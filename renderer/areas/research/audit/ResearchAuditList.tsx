/*
 * Shows audit entries either as a table or, in the compact form, as a timeline. Both forms take
 * event names from the same vocabulary and share one function for the detail text, so an entry
 * reads alike in each. The entries are handed on in the order received; newest first is up to
 * whoever passes them.
 */
import { Tag } from '#ui/badges/Tag';
import { Timeline } from '#ui/page/Timeline';
import { momentColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { AuditEntry } from '../services/researchRecords';
import { AUDIT_EVENTS, RESEARCH_STAGES } from '../vocabulary';

/** "Screening to screen failed", in the words that the pipeline has over its columns. */
const detailOf = ({ event, detail }: AuditEntry): string => {
  // Other events already carry readable text. For a stage change, "screening to screen failed"
  // splits into "screening" and "screen failed", and the latter becomes "screen_failed" to match
  // its vocabulary key.
  if (event !== 'stage_changed') return detail;
  return detail
    .split(' to ')
    .map(stage => RESEARCH_STAGES.label(stage.replaceAll(' ', '_')))
    .join(' → ');
};

const columns: Column<AuditEntry>[] = [
  momentColumn('at', 'When', entry => entry.at, { width: 160 }),
  {
    id: 'event',
    title: 'Event',
    width: 230,
    value: entry => AUDIT_EVENTS.label(entry.event),
    cell: entry => (
      <span>
        {AUDIT_EVENTS.label(entry.event)} {entry.flagged && <Tag color="critical">Flagged</Tag>}
      </span>
    ),
  },
  {
    id: 'who',
    title: 'Person',
    value: entry => entry.actorName,
    cell: twoLines(
      entry => entry.actorName,
      entry => entry.actorRole,
    ),
  },
  {
    id: 'about',
    title: 'Trial and study ID',
    // Either part may be empty; dropping it first avoids a separator with nothing beside it.
    value: entry => [entry.protocolNumber, entry.studyCode].filter(Boolean).join(' · '),
  },
  { id: 'detail', title: 'Detail', whole: true, value: detailOf },
];

interface ResearchAuditListProps {
  items: readonly AuditEntry[];
  /** The newest few beside something else. */
  compact?: boolean;
}

/** What the audit log tells, newest first. */
export function ResearchAuditList({ items, compact }: ResearchAuditListProps) {
  if (!compact)
    return <DataTable label="Audit log" rows={items} columns={columns} empty="Nothing was logged." />;
  // The timeline has one line for detail, so a study ID takes precedence and the detail text
  // stands in when there is none.
  return (
    <Timeline
      events={items.map(entry => ({
        id: entry._id,
        title: AUDIT_EVENTS.label(entry.event),
        at: entry.at,
        who: entry.actorName,
        detail: entry.studyCode || detailOf(entry),
        color: entry.flagged ? 'critical' : undefined,
      }))}
    />
  );
}
