import { Select } from '@mantine/core';
import { useState } from 'react';
import { firstOf, idOf } from '#core/kit/answers';
import { pageWhere } from '#core/kit/pageWhere';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { dayColumn, patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { useTableView } from '#ui/table/useTableView';
import { PriorityTag, StatusTag } from '../inbox/boxColumns';
import type { ReferralBoxRow } from '../services/referral';
import { referralsService } from '../services/referralsService';
import { referredPatientOf } from '../services/referredPatient';
import { DepartmentReferralDetailsModal } from '../shared/DepartmentReferralDetailsModal';
import { ReferralCaseDetail } from '../shared/referralDialogs';
import { REFERRAL_STATUSES } from '../vocabulary';

const columns: Column<ReferralBoxRow>[] = [
  patientColumn(referredPatientOf, { sortable: false }),
  { id: 'referral', title: 'Referral', sortable: false, value: row => row.referralNumber },
  {
    id: 'way',
    title: 'From → To department',
    sortable: false,
    cell: row => (
      <span className="rf-cell">
        {row.fromDepartmentName || '—'} → {row.toDepartmentName || '—'}
        <small>{row.assigneeName}</small>
      </span>
    ),
  },
  { id: 'priority', title: 'Priority', sortable: false, cell: row => <PriorityTag of={row.priority} /> },
  { id: 'status', title: 'Status', sortable: false, cell: row => <StatusTag of={row.status} /> },
  dayColumn('sent', 'Sent', row => firstOf(row.sentAt, row.createdAt), { sortable: false }),
];

/** Referrals between the departments of this hospital. */
export function InternalReferralsSection({ user }: { user: StoredSessionUser }) {
  const [status, setStatus] = useState<string | null>(null);
  const [shown, show] = useState<ReferralBoxRow>();
  const [openId, setOpenId] = useState<string>();
  const view = useTableView({ size: 20 });
  const { page, limit, search: q } = view.query;
  const referrals = useLoaded({
    view: [page, limit, q, status],
    // Without the pathway the list would hold what other facilities send as well.
    load: signal => {
      const asked = { scope: 'facility', channel: 'velto', pathway: 'internal', ...(q && { q }) } as const;
      return pageWhere(
        (at, many) =>
          referralsService.getInbox({ ...asked, status: status ?? 'all', page: at, limit: many }, signal),
        { page, limit },
        // Not every server narrows by it.
        ({ pathway = 'internal' }) => pathway === 'internal',
      );
    },
    changes: ['referrals'],
  });
  return (
    <PageCard flush>
      <Toolbar>
        <SearchBox
          value={view.search}
          onChange={view.setSearch}
          placeholder="Search patient, ref # or department…"
        />
        <Select
          aria-label="Status"
          w={170}
          clearable
          placeholder="Any status"
          data={REFERRAL_STATUSES.options}
          value={status}
          onChange={value => {
            setStatus(value);
            view.toFirstPage();
          }}
        />
      </Toolbar>
      <Loaded from={referrals} failed="Could not load internal referrals.">
        {({ rows, total = rows.length }) => (
          <DataTable
            {...view.table(total)}
            onSort={undefined}
            label="Internal referrals"
            rows={rows}
            columns={columns}
            people
            next={row => ({ label: 'Act', onClick: () => setOpenId(idOf(row)) })}
            onOpen={show}
            empty="No internal referrals across the hospital's departments."
          />
        )}
      </Loaded>
      {shown && (
        <DepartmentReferralDetailsModal
          referral={shown}
          onClose={() => show(undefined)}
          onAct={() => setOpenId(idOf(shown))}
        />
      )}
      {openId && (
        <ReferralCaseDetail
          referralId={openId}
          user={user}
          onClose={() => setOpenId(undefined)}
          onStatusUpdated={referrals.reload}
        />
      )}
    </PageCard>
  );
}
