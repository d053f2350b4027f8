import { Dialog } from '#ui/dialogs/Dialog';
import type { AdmissionCareSetupDialogProps } from '../shared/admissionTypes';

export const AdmissionCareSetupDialog = ({ onClose }: AdmissionCareSetupDialogProps) => (
  <Dialog title="Setting up the care" onClose={onClose}>
    Setting up the care is not available yet.
  </Dialog>
);
