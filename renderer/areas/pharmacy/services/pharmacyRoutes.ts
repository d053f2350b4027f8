/** Where the health-record server keeps what belongs to pharmacies, with the order in the place of ":id". */
export const PHARMACY_ROUTES = {
  facilityDrugs: '/pharmacy/facility-drugs',
  globalMedicines: '/pharmacy/global-medicines',
  formularyApprovals: '/pharmacy/formulary-approvals',
  referOut: '/pharmacy/orders/:id/refer-out',
} as const;
