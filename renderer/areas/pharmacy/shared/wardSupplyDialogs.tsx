import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** What one ward has asked of its pharmacy and sent back to it, with the way to do either. */
export const WardSupplyDialog = lazyDialog(() =>
  import('../ward-supply/WardSupplyDialog').then(module => module.WardSupplyDialog),
);
/** A ward asks the pharmacy for stock. */
export const RequestWardSupplyModal = lazyDialog(() =>
  import('../ward-supply/RequestWardSupplyModal').then(module => module.RequestWardSupplyModal),
);
/** A ward sends back what it no longer needs. */
export const ReturnStockToPharmacyModal = lazyDialog(() =>
  import('../ward-supply/ReturnStockToPharmacyModal').then(module => module.ReturnStockToPharmacyModal),
);
