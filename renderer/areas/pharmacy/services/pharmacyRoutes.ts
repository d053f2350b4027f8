import { path } from '#core/kit/paths';

/** Where the health-record server keeps what belongs to pharmacies. Its local stand-in answers at the same places. */
export const pharmacyRoutes = {
  facilityDrugs: '/pharmacy/facility-drugs',
  globalMedicines: '/pharmacy/global-medicines',
  formularyApprovals: '/pharmacy/formulary-approvals',
  referOut: (orderId: string) => path`/pharmacy/orders/${orderId}/refer-out`,
};
