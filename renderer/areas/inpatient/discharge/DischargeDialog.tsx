import { Dialog } from '#ui/dialogs/Dialog';
import type { DischargeDialogProps } from '../shared/dischargeTypes';

export const DischargeDialog = ({ onClose }: DischargeDialogProps) => (
  <Dialog title="The discharge" onClose={onClose}>
    The discharge is not available yet.
  </Dialog>
);
