/*
 * Holds the region, the day and the open tab, and hands region and day to whichever tab is open.
 * The three tabs take the same props, so the page swaps the component and nothing else. As the
 * choices live here, they outlast a change of tab, while the district is passed on empty.
 */
import { useState } from 'react';
import { DateInput } from '#ui/inputs/DateInput';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { isoDateFromToday } from '../services/surveillanceDays';
import { RegionSelect } from '../shared/RegionSelect';
import { useGeoScope } from '../shared/useGeoScope';
import { LabActivityTab } from './LabActivityTab';
import { LabOverviewTab } from './LabOverviewTab';
import { LabStaffTab } from './LabStaffTab';
import './laboratory.css';

const TABS = [
  { value: 'overview', label: 'Overview' },
  { value: 'activity', label: 'Activity' },
  { value: 'staff', label: 'Staff' },
] as const;
/**
 * The keys must match the values in TABS, as the open tab is looked up here by its value.
 */
const PANELS = { overview: LabOverviewTab, activity: LabActivityTab, staff: LabStaffTab };

/** What the laboratories are asked for, and who does it. */
export function LaboratorySurveillancePage() {
  const { ownRegion } = useGeoScope();
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('overview');
  // The own region is just the first value, and an empty text stands for no region.
  const [regionCode, setRegionCode] = useState(ownRegion ?? '');
  const [date, setDate] = useState(() => isoDateFromToday());
  const Panel = PANELS[tab];
  return (
    <>
      <PageHeader
        title="Laboratory Surveillance"
        detail="Test volume, status tracking, workforce composition, and facility-level lab performance"
      >
        <RegionSelect w={180} value={regionCode} onChange={setRegionCode} />
        <DateInput aria-label="Day" w={160} value={date} onChange={event => setDate(event.target.value)} />
      </PageHeader>
      <div className="slb-tabs">
        <ViewTabs label="Part of the laboratory section" value={tab} onChange={setTab} options={TABS} />
      </div>
      <Panel regionCode={regionCode} districtCode="" date={date} />
    </>
  );
}
