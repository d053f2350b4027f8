import { asText, firstOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { patientColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { ReferralBoxRow } from '../services/referral';
import { referredPatientOf } from '../services/referredPatient';
import { appointmentText } from '../shared/appointmentText';
import { dotted } from '../shared/joinedText';
import { formatSlaClock, REFERRAL_SLA_STATUSES } from '../shared/slaClock';
import { levelDirection, REFERRAL_PRIORITY_STYLES, referralStatusStyle } from '../vocabulary';

export type Box = 'inbox' | 'outbox';

const WAITING_OUTSIDE = ['pending', 'sent', 'received'];

/** The other end of a referral, as this facility sees it. */
function otherSide(row: ReferralBoxRow, box: Box): { place: string; detail: string } {
  const isIn = box === 'inbox';
  const facility = isIn ? row.fromFacilityName : row.toFacilityName;
  return {
    place: row.pathway === 'internal' ? 'This facility' : facility || '—',
    detail: dotted(
      isIn ? row.fromDepartmentName : row.toDepartmentName,
      row.pathway === 'back_referral' && 'back-referral',
      row.channel === 'external' && 'outside Velto',
    ),
  };
}

/** What has to happen by when: an answer in the network, an outcome from outside. */
function dueText(row: ReferralBoxRow, now: Date): string {
  const { status = '', overdue } = row;
  if (row.channel === 'external') {
    if (!row.outcomeDueAt || !WAITING_OUTSIDE.includes(status)) return '';
    return overdue ? 'Outcome overdue — follow up' : `Outcome due ${formatDay(row.outcomeDueAt, 'short')}`;
  }
  if (REFERRAL_SLA_STATUSES.includes(status)) return formatSlaClock(row.slaDueAt, now);
  return status === 'scheduled' ? appointmentText(row) : '';
}

export function PriorityTag({ of: priority }: { of: unknown }) {
  return (
    <REFERRAL_PRIORITY_STYLES.Badge of={REFERRAL_PRIORITY_STYLES.has(priority) ? priority : 'routine'} />
  );
}

export function StatusTag({ of: status }: { of: unknown }) {
  const { label, color } = referralStatusStyle(status);
  return <Tag color={color}>{label}</Tag>;
}

export const boxColumns = (box: Box, now: Date): Column<ReferralBoxRow>[] => [
  patientColumn(referredPatientOf, { sortable: false }),
  {
    id: 'referral',
    title: 'Referral',
    sortable: false,
    cell: row => (
      <span className="rf-cell">
        {row.referralNumber || '—'}
        <small>{formatDay(firstOf(row.sentAt, row.createdAt), 'short')}</small>
      </span>
    ),
  },
  {
    id: 'side',
    title: box === 'inbox' ? 'From' : 'To',
    sortable: false,
    cell: row => {
      const { place, detail } = otherSide(row, box);
      const { arrow, label } = levelDirection(row.pathway === 'internal' ? 'internal' : row.direction);
      return (
        <span className="rf-cell" data-wide>
          <span>
            <i title={label}>{arrow}</i> {place}
          </span>
          <small>{detail}</small>
        </span>
      );
    },
  },
  {
    id: 'reason',
    title: 'Reason',
    sortable: false,
    value: row => row.reason,
    cell: row => <span className="ui-cut rf-reason">{row.reason}</span>,
  },
  { id: 'priority', title: 'Priority', sortable: false, cell: row => <PriorityTag of={row.priority} /> },
  {
    id: 'status',
    title: 'Status',
    sortable: false,
    cell: row => (
      <span className="rf-cell">
        <StatusTag of={row.status} />
        {row.openQuestion && <small className="rf-open">Question open</small>}
      </span>
    ),
  },
  {
    id: 'owner',
    title: box === 'inbox' ? 'Triage / owner' : 'Receiver',
    sortable: false,
    cell: row => {
      const due = dueText(row, now);
      const owner = asText(row.assigneeName) || (box === 'inbox' ? 'Unassigned' : !due && row.toFacilityName);
      return (
        <span className="rf-cell">
          {due && (
            <span data-due className={row.overdue ? 'rf-late' : undefined}>
              {due}
            </span>
          )}
          <small>{owner}</small>
        </span>
      );
    },
  },
];
