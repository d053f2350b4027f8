import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderDialogProps } from '../../shared/orderTypes';

export const DiagnosticsOrderModal = ({ onClose }: OrderDialogProps) => (
  <Dialog title="Order Diagnostics" onClose={onClose}>
    This is not available yet.
  </Dialog>
);
