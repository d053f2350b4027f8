/*
 * Holds the choice between two views of one page under a shared header and mounts the chosen one
 * alone, so the state of the tab that is left, such as a picked status filter, is dropped on
 * switching.
 */
import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { FacilityComplianceTab } from './FacilityComplianceTab';
import { ProgrammePerformanceTab } from './ProgrammePerformanceTab';

/**
 * Kept as literals so that the state below can hold these two values and no other.
 */
const TABS = [
  { value: 'programmes', label: 'Programme Performance' },
  { value: 'facilities', label: 'Facility Reporting Compliance' },
] as const;

/** How the programmes stand, and who sends their reports in time. */
export function PerformanceCompliancePage() {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('programmes');
  return (
    <>
      <PageHeader
        title="Performance & Reporting Compliance"
        detail="Programme coverage rates, MoM trends, and per-facility submission status"
      />
      <div className="spr-tabs">
        <ViewTabs label="View" value={tab} onChange={setTab} options={TABS} />
      </div>
      {tab === 'programmes' ? <ProgrammePerformanceTab /> : <FacilityComplianceTab />}
    </>
  );
}
