import { fillPath } from '#core/kit/paths';

/**
 * Where the laboratory's server keeps what its pages ask for, read by them and by the local server. ":id" stands
 * for the record that a call is about.
 */
export const LAB_ROUTES = {
  // Orders from outside diagnostics providers
  externalOrders: '/laboratory/external-orders/pending',
  approveExternalOrder: '/laboratory/external-orders/:id/approve',
  // Samples, also under the name that they have with the provider
  specimens: '/laboratory/specimens',
  collectionSummary: '/laboratory/samples/collection-summary',
  // What is found
  resultValues: '/laboratory/results/:id/values',
  completeResult: '/laboratory/results/:id/complete',
  verifyResult: '/laboratory/results/:id/verify',
  acknowledgeCritical: '/laboratory/results/:id/acknowledge',
  // Whom the laboratory knows
  patients: '/laboratory/patients',
  patientsByDemographics: '/laboratory/patients/by-demographics',
  // The patient behind a request
  patientDetails: '/laboratory/requests/:id/patient',
  previousResults: '/laboratory/requests/:id/previous-results',
  resultSections: '/laboratory/requests/:id/result-sections',
  // What patients owe the laboratory
  invoices: '/laboratory/invoices',
  invoice: '/laboratory/invoices/:id',
  invoicePayments: '/laboratory/invoices/:id/payments',
  billableRequests: '/laboratory/invoices/billable-requests',
  // What lies on the laboratory's shelves
  inventory: '/laboratory/inventory',
  inventoryItem: '/laboratory/inventory/:id',
  inventorySummary: '/laboratory/inventory/summary',
  stockMovements: '/laboratory/inventory/:id/movements',
  // Whether its instruments measure right
  qcRuns: '/laboratory/quality-control/runs',
  qcChart: '/laboratory/quality-control/runs/:id/chart',
  qcMeasurements: '/laboratory/quality-control/runs/:id/measurements',
  qcOverride: '/laboratory/quality-control/runs/:id/override',
  qcReporting: '/laboratory/quality-control/reporting-status',
  // What is planned
  facilityTasks: '/laboratory/calendar/tasks',
  calendarSummary: '/laboratory/calendar/summary',
  scheduleEvent: '/laboratory/schedule-events/:id',
  // How much was done
  analytics: '/laboratory/analytics/summary',
  analyticsVolume: '/laboratory/analytics/volume',
  analyticsExport: '/laboratory/analytics/export/:id',
  // Which automated e-mails go out
  emailSettings: '/laboratory/email-settings/:id',
  resetEmailSettings: '/laboratory/email-settings/:id/reset',
} as const;

export type LabRoute = keyof typeof LAB_ROUTES;

/** The address of one record's route, its identifier encoded. */
export const labAt = (route: LabRoute, id = ''): string => fillPath(LAB_ROUTES[route], id);
