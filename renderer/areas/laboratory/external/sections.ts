import type { ComponentType } from 'react';
import type { ScreenProps } from '#ui/shell/screen';
import { screen } from '#ui/shell/screen';

interface Section {
  id: string;
  label: string;
  Content: ComponentType<ScreenProps>;
}

/** The tabs of outside diagnostics; each may be closed to somebody, and loads when it is first opened. */
export const EXTERNAL_DIAGNOSTICS_SECTIONS: readonly Section[] = [
  {
    id: 'providers',
    label: 'Providers',
    Content: screen(() => import('./providers/ProvidersSection').then(m => m.ProvidersSection)),
  },
  {
    id: 'catalog',
    label: 'Catalog',
    Content: screen(() => import('./catalog/ProviderCatalogSection').then(m => m.ProviderCatalogSection)),
  },
  {
    id: 'tracking',
    label: 'Order Tracking',
    Content: screen(() => import('./tracking/OrderTrackingSection').then(m => m.OrderTrackingSection)),
  },
  {
    id: 'integration',
    label: 'Integration',
    Content: screen(() =>
      import('./integration/IntegrationMonitorSection').then(m => m.IntegrationMonitorSection),
    ),
  },
  {
    id: 'analytics',
    label: 'Analytics',
    Content: screen(() =>
      import('./analytics/ProviderAnalyticsSection').then(m => m.ProviderAnalyticsSection),
    ),
  },
  {
    id: 'mpi',
    label: 'Patient Registry',
    Content: screen(() =>
      import('../patient-registry/PatientRegistrySection').then(m => m.PatientRegistrySection),
    ),
  },
];
