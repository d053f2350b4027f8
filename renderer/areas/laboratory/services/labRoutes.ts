/**
 * Where the laboratory's server keeps what its pages ask for: method and address, read by them and by the local server. ":id" stands
 * for the record that a call is about.
 */
export const LAB_ROUTES = {
  // Orders from outside diagnostics providers
  getPendingExternalOrders: ['get', '/laboratory/external-orders/pending'],
  approveExternalOrder: ['patch', '/laboratory/external-orders/:id/approve'],
  // Samples, also under the name that they have with the provider
  getSampleFallbackList: ['get', '/laboratory/specimens'],
  getCollectionSummary: ['get', '/laboratory/samples/collection-summary'],
  // What is found
  saveResultValues: ['patch', '/laboratory/results/:id/values'],
  completeResult: ['patch', '/laboratory/results/:id/complete'],
  verifyResult: ['patch', '/laboratory/results/:id/verify'],
  acknowledgeCritical: ['patch', '/laboratory/results/:id/acknowledge'],
  // Whom the laboratory knows
  searchLabPatients: ['get', '/laboratory/patients'],
  createLabPatient: ['post', '/laboratory/patients'],
  linkLabPatient: ['patch', '/laboratory/patients/:id'],
  addLabPatientAllergies: ['post', '/laboratory/patients/:id/allergies'],
  listUnregisteredPatients: ['get', '/laboratory/patients/unregistered'],
  searchLabPatientsByDemographics: ['get', '/laboratory/patients/by-demographics'],
  // The patient behind a request
  getPatientDetails: ['get', '/laboratory/requests/:id/patient'],
  getPreviousResults: ['get', '/laboratory/requests/:id/previous-results'],
  getResultSections: ['get', '/laboratory/requests/:id/result-sections'],
  // What patients owe the laboratory
  listLabInvoices: ['get', '/laboratory/invoices'],
  createLabInvoice: ['post', '/laboratory/invoices'],
  getLabInvoice: ['get', '/laboratory/invoices/:id'],
  deleteLabInvoice: ['delete', '/laboratory/invoices/:id'],
  recordLabInvoicePayment: ['post', '/laboratory/invoices/:id/payments'],
  listBillableLabRequests: ['get', '/laboratory/invoices/billable-requests'],
  // What lies on the laboratory's shelves
  listLabInventory: ['get', '/laboratory/inventory'],
  createLabInventoryItem: ['post', '/laboratory/inventory'],
  getLabInventoryItem: ['get', '/laboratory/inventory/:id'],
  updateLabInventoryItem: ['patch', '/laboratory/inventory/:id'],
  getLabInventorySummary: ['get', '/laboratory/inventory/summary'],
  getStockMovements: ['get', '/laboratory/inventory/:id/movements'],
  // Whether its instruments measure right
  listQcRuns: ['get', '/laboratory/quality-control/runs'],
  createQcRun: ['post', '/laboratory/quality-control/runs'],
  getQcRunChart: ['get', '/laboratory/quality-control/runs/:id/chart'],
  addQcMeasurement: ['post', '/laboratory/quality-control/runs/:id/measurements'],
  overrideQcRun: ['post', '/laboratory/quality-control/runs/:id/override'],
  getQcReportingStatus: ['get', '/laboratory/quality-control/reporting-status'],
  // What is planned
  getFacilityTasks: ['get', '/laboratory/calendar/tasks'],
  getCalendarSummary: ['get', '/laboratory/calendar/summary'],
  acceptEvent: ['patch', '/laboratory/schedule-events/:id/accept'],
  startEvent: ['patch', '/laboratory/schedule-events/:id/start'],
  resumeEvent: ['patch', '/laboratory/schedule-events/:id/resume'],
  holdEvent: ['patch', '/laboratory/schedule-events/:id/hold'],
  completeEvent: ['patch', '/laboratory/schedule-events/:id/complete'],
  declineEvent: ['patch', '/laboratory/schedule-events/:id/decline'],
  // How much was done
  getAnalyticsSummary: ['get', '/laboratory/analytics/summary'],
  getAnalyticsVolume: ['get', '/laboratory/analytics/volume'],
  exportAnalytics: ['get', '/laboratory/analytics/export/:id'],
  // Which automated e-mails go out
  getEmailSettings: ['get', '/laboratory/email-settings/:id'],
  updateEmailSettings: ['put', '/laboratory/email-settings/:id'],
  resetEmailSettings: ['post', '/laboratory/email-settings/:id/reset'],
} as const;

export type LabRoute = keyof typeof LAB_ROUTES;
