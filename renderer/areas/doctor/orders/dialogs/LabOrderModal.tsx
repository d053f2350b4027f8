import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderDialogProps } from '../../shared/orderTypes';

export const LabOrderModal = ({ onClose }: OrderDialogProps) => (
  <Dialog title="Order Lab" onClose={onClose}>
    This is not available yet.
  </Dialog>
);
