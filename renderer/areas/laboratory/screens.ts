/*
 * Maps the keys of the laboratory's screens to functions that import their modules. The modules
 * are named only inside these functions, so importing the map does not by itself load any screen.
 */
import { screen } from '#ui/shell/screen';

/**
 * import() gives the whole module, so each entry picks its component by the exported name. Key and
 * component need not be alike: billing leads to LabInvoiceList. Whoever renames an export has to
 * change it here too, while the key can stay.
 */
export const laboratoryScreens = {
  home: screen(() => import('./home/LabHome').then(m => m.LabHome)),
  incomingRequests: screen(() =>
    import('./incoming/IncomingRequestsInbox').then(m => m.IncomingRequestsInbox),
  ),
  sampleCollections: screen(() =>
    import('./collection/SampleCollectionsView').then(m => m.SampleCollectionsView),
  ),
  resultsDispatch: screen(() => import('./dispatch/ResultsDispatchView').then(m => m.ResultsDispatchView)),
  patientHistory: screen(() => import('./patients/LabPatientHistory').then(m => m.LabPatientHistory)),
  patientDetail: screen(() => import('./patients/LabPatientDetail').then(m => m.LabPatientDetail)),
  equipmentAndTests: screen(() =>
    import('./equipment/EquipmentAndTestsView').then(m => m.EquipmentAndTestsView),
  ),
  qualityControl: screen(() =>
    import('./quality-control/QualityControlPage').then(m => m.QualityControlPage),
  ),
  inventory: screen(() => import('./inventory/LabInventoryPage').then(m => m.LabInventoryPage)),
  staff: screen(() => import('./staff/LabStaffPage').then(m => m.LabStaffPage)),
  calendar: screen(() => import('./calendar/LabCalendarPage').then(m => m.LabCalendarPage)),
  analytics: screen(() => import('./analytics/LabAnalyticsView').then(m => m.LabAnalyticsView)),
  billing: screen(() => import('./billing/LabInvoiceList').then(m => m.LabInvoiceList)),
  settings: screen(() => import('./settings/LaboratorySettingsPage').then(m => m.LaboratorySettingsPage)),
  emailSettings: screen(() => import('./settings/LabEmailSettingsPage').then(m => m.LabEmailSettingsPage)),
};
