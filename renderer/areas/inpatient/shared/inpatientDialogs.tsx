import { type ComponentType, type ReactNode, Suspense } from 'react';
import { screen } from '#ui/shell/screen';

/** Loaded when it is first opened: most screens that offer it are opened without. */
function dialog<P extends object>(load: () => Promise<ComponentType<P>>) {
  const Loaded = screen(load) as unknown as ComponentType<P>;
  return (props: P): ReactNode => (
    <Suspense fallback={null}>
      <Loaded {...props} />
    </Suspense>
  );
}

/** Brings somebody into a ward, or to another bed, and then offers to set up their care. */
export const AdmitTransferModal = dialog(() =>
  import('../admission/AdmitTransferModal').then(module => module.AdmitTransferModal),
);
/** Care team and first tasks of somebody who has just got a bed. */
export const AdmissionCareSetupDialog = dialog(() =>
  import('../admission/AdmissionCareSetupDialog').then(module => module.AdmissionCareSetupDialog),
);
/** A doctor asks for a bed. */
export const AdmissionRequestModal = dialog(() =>
  import('../requests/AdmissionRequestModal').then(module => module.AdmissionRequestModal),
);
/** A doctor asks for another ward. */
export const TransferRequestModal = dialog(() =>
  import('../requests/TransferRequestModal').then(module => module.TransferRequestModal),
);
/** Ends a stay in a ward. Leaving the emergency department or intensive care has dialogs of its own. */
export const DischargeDialog = dialog(() =>
  import('../discharge/DischargeDialog').then(module => module.DischargeDialog),
);
/** The discharge summary of one stay: written, printed, published. */
export const DischargeSummaryEditor = dialog(() =>
  import('../discharge/DischargeSummaryEditor').then(module => module.DischargeSummaryEditor),
);
