import { Dialog } from '#ui/dialogs/Dialog';
import type { AdmissionRequestModalProps } from '../shared/admissionTypes';

export const AdmissionRequestModal = ({ onClose }: AdmissionRequestModalProps) => (
  <Dialog title="Requesting an admission" onClose={onClose}>
    Requesting an admission is not available yet.
  </Dialog>
);
