import { Box } from '@mantine/core';
import { readAllPages } from '#core/kit/allPages';
import { asNumber, asText, type Fields, listOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import { ShortPager } from '#ui/table/ShortPager';
import type { Column } from '#ui/table/tableRules';
import { usePageOf } from '#ui/table/usePageOf';
import type { AmsRequest } from '../services/antimicrobialCalls';
import { pharmacyService } from '../services/pharmacyService';
import { usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { AmsRequestCard } from './AmsRequestCard';
import './stewardship.css';

type Tab = 'requests' | 'reviews' | 'report';
const CHANGES = ['formulary-approvals'];
const SIZE = 10;

const useRequests = (tab: Exclude<Tab, 'report'>) =>
  useLoaded({
    load: signal =>
      readAllPages<AmsRequest>((page, limit) =>
        pharmacyService.getAntimicrobialRequests({ tab, page, limit }, signal),
      ),
    changes: CHANGES,
  });

/** Restricted medicines that doctors ask for, and courses that have to be looked at again. */
export function AntimicrobialStewardshipPage() {
  const [tab, setTab] = useKept<Tab>('pharmacy stewardship', 'requests');
  const requests = useRequests('requests');
  const reviews = useRequests('reviews');
  const pending = requests.data?.rows.filter(({ status }) => status === 'pending').length;
  const reload = [requests, reviews];
  return (
    <>
      <PageHeader title="Antimicrobial stewardship" />
      <Box mb="md">
        <ViewTabs
          label="Part"
          value={tab}
          onChange={setTab}
          options={[
            {
              value: 'requests',
              label: 'Requests',
              count: pending,
              color: 'warning',
              hint: 'Waiting for a decision',
            },
            { value: 'reviews', label: 'Reviews Due', count: reviews.data?.rows.length, color: 'critical' },
            { value: 'report', label: 'Report' },
          ]}
        />
      </Box>
      {tab === 'requests' && (
        <Loaded
          from={requests}
          failed="The requests could not be loaded."
          isEmpty={hasNone}
          empty="No requests yet"
        >
          {({ rows }) => <Cards rows={rows} reload={reload} />}
        </Loaded>
      )}
      {tab === 'reviews' && (
        <Loaded
          from={reviews}
          failed="The courses could not be loaded."
          isEmpty={hasNone}
          empty="No course has to be reviewed now"
        >
          {({ rows }) => <Cards rows={rows} reload={reload} />}
        </Loaded>
      )}
      {tab === 'report' && <Report />}
    </>
  );
}

const hasNone = ({ rows }: { rows: readonly unknown[] }) => rows.length === 0;

interface CardsProps {
  rows: readonly AmsRequest[];
  reload: readonly { reload: () => Promise<void> }[];
}

function Cards({ rows, reload }: CardsProps) {
  const { permissions } = usePharmacyCapabilities();
  const { shown, ...pages } = usePageOf(rows, SIZE);
  return (
    <>
      {shown.map(request => (
        <AmsRequestCard
          key={request.id}
          request={request}
          mayDecide={permissions.canVerify}
          reload={reload}
        />
      ))}
      <ShortPager label="Requests" {...pages} />
    </>
  );
}

const columns: Column<Fields>[] = [
  { id: 'medicine', title: 'Medicine', value: row => asText(row.medicineName), whole: true },
  { id: 'courses', title: 'Courses', value: row => asNumber(row.courses) },
  { id: 'ddd', title: 'Defined daily doses', value: row => asNumber(row.ddd) },
];

function Report() {
  const [period, setPeriod] = useKept<PharmacyPeriod>('pharmacy stewardship period', 'monthly');
  const report = useLoaded({
    choice: [period],
    load: signal => pharmacyService.getAntimicrobialReport({ period }, signal),
    changes: CHANGES,
  });
  const figure = (name: string) => {
    if (report.data) return asNumber(report.data[name]) ?? null;
    return report.error ? null : undefined;
  };
  return (
    <>
      <Box mb="md">
        <ViewTabs label="Period" value={period} onChange={setPeriod} options={PHARMACY_PERIODS} />
      </Box>
      <StatTiles
        tiles={[
          { label: 'Requests', value: figure('requests') },
          { label: 'Approved courses', value: figure('approvedCourses') },
          { label: 'Rejected', value: figure('rejected') },
          { label: 'Total DDD', value: figure('totalDdd') },
          {
            label: 'Reviews due now',
            value: figure('reviewsDue'),
            color: figure('reviewsDue') ? 'warning' : undefined,
          },
        ]}
      />
      <PageCard title="By medicine" flush>
        <Loaded from={report} failed="The report could not be loaded.">
          {data => (
            <DataTable
              label="Approved courses by medicine"
              rows={listOf(data, 'byMedicine')}
              columns={columns}
              rowKey={row => asText(row.medicineName)}
              sort={{ by: 'courses', descending: true }}
              empty="No course was approved in this period"
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
