import { Dialog } from '#ui/dialogs/Dialog';
import type { TransferRequestModalProps } from '../shared/admissionTypes';

export const TransferRequestModal = ({ onClose }: TransferRequestModalProps) => (
  <Dialog title="Requesting a transfer" onClose={onClose}>
    Requesting a transfer is not available yet.
  </Dialog>
);
