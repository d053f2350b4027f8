/** Where the health-record server keeps the workshop: method and address, read by the pages and by the local server. */
export const MAINTENANCE_ROUTES = {
  bootstrap: ['get', '/maintenance/bootstrap'],
  dashboard: ['get', '/maintenance/dashboard'],
  updateSettings: ['patch', '/maintenance/settings'],
  goLive: ['post', '/maintenance/go-live'],
  uploadFile: ['post', '/maintenance/files'],

  // What is broken
  listRequests: ['get', '/maintenance/work-requests'],
  createRequest: ['post', '/maintenance/work-requests'],
  logRequest: ['post', '/maintenance/logged-requests'],
  myRequests: ['get', '/maintenance/my-requests'],
  getRequest: ['get', '/maintenance/work-requests/:request'],
  triage: ['post', '/maintenance/work-requests/:request/triage'],
  cancelRequest: ['post', '/maintenance/work-requests/:request/cancel'],
  confirm: ['post', '/maintenance/work-requests/:request/confirm'],
  template: ['get', '/maintenance/work-requests/:request/work-order'],

  listInspections: ['get', '/maintenance/inspections'],
  getInspection: ['get', '/maintenance/inspections/:inspection'],
  startInspection: ['post', '/maintenance/inspections/:inspection/start'],
  completeInspection: ['post', '/maintenance/inspections/:inspection/complete'],

  // What has to be bought
  listProcurements: ['get', '/maintenance/procurements'],
  approvals: ['get', '/maintenance/approvals'],
  createProcurement: ['post', '/maintenance/procurements'],
  getProcurement: ['get', '/maintenance/procurements/:procurement'],
  updateProcurement: ['patch', '/maintenance/procurements/:procurement'],
  sendProcurement: ['post', '/maintenance/procurements/:procurement/send'],
  decideProcurement: ['post', '/maintenance/procurements/:procurement/decide'],
  orderProcurement: ['post', '/maintenance/procurements/:procurement/order'],
  receiveGoods: ['post', '/maintenance/procurements/:procurement/receive'],
  cancelProcurement: ['post', '/maintenance/procurements/:procurement/cancel'],

  // Jobs
  listWorkOrders: ['get', '/maintenance/work-orders'],
  issue: ['post', '/maintenance/work-orders'],
  getWorkOrder: ['get', '/maintenance/work-orders/:order'],
  plan: ['patch', '/maintenance/work-orders/:order'],
  startJob: ['post', '/maintenance/work-orders/:order/start'],
  completeJob: ['post', '/maintenance/work-orders/:order/complete'],
  cancelJob: ['post', '/maintenance/work-orders/:order/cancel'],

  // Equipment and its servicing
  assets: ['get', '/maintenance/assets'],
  createAsset: ['post', '/maintenance/assets'],
  importAssets: ['post', '/maintenance/asset-imports'],
  getAsset: ['get', '/maintenance/assets/:asset'],
  updateAsset: ['patch', '/maintenance/assets/:asset'],
  plans: ['get', '/maintenance/servicing-plans'],
  createPlan: ['post', '/maintenance/servicing-plans'],
  updatePlan: ['patch', '/maintenance/servicing-plans/:plan'],

  // The store
  parts: ['get', '/maintenance/parts'],
  createPart: ['post', '/maintenance/parts'],
  updatePart: ['patch', '/maintenance/parts/:part'],
  movements: ['get', '/maintenance/parts/:part/movements'],
  move: ['post', '/maintenance/parts/:part/movements'],
  reorder: ['post', '/maintenance/parts/:part/reorder'],

  // Papers
  reportPdf: ['get', '/maintenance/reports/:report/pdf'],
  reportCsv: ['get', '/maintenance/reports/:report/csv'],
  emailReport: ['post', '/maintenance/reports/:report/email'],
  schedules: ['get', '/maintenance/report-schedules'],
  addSchedule: ['post', '/maintenance/report-schedules'],
  updateSchedule: ['patch', '/maintenance/report-schedules/:schedule'],
  deleteSchedule: ['delete', '/maintenance/report-schedules/:schedule'],
} as const;

export type MaintenanceRoute = keyof typeof MAINTENANCE_ROUTES;
