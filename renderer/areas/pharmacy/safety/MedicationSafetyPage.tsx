import { Box } from '@mantine/core';
import { useState } from 'react';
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
      <Box mb="md">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
      </Box>
      {tab === 'issues' ? <MedicationIssuesFeed /> : <InterventionsCard />}
    </>
  );
}
