import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** Brings somebody into a ward, or to another bed, and then offers to set up their care. */
export const AdmitTransferModal = lazyDialog(() =>
  import('../admission/AdmitTransferModal').then(module => module.AdmitTransferModal),
);
/** A doctor asks for a bed. */
export const AdmissionRequestModal = lazyDialog(() =>
  import('../requests/AdmissionRequestModal').then(module => module.AdmissionRequestModal),
);
/** A doctor asks for another ward. */
export const TransferRequestModal = lazyDialog(() =>
  import('../requests/TransferRequestModal').then(module => module.TransferRequestModal),
);
/** Ends a stay in a ward. Leaving the emergency department or intensive care has dialogs of its own. */
export const DischargeDialog = lazyDialog(() =>
  import('../discharge/DischargeDialog').then(module => module.DischargeDialog),
);
/** The discharge summary of one stay: written, printed, published. */
export const DischargeSummaryEditor = lazyDialog(() =>
  import('../discharge/DischargeSummaryEditor').then(module => module.DischargeSummaryEditor),
);
