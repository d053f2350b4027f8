import { fillPath } from '#core/kit/paths';

/**
 * Where the health-record server keeps all that concerns money, read by the pages and by the local server.
 * ":id" stands for the record that a call is about, ":part" for one of its parts.
 */
export const BILLING_ROUTES = {
  invoices: '/invoicing/invoices',
  invoice: '/invoicing/invoices/:id',
  previewInvoice: '/invoicing/invoices/preview',
  nextNumber: '/invoicing/invoices/next-number',
  filteredInvoices: '/invoicing/invoices/filters',
  inactiveInvoices: '/invoicing/invoices/filters/inactive',
  invoicePayments: '/invoicing/invoices/:id/payments',
  refundInvoice: '/invoicing/invoices/:id/refund',
  claimStatus: '/invoicing/invoices/:id/claim-status',
  approveClaim: '/invoicing/invoices/:id/approve-claim',
  rejectClaim: '/invoicing/invoices/:id/reject-claim',
  payments: '/invoicing/payments',
  items: '/invoicing/items',
  dashboardStats: '/invoicing/dashboard-stats',
  revenueTrend: '/invoicing/revenue-trend',
  payerMix: '/invoicing/payer-mix',
  arAging: '/invoicing/reports/ar-aging',
  externalPolicy: '/invoicing/external-invoice-policy',

  // What is charged to a visit or stay before there is an invoice
  consolidate: '/invoicing/encounters/:id/consolidate',
  chargeAccounts: '/invoicing/charge-accounts',
  readyAccounts: '/invoicing/charge-accounts/ready',
  charges: '/invoicing/charge-items',
  voidCharge: '/invoicing/charge-items/:id/void',
  amountOwed: '/invoicing/patients/:id/amount-owed',
  activeEncounter: '/invoicing/patients/:id/active-encounter',
  encounterCharges: '/invoicing/encounters/:id/charges',
  chargeSummary: '/invoicing/encounters/:id/charge-summary',
  bedDayCharges: '/invoicing/encounters/:id/bed-day-charges',
  readyForInvoice: '/invoicing/encounters/:id/ready-for-invoice',

  // Money taken before the bill
  deposits: '/invoicing/advance-deposits',
  patientDeposits: '/invoicing/patients/:id/advance-deposits',
  voidDeposit: '/invoicing/advance-deposits/:id/void',
  refundDeposit: '/invoicing/advance-deposits/:id/refund',
  applyDeposit: '/invoicing/advance-deposits/:id/apply',

  // The till
  shifts: '/invoicing/cashier-shifts',
  currentShift: '/invoicing/cashier-shifts/current',
  closeShift: '/invoicing/cashier-shifts/:id/close',

  // Taking back, giving up
  creditNotes: '/invoicing/credit-notes',
  creditNoteSummary: '/invoicing/credit-notes/summary',
  approveCreditNote: '/invoicing/credit-notes/:id/approve',
  rejectCreditNote: '/invoicing/credit-notes/:id/reject',
  applyCreditNote: '/invoicing/credit-notes/:id/apply',
  writeOffs: '/invoicing/write-offs',
  writeOffSummary: '/invoicing/write-offs/summary',
  approveWriteOff: '/invoicing/write-offs/:id/approve',
  rejectWriteOff: '/invoicing/write-offs/:id/reject',
  applyWriteOff: '/invoicing/write-offs/:id/apply',

  // Instalments
  plans: '/invoicing/payment-plans',
  plan: '/invoicing/payment-plans/:id',
  planSummary: '/invoicing/payment-plans/summary',
  previewPlan: '/invoicing/payment-plans/preview',
  activePlanInvoices: '/invoicing/payment-plans/active-invoices',
  payInstallment: '/invoicing/payment-plans/:id/installments/:part/payments',
  cancelPlan: '/invoicing/payment-plans/:id/cancel',
  interestPolicy: '/invoicing/interest-policy',

  // Prices and quotes
  feeSchedule: '/invoicing/fee-schedule',
  feeScheduleItem: '/invoicing/fee-schedule/:id',
  packages: '/invoicing/packages',
  package: '/invoicing/packages/:id',
  packageSummary: '/invoicing/packages/summary',
  deactivatePackage: '/invoicing/packages/:id/deactivate',
  estimates: '/invoicing/estimates',
  estimateSummary: '/invoicing/estimates/summary',
  estimateStatus: '/invoicing/estimates/:id/status',
  convertEstimate: '/invoicing/estimates/:id/convert',

  // Insurers and others who pay
  invoicePayers: '/invoicing/invoices/:id/payers',
  claims: '/invoicing/claims',
  submitClaim: '/invoicing/claims/:id/submit',
  approvePayerClaim: '/invoicing/claims/:id/approve',
  partiallyApproveClaim: '/invoicing/claims/:id/partially-approve',
  denyClaim: '/invoicing/claims/:id/deny',
  appealClaim: '/invoicing/claims/:id/appeal',
  resolveAppeal: '/invoicing/claims/:id/resolve-appeal',
  claimDelayed: '/invoicing/claims/:id/delayed',
} as const;

export type BillingRoute = keyof typeof BILLING_ROUTES;

/** The address of a route, its identifiers encoded. A missing one is refused, or the call would reach the list. */
export const billingAt = (route: BillingRoute, id = '', part = ''): string =>
  fillPath(BILLING_ROUTES[route], id, part);
