import { Box } from '@mantine/core';
import { useState } from 'react';
import { useKept } from '#ui/data/useKept';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ReportSectionName } from '../services/pharmacyReportCalls';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { AuditTrail } from './AuditTrail';
import { ReportSchedules } from './ReportSchedules';
import { ReportSection } from './ReportSection';
import { RevenueChart } from './RevenueChart';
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
  const [period, setPeriod] = useKept<PharmacyPeriod>('pharmacy report period', 'monthly');
  const hasPeriod = tab !== 'audit' && tab !== 'schedules';
  return (
    <>
      <PageHeader title="Reports">
        {hasPeriod && (
          <ViewTabs label="Period" value={period} onChange={setPeriod} options={PHARMACY_PERIODS} />
        )}
      </PageHeader>
      <Box mb="md">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
      </Box>
      {tab === 'overview' && <RevenueChart period={period} />}
      {tab === 'audit' && <AuditTrail />}
      {tab === 'schedules' && <ReportSchedules />}
      {tab !== 'overview' && tab !== 'audit' && tab !== 'schedules' && (
        <ReportSection key={tab} name={tab} period={period} />
      )}
    </>
  );
}
