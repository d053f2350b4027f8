import { Box } from '@mantine/core';
import { readAllPages } from '#core/kit/allPages';
import { asNumber, asText, type Fields, listOf } from '#core/kit/answers';
import type { DayRange } from '#core/kit/periods';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Report } from '#ui/report/Report';
import { type Figure, ReportFigures, ReportTable } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';
import { SteadyList } from '#ui/table/SteadyList';
import type { Column } from '#ui/table/tableRules';
import { REPORT_PERIODS } from '../reports/reportFigures';
import type { AmsRequest } from '../services/antimicrobialCalls';
import { pharmacyService } from '../services/pharmacyService';
import { usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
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
      {tab === 'report' && <StewardshipReport />}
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
  return (
    <SteadyList as="div" className="ui-cards" aria-label="Requests" pageSize={SIZE}>
      {rows.map(request => (
        <AmsRequestCard
          key={request.id}
          request={request}
          mayDecide={permissions.canVerify}
          reload={reload}
        />
      ))}
    </SteadyList>
  );
}

const columns: Column<Fields>[] = [
  { id: 'medicine', title: 'Medicine', value: row => asText(row.medicineName), whole: true },
  { id: 'courses', title: 'Courses', value: row => asNumber(row.courses) },
  { id: 'ddd', title: 'Defined daily doses', value: row => asNumber(row.ddd) },
];

const FIGURES: readonly Figure<Fields>[] = [
  { label: 'Requests', value: data => asNumber(data.requests) },
  { label: 'Approved courses', value: data => asNumber(data.approvedCourses) },
  { label: 'Rejected', value: data => asNumber(data.rejected) },
  { label: 'Total DDD', value: data => asNumber(data.totalDdd) },
  {
    label: 'Reviews due now',
    value: data => asNumber(data.reviewsDue),
    color: data => (asNumber(data.reviewsDue) ? 'critical' : undefined),
  },
];

function StewardshipReport() {
  const period = usePeriod('pharmacy stewardship period', 'monthly', REPORT_PERIODS);
  const load = (_days: DayRange | undefined, signal: AbortSignal) =>
    pharmacyService.getAntimicrobialReport({ period: period.code }, signal);
  return (
    <Report title="Report" period={period} named exportAs="antimicrobial-stewardship">
      <ReportFigures title="Figures" load={load} figures={FIGURES} changes={CHANGES} />
      <ReportTable
        title="By medicine"
        load={async (days, signal) => listOf(await load(days, signal), 'byMedicine')}
        columns={columns}
        rowKey={row => asText(row.medicineName)}
        changes={CHANGES}
        empty="No course was approved in this period"
      />
    </Report>
  );
}
