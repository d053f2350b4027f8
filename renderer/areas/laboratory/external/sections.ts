/*
 * Describes the tabs of outside diagnostics as data: what they are called, a line of explanation
 * for some, and the component to show. Each component is handed to screen as its own dynamic
 * import, so the code of one tab need not arrive with that of another. The modules export by name,
 * which is why then picks the component out.
 */
import type { ComponentType } from 'react';
import type { ScreenProps } from '#ui/shell/screen';
import { screen } from '#ui/shell/screen';

interface Section {
  /**
   * Tells the tabs apart, so it must be unique. It need not resemble the label: 'mpi' stands under
   * 'Patient Registry'.
   */
  id: string;
  label: string;
  /** What is done there. */
  detail?: string;
  /**
   * Takes the props of a whole screen, as screen gives back that kind of component.
   */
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
    detail:
      'Track every external diagnostic order through its journey. Results normally return electronically from the performing lab — when a provider has no electronic feed, use “Enter Result” to record the values from a paper or portal report.',
    Content: screen(() => import('./tracking/OrderTrackingSection').then(m => m.OrderTrackingSection)),
  },
  {
    id: 'integration',
    label: 'Integration',
    detail: 'Outbound diagnostic orders and quarantined inbound results',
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
    detail: 'Match-first walk-in registration — one patient, one record',
    Content: screen(() =>
      import('../patient-registry/PatientRegistrySection').then(m => m.PatientRegistrySection),
    ),
  },
];
