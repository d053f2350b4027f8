import { useState } from 'react';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { amountText } from '../case/overseas/overseasRules';
import type { OverseasCaseRow } from '../services/referral';
import { referralsService } from '../services/referralsService';
import { ReferralCaseDetail } from '../shared/referralDialogs';
import { OVERSEAS_FUNDING_SOURCES, OVERSEAS_STAGES } from '../vocabulary';

const STAGES = [
  { value: '', label: 'All' },
  ...OVERSEAS_STAGES.options,
  { value: 'declined', label: 'Declined' },
];
const stageLabel = (stage: string | undefined) =>
  STAGES.find(({ value }) => value === stage)?.label ?? stage ?? '—';

const columns: Column<OverseasCaseRow>[] = [
  patientColumn(row => ({ patientName: row.patientName, mrn: row.patientMrn })),
  {
    id: 'referral',
    title: 'Referral',
    value: row => row.referralNumber,
    cell: row => (
      <span className="rf-cell">
        {row.referralNumber}
        <small>{formatDay(row.sentAt, 'short', '')}</small>
      </span>
    ),
  },
  {
    id: 'destination',
    title: 'Destination',
    value: row => row.destination,
    cell: row => (
      <span className="rf-cell">
        {row.destination || '—'}
        <small>{row.reason}</small>
      </span>
    ),
  },
  {
    id: 'stage',
    title: 'Stage',
    value: row => stageLabel(row.stage),
    cell: row => (
      <span className="rf-cell">
        {stageLabel(row.stage)}
        <small>{row.priorityCategory}</small>
      </span>
    ),
  },
  {
    id: 'funding',
    title: 'Funding',
    value: row => row.fundingSource,
    cell: row => (
      <span className="rf-cell">
        {row.fundingSource ? OVERSEAS_FUNDING_SOURCES.label(row.fundingSource) : '—'}
        <small>{amountText(row.approvedCost, row.currency)}</small>
      </span>
    ),
  },
  {
    id: 'travel',
    title: 'Travel',
    value: row => row.travelDate,
    cell: row => (
      <span className="rf-cell">
        {formatDay(dateOnly(row.travelDate as DateValue), 'short')}
        <small>{row.departedAt && `left ${formatDay(row.departedAt, 'short')}`}</small>
      </span>
    ),
  },
];

/** Patients who are treated abroad, or shall be. */
export function OverseasCasesSection({ user }: { user: StoredSessionUser }) {
  const [stage, setStage] = useState('');
  const [openId, setOpenId] = useState<string>();
  const cases = useLoaded({
    choice: [stage],
    load: signal => referralsService.listOverseas(stage || undefined, signal),
    changes: ['referrals'],
  });
  return (
    <PageCard flush>
      <Toolbar>
        <ViewTabs label="Stage" value={stage} onChange={setStage} options={STAGES} />
      </Toolbar>
      <Loaded from={cases} failed="Could not load the overseas cases.">
        {rows => (
          <DataTable
            label="Overseas cases"
            rows={rows}
            columns={columns}
            people
            pageSize={20}
            onOpen={row => setOpenId(row.referralId)}
            openLabel="Open"
            empty={`No overseas cases${stage ? ' at this stage' : ''}.`}
          />
        )}
      </Loaded>
      {openId && (
        <ReferralCaseDetail
          referralId={openId}
          user={user}
          side="sender"
          onClose={() => {
            setOpenId(undefined);
            void cases.reload();
          }}
          onStatusUpdated={cases.reload}
        />
      )}
    </PageCard>
  );
}
