import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { GpCaptureBreakdown } from './GpCaptureBreakdown';
import { LiveIngestionFeed } from './LiveIngestionFeed';
import { UnmappedCodesPanel } from './UnmappedCodesPanel';

const TABS = [
  { value: 'feed', label: 'Live Ingestion Feed' },
  { value: 'captures', label: 'GP Capture Breakdown' },
  { value: 'unmapped', label: 'Unmapped / Failed' },
] as const;
const PANELS = { feed: LiveIngestionFeed, captures: GpCaptureBreakdown, unmapped: UnmappedCodesPanel };

/** How what came in was classified, and what was refused. */
export function EventMappingPage() {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('feed');
  const Panel = PANELS[tab];
  return (
    <>
      <PageHeader
        title="Event Mapping Feed"
        detail="Normalized surveillance events from EHR, LIS, Pharmacy, GP Mobile — with mapping chains, dedup status, and ingestion failures"
      />
      <div className="scl-tabs">
        <ViewTabs label="Part of the feed" value={tab} onChange={setTab} options={TABS} />
      </div>
      <Panel />
    </>
  );
}
