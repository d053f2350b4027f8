import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { InterventionsCard } from './InterventionsCard';
import { MedicationIssuesFeed } from './MedicationIssuesFeed';

const TABS = [
  { value: 'issues', label: 'Issues and alerts' },
  { value: 'interventions', label: 'Interventions' },
] as const;

/** What went wrong or nearly did, and what pharmacists did about it. */
export function MedicationSafetyPage() {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('issues');
  return (
    <>
      <PageHeader title="Medication issues">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
      </PageHeader>
      {tab === 'issues' ? <MedicationIssuesFeed /> : <InterventionsCard />}
    </>
  );
}
