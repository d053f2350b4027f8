/** Where the health-record server keeps the kitchen: method and address, read by the pages and by the local server. */
export const CATERING_ROUTES = {
  bootstrap: ['get', '/catering/bootstrap'],
  updateSettings: ['patch', '/catering/settings'],
  goLive: ['post', '/catering/go-live'],

  // The day in the kitchen; a meal is "2026-12-31.lunch", so that what is done to it keeps its order
  today: ['get', '/catering/today'],
  countPreview: ['get', '/catering/meals/:meal/count'],
  approveCount: ['post', '/catering/meals/:meal/approve'],
  markDispatched: ['post', '/catering/meals/:meal/wards/:ward/dispatch'],
  receiveDelivery: ['post', '/catering/meals/:meal/wards/:ward/receive'],
  paperReceipt: ['post', '/catering/meals/:meal/wards/:ward/paper-receipt'],

  // Statements of the wards
  statements: ['get', '/catering/statements'],
  statementDetail: ['get', '/catering/wards/:ward/statements/:date'],
  signStatement: ['post', '/catering/wards/:ward/statements/:date/sign'],
  paperStatement: ['post', '/catering/wards/:ward/statements/:date/paper'],
  remindWard: ['post', '/catering/wards/:ward/remind'],
  acknowledge: ['post', '/catering/amendments/:amendment/acknowledge'],

  // Wards and patients
  wardMeals: ['get', '/catering/wards/:ward/meals'],
  dietOf: ['get', '/catering/patients/:patient/diet'],
  setDiet: ['post', '/catering/patients/:patient/diet'],

  // Menu
  getMenu: ['get', '/catering/menu'],
  getCycle: ['get', '/catering/menu/cycle'],
  addMenuItem: ['post', '/catering/menu/items'],
  updateMenuItem: ['patch', '/catering/menu/items/:item'],
  deleteMenuItem: ['delete', '/catering/menu/items/:item'],
  copyLastWeek: ['post', '/catering/menu/weeks/:week/copy-last-week'],
  fillFromCycle: ['post', '/catering/menu/weeks/:week/fill-from-cycle'],
  importMenu: ['post', '/catering/menu/import'],
  importTemplate: ['get', '/catering/menu/import/template'],
  publishPreview: ['get', '/catering/menu/weeks/:week/publish'],
  publish: ['post', '/catering/menu/weeks/:week/publish'],

  // Requests of departments
  listRequests: ['get', '/catering/requests'],
  myRequests: ['get', '/catering/requests/mine'],
  createRequest: ['post', '/catering/requests'],
  decideRequest: ['post', '/catering/requests/:request/decide'],
  deliverRequest: ['post', '/catering/requests/:request/deliver'],
  cancelRequest: ['post', '/catering/requests/:request/cancel'],

  // Stock and orders
  stockItems: ['get', '/catering/stock'],
  addStockItem: ['post', '/catering/stock'],
  movements: ['get', '/catering/stock/:item/movements'],
  recordMovement: ['post', '/catering/stock/:item/movements'],
  decideAdjustment: ['post', '/catering/stock/adjustments/:movement/decide'],
  requisitions: ['get', '/catering/requisitions'],
  suggestedRequisition: ['get', '/catering/requisitions/suggested'],
  raiseRequisition: ['post', '/catering/requisitions'],
  updateRequisition: ['patch', '/catering/requisitions/:requisition'],
  resendRequisition: ['post', '/catering/requisitions/:requisition/resend'],
  consumption: ['get', '/catering/consumption'],

  // Papers
  reportPdf: ['get', '/catering/reports/:report/pdf'],
  reportCsv: ['get', '/catering/reports/:report/csv'],
  emailReport: ['post', '/catering/reports/:report/email'],
  schedules: ['get', '/catering/report-schedules'],
  addSchedule: ['post', '/catering/report-schedules'],
  updateSchedule: ['patch', '/catering/report-schedules/:schedule'],
  deleteSchedule: ['delete', '/catering/report-schedules/:schedule'],
} as const;

export type CateringRoute = keyof typeof CATERING_ROUTES;

/** A meal of a day, as addresses and the queue name it. */
export const mealOfDay = (date: string, meal: string): string => `${date}.${meal}`;
