import { Box } from '@mantine/core';
import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Report } from '#ui/report/Report';
import { usePeriod } from '#ui/report/usePeriod';
import type { ReportSectionName } from '../services/pharmacyReportCalls';
import type { PharmacyPeriod } from '../vocabulary';
import { AuditTrail } from './AuditTrail';
import { ReportSchedules } from './ReportSchedules';
import { ReportSection } from './ReportSection';
import { ExportChart, RevenueChart } from './RevenueChart';
import { REPORT_PERIODS } from './reportFigures';
import { CHART_PERIODS } from './reportRange';
import './reports.css';

type Tab = 'overview' | ReportSectionName | 'audit' | 'schedules';

const TABS: readonly { value: Tab; label: string }[] = [
  { value: 'overview', label: 'Overview' },
  { value: 'safety', label: 'Safety' },
  { value: 'service', label: 'Service' },
  { value: 'inventory', label: 'Inventory' },
  { value: 'financial', label: 'Financial' },
  { value: 'clinical', label: 'Clinical' },
  { value: 'audit', label: 'Audit trail' },
  { value: 'schedules', label: 'Scheduled reports' },
];

/** The pharmacy's figures; every one of them is the server's. */
export function PharmacyReportsPage() {
  const [tab, setTab] = useState<Tab>('overview');
  const period = usePeriod(
    'pharmacy report period',
    'monthly',
    tab === 'overview' ? CHART_PERIODS : REPORT_PERIODS,
  );
  const isReport = tab !== 'audit' && tab !== 'schedules';
  const tabs = (
    <Box mb={isReport ? 0 : 'md'} className="ui-report-wide">
      <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
    </Box>
  );
  if (!isReport)
    return (
      <>
        {/* As high as with the days of a report: the tabs stay where they are pressed. */}
        <PageHeader title="Reports" detail={'\u00a0'} />
        {tabs}
        {tab === 'audit' ? <AuditTrail /> : <ReportSchedules />}
      </>
    );
  const asked = period.code as PharmacyPeriod;
  return (
    <Report
      title="Reports"
      period={period}
      named
      tools={tab === 'overview' && <ExportChart period={asked} />}
      exportAs={tab === 'overview' ? undefined : `pharmacy-reports-${tab}`}
    >
      {tabs}
      {tab === 'overview' ? (
        <RevenueChart period={asked} />
      ) : (
        <ReportSection key={tab} name={tab} period={asked} />
      )}
    </Report>
  );
}
