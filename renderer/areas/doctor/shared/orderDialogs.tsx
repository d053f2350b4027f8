import { lazyDialog } from '#ui/dialogs/lazyDialog';

export type { OrderDialogProps, OrderPatient, VisitLink } from './orderTypes';

/** Medicines for one patient: chosen, checked, signed. It takes the place of the page under it. */
export const PrescriptionComposer = lazyDialog(() =>
  import('../prescribing/PrescriptionComposer').then(module => module.PrescriptionComposer),
);
/** Tests of the facility's own laboratory. */
export const LabOrderModal = lazyDialog(() =>
  import('../orders/dialogs/LabOrderModal').then(module => module.LabOrderModal),
);
/** A picture by the facility's own imaging service. */
export const ImagingOrderModal = lazyDialog(() =>
  import('../orders/dialogs/ImagingOrderModal').then(module => module.ImagingOrderModal),
);
/** Tests and pictures by an outside provider. */
export const DiagnosticsOrderModal = lazyDialog(() =>
  import('../orders/dialogs/DiagnosticsOrderModal').then(module => module.DiagnosticsOrderModal),
);
export const BloodTransfusionRequestModal = lazyDialog(() =>
  import('../orders/dialogs/BloodTransfusionRequestModal').then(
    module => module.BloodTransfusionRequestModal,
  ),
);
/** Asks why somebody opens a record outside their assigned care. */
export const EmergencyAccessDialog = lazyDialog(() =>
  import('../orders/dialogs/EmergencyAccessDialog').then(module => module.EmergencyAccessDialog),
);
/** One consultation of an outpatient, from the complaint to the signature. */
export const OutpatientVisitForm = lazyDialog(() =>
  import('../visit/OutpatientVisitForm').then(module => module.OutpatientVisitForm),
);
/** An appointment, also the next one of whoever is being seen. */
export const AppointmentSchedulingForm = lazyDialog(() =>
  import('../appointments/AppointmentSchedulingForm').then(module => module.AppointmentSchedulingForm),
);
