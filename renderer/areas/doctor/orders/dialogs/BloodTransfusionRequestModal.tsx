import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderDialogProps } from '../../shared/orderTypes';

export const BloodTransfusionRequestModal = ({ onClose }: OrderDialogProps) => (
  <Dialog title="Request Blood Transfusion" onClose={onClose}>
    This is not available yet.
  </Dialog>
);
