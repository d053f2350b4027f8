import { Select } from '@mantine/core';
import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { RegionSelect } from '../shared/RegionSelect';
import { useGeoScope } from '../shared/useGeoScope';
import { FACILITY_TYPE_FILTERS } from '../vocabulary';
import { AccessBarriersTab } from './AccessBarriersTab';
import { PatientFlowFunnelTab } from './PatientFlowFunnelTab';
import { ReferralTrackerTab } from './ReferralTrackerTab';
import './movement.css';

const TABS = [
  { value: 'funnel', label: 'Patient Flow Funnel' },
  { value: 'tracker', label: 'Referral Tracker' },
  { value: 'barriers', label: 'Access Barriers' },
] as const;
const PANELS = { funnel: PatientFlowFunnelTab, tracker: ReferralTrackerTab, barriers: AccessBarriersTab };
const TYPES = [{ value: '', label: 'All Facility Types' }, ...FACILITY_TYPE_FILTERS.slice(1)];

/** How patients come into care and between facilities, and what keeps them from it. */
export function ReferralsMovementPage() {
  const { ownRegion, isNationalScope } = useGeoScope();
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('funnel');
  const [regionCode, setRegionCode] = useState(ownRegion ?? '');
  const [facilityType, setFacilityType] = useState('');
  const Panel = PANELS[tab];
  return (
    <>
      <PageHeader
        title="Referrals & Patient Movement"
        detail={`${isNationalScope ? 'National patient' : 'Patient'} flow funnel, referral tracking, and access barrier analysis`}
      >
        <RegionSelect w={170} value={regionCode} onChange={setRegionCode} />
        <Select
          aria-label="Facility type"
          w={170}
          allowDeselect={false}
          data={TYPES}
          value={facilityType}
          onChange={type => setFacilityType(type ?? '')}
        />
      </PageHeader>
      <div className="smv-tabs">
        <ViewTabs label="View" value={tab} onChange={setTab} options={TABS} />
      </div>
      <Panel regionCode={regionCode} facilityType={facilityType} />
    </>
  );
}
