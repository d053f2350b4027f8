import { Dialog } from '#ui/dialogs/Dialog';
import type { OrderDialogProps } from '../../shared/orderTypes';

export const ImagingOrderModal = ({ onClose }: OrderDialogProps) => (
  <Dialog title="Order Imaging" onClose={onClose}>
    This is not available yet.
  </Dialog>
);
