import { Dialog } from '#ui/dialogs/Dialog';
import type { DischargeSummaryEditorProps } from '../shared/dischargeTypes';

export const DischargeSummaryEditor = ({ onClose }: DischargeSummaryEditorProps) => (
  <Dialog title="The discharge summary" onClose={onClose}>
    The discharge summary is not available yet.
  </Dialog>
);
