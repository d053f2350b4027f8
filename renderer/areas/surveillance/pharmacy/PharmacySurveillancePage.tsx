import { Select } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { optionsOfLookup } from '../capture/captureRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from '../shared/useGeoScope';
import { ControlledDrugsRegisterTab } from './ControlledDrugsRegisterTab';
import { PharmacyExpiryBatchesTab } from './PharmacyExpiryBatchesTab';
import { PharmacyOverviewTab } from './PharmacyOverviewTab';
import { PharmacyStockInventoryTab } from './PharmacyStockInventoryTab';
import './pharmacy.css';

const TABS = [
  { value: 'overview', label: 'Overview' },
  { value: 'stock', label: 'Stock Inventory' },
  { value: 'expiry', label: 'Expiry & Batches' },
  { value: 'controlled', label: 'Controlled Drugs' },
] as const;
const PANELS = {
  overview: PharmacyOverviewTab,
  stock: PharmacyStockInventoryTab,
  expiry: PharmacyExpiryBatchesTab,
  controlled: ControlledDrugsRegisterTab,
};

/** What the pharmacies hold, and what the health authority has to look at there. */
export function PharmacySurveillancePage() {
  const { countryCode } = useGeoScope();
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('overview');
  const [facilityId, setFacilityId] = useState('');
  const pharmacies = useLoaded({
    choice: [countryCode],
    load: async signal =>
      optionsOfLookup(
        await surveillanceApiClient.getFacilityLookup({ limit: 100, type: 'pharmacy' }, { signal }),
      ),
  });
  const Panel = PANELS[tab];
  return (
    <>
      <PageHeader
        title="Pharmacy Surveillance"
        detail="Stock inventory, expiry tracking, dispensing and controlled drug registers"
      >
        <Select
          aria-label="Pharmacy"
          w={280}
          searchable
          allowDeselect={false}
          error={Boolean(pharmacies.error) && !pharmacies.data && 'The pharmacies could not be loaded.'}
          data={[
            { value: '', label: 'All Facilities' },
            ...(pharmacies.data ?? []).map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={facilityId}
          onChange={id => setFacilityId(id ?? '')}
        />
      </PageHeader>
      <div className="sph-tabs">
        <ViewTabs label="Part of the pharmacy section" value={tab} onChange={setTab} options={TABS} />
      </div>
      <Panel facilityId={facilityId} />
    </>
  );
}
