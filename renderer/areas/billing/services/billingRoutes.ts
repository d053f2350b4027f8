/**
 * Where the health-record server keeps all that concerns money: method and address, read by the pages and by the local
 * server.
 * ":id" stands for the record that a call is about, ":part" for one of its parts.
 */
export const BILLING_ROUTES = {
  invoices: ['get', '/invoicing/invoices'],
  createInvoice: ['post', '/invoicing/invoices'],
  invoice: ['get', '/invoicing/invoices/:id'],
  updateInvoice: ['patch', '/invoicing/invoices/:id'],
  deleteInvoice: ['delete', '/invoicing/invoices/:id'],
  previewInvoice: ['post', '/invoicing/invoices/preview'],
  getNextNumber: ['get', '/invoicing/invoices/next-number'],
  filteredInvoices: ['get', '/invoicing/invoices/filters'],
  inactiveInvoices: ['get', '/invoicing/invoices/filters/inactive'],
  recordPayment: ['post', '/invoicing/invoices/:id/payments'],
  refundInvoice: ['post', '/invoicing/invoices/:id/refund'],
  updateClaimStatus: ['patch', '/invoicing/invoices/:id/claim-status'],
  approveClaim: ['post', '/invoicing/invoices/:id/approve-claim'],
  rejectClaim: ['post', '/invoicing/invoices/:id/reject-claim'],
  createPayment: ['post', '/invoicing/payments'],
  getItems: ['get', '/invoicing/items'],
  getDashboardStats: ['get', '/invoicing/dashboard-stats'],
  getRevenueTrend: ['get', '/invoicing/revenue-trend'],
  getPayerMix: ['get', '/invoicing/payer-mix'],
  getArAging: ['get', '/invoicing/reports/ar-aging'],
  getExternalInvoicePolicy: ['get', '/invoicing/external-invoice-policy'],
  setExternalInvoicePolicy: ['put', '/invoicing/external-invoice-policy'],

  // What is charged to a visit or stay before there is an invoice
  consolidateEncounter: ['post', '/invoicing/encounters/:id/consolidate'],
  listChargeAccounts: ['get', '/invoicing/charge-accounts'],
  listReadyForInvoiceAccounts: ['get', '/invoicing/charge-accounts/ready'],
  postCharge: ['post', '/invoicing/charge-items'],
  voidCharge: ['post', '/invoicing/charge-items/:id/void'],
  amountOwed: ['get', '/invoicing/patients/:id/amount-owed'],
  getActiveEncounter: ['get', '/invoicing/patients/:id/active-encounter'],
  listEncounterCharges: ['get', '/invoicing/encounters/:id/charges'],
  getEncounterChargeSummary: ['get', '/invoicing/encounters/:id/charge-summary'],
  postBedDayCharges: ['post', '/invoicing/encounters/:id/bed-day-charges'],
  markReadyForInvoice: ['post', '/invoicing/encounters/:id/ready-for-invoice'],

  // Money taken before the bill
  listDeposits: ['get', '/invoicing/advance-deposits'],
  collectDeposit: ['post', '/invoicing/advance-deposits'],
  listPatientDeposits: ['get', '/invoicing/patients/:id/advance-deposits'],
  voidDeposit: ['post', '/invoicing/advance-deposits/:id/void'],
  refundDeposit: ['post', '/invoicing/advance-deposits/:id/refund'],
  applyDepositToInvoice: ['post', '/invoicing/advance-deposits/:id/apply'],

  // The till
  listOpenShifts: ['get', '/invoicing/cashier-shifts'],
  openCashierShift: ['post', '/invoicing/cashier-shifts'],
  getCurrentCashierShift: ['get', '/invoicing/cashier-shifts/current'],
  closeCashierShift: ['post', '/invoicing/cashier-shifts/:id/close'],

  // Taking back, giving up
  creditNotes: ['get', '/invoicing/credit-notes'],
  raiseCreditNote: ['post', '/invoicing/credit-notes'],
  creditNoteSummary: ['get', '/invoicing/credit-notes/summary'],
  approveCreditNote: ['post', '/invoicing/credit-notes/:id/approve'],
  rejectCreditNote: ['post', '/invoicing/credit-notes/:id/reject'],
  applyCreditNote: ['post', '/invoicing/credit-notes/:id/apply'],
  writeOffs: ['get', '/invoicing/write-offs'],
  raiseWriteOff: ['post', '/invoicing/write-offs'],
  writeOffSummary: ['get', '/invoicing/write-offs/summary'],
  approveWriteOff: ['post', '/invoicing/write-offs/:id/approve'],
  rejectWriteOff: ['post', '/invoicing/write-offs/:id/reject'],
  applyWriteOff: ['post', '/invoicing/write-offs/:id/apply'],

  // Instalments
  listPaymentPlans: ['get', '/invoicing/payment-plans'],
  createPaymentPlan: ['post', '/invoicing/payment-plans'],
  getPaymentPlan: ['get', '/invoicing/payment-plans/:id'],
  getPaymentPlanSummary: ['get', '/invoicing/payment-plans/summary'],
  previewPaymentPlan: ['post', '/invoicing/payment-plans/preview'],
  listActivePlanInvoiceIds: ['get', '/invoicing/payment-plans/active-invoices'],
  recordInstallmentPayment: ['post', '/invoicing/payment-plans/:id/installments/:part/payments'],
  cancelPaymentPlan: ['post', '/invoicing/payment-plans/:id/cancel'],
  getInterestPolicy: ['get', '/invoicing/interest-policy'],
  saveInterestPolicy: ['put', '/invoicing/interest-policy'],

  // Prices and quotes
  listFeeSchedule: ['get', '/invoicing/fee-schedule'],
  createFeeScheduleItem: ['post', '/invoicing/fee-schedule'],
  getFeeScheduleItem: ['get', '/invoicing/fee-schedule/:id'],
  updateFeeScheduleItem: ['patch', '/invoicing/fee-schedule/:id'],
  listPackages: ['get', '/invoicing/packages'],
  createPackage: ['post', '/invoicing/packages'],
  updatePackage: ['patch', '/invoicing/packages/:id'],
  getPackageSummary: ['get', '/invoicing/packages/summary'],
  deactivatePackage: ['post', '/invoicing/packages/:id/deactivate'],
  listEstimates: ['get', '/invoicing/estimates'],
  createEstimate: ['post', '/invoicing/estimates'],
  getEstimateSummary: ['get', '/invoicing/estimates/summary'],
  setEstimateStatus: ['patch', '/invoicing/estimates/:id/status'],
  convertEstimateToInvoice: ['post', '/invoicing/estimates/:id/convert'],

  // Insurers and others who pay
  listInvoicePayers: ['get', '/invoicing/invoices/:id/payers'],
  addInvoicePayer: ['post', '/invoicing/invoices/:id/payers'],
  listClaims: ['get', '/invoicing/claims'],
  submitPayerClaim: ['post', '/invoicing/claims/:id/submit'],
  approvePayerClaim: ['post', '/invoicing/claims/:id/approve'],
  partiallyApprovePayerClaim: ['post', '/invoicing/claims/:id/partially-approve'],
  denyPayerClaim: ['post', '/invoicing/claims/:id/deny'],
  appealPayerClaim: ['post', '/invoicing/claims/:id/appeal'],
  resolvePayerAppeal: ['post', '/invoicing/claims/:id/resolve-appeal'],
  markPayerClaimDelayed: ['post', '/invoicing/claims/:id/delayed'],
} as const;

export type BillingRoute = keyof typeof BILLING_ROUTES;
