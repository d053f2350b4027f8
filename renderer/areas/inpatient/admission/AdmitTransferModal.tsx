import { Dialog } from '#ui/dialogs/Dialog';
import type { AdmitTransferModalProps } from '../shared/admissionTypes';

export const AdmitTransferModal = ({ onClose }: AdmitTransferModalProps) => (
  <Dialog title="Admission to a ward" onClose={onClose}>
    Admission to a ward is not available yet.
  </Dialog>
);
