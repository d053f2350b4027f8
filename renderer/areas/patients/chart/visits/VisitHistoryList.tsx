import { SegmentedControl } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { nameInitials } from '#core/display/names';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { monthOf, type VisitKind, type VisitRow } from './visitRows';
import './visits.css';

type Filter = 'all' | VisitKind;

const DAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const KINDS: Record<VisitKind, [label: string, color: string]> = {
  opd: ['Outpatient', 'neutral'],
  ipd: ['Inpatient', 'info'],
};
/** Counted among the outpatients, and named as what it was. */
const EMERGENCY = ['Emergency', 'neutral'] as const;

interface VisitHistoryListProps {
  /** Newest first. */
  rows: readonly VisitRow[];
  onOpen: (row: VisitRow) => void;
}

/** All visits and stays of a patient, month by month. */
export function VisitHistoryList({ rows, onOpen }: VisitHistoryListProps) {
  const [filter, setFilter] = useState<Filter>('all');
  const shown = rows.filter(row => filter === 'all' || row.kind === filter);
  const last = rows[0]?.at && ` · last on ${rows[0].date}`;
  return (
    <>
      <div className="pdv-tools">
        <span>
          {counted(rows.length, 'visit')}
          {last}
        </span>
        <SegmentedControl
          aria-label="Kind of visit"
          value={filter}
          onChange={value => setFilter(value as Filter)}
          data={[
            { value: 'all', label: `All (${rows.length})` },
            ...Object.entries(KINDS).map(([kind, [label]]) => {
              const count = rows.filter(row => row.kind === kind).length;
              return { value: kind, label: `${label} (${count})`, disabled: count === 0 };
            }),
          ]}
        />
      </div>
      <ol className="pdv-list">
        {shown.map((row, at) => {
          const month = monthOf(row);
          const isNew = at === 0 || monthOf(shown[at - 1]!) !== month;
          return (
            <li key={row.id}>
              {isNew && <h4>{month}</h4>}
              <div className="pdv-row">
                <div className="pdv-day">
                  <b>{row.at?.getDate() ?? '--'}</b>
                  {row.at && DAYS[row.at.getDay()]}
                </div>
                <VisitButton row={row} onOpen={() => onOpen(row)} />
              </div>
            </li>
          );
        })}
      </ol>
    </>
  );
}

function VisitButton({ row, onOpen }: { row: VisitRow; onOpen: () => void }) {
  const [kind, color] = row.visit.type === 'ED' ? EMERGENCY : KINDS[row.kind];
  return (
    <button type="button" className="pdv-card" title="See everything from this visit" onClick={onOpen}>
      <span className="pdv-place">
        <Tag color={color}>{kind}</Tag>
        <span title={row.location}>{row.location}</span>
        {row.time && <span>{row.time}</span>}
        <SyncPendingBadge item={row.visit.record} />
      </span>
      <b>{row.title}</b>
      {row.diagnosis && <span>Diagnosis {row.diagnosis}</span>}
      <span className="pdv-foot">
        {row.clinician && (
          <span>
            <i aria-hidden="true">{nameInitials(row.clinician)}</i>
            {row.clinician}
          </span>
        )}
        {row.sharedFrom && <span>Shared from {row.sharedFrom}</span>}
        <em>View details ›</em>
      </span>
    </button>
  );
}
