import { Dialog } from '#ui/dialogs/Dialog';
import type { DirectoryRow } from './directoryRow';

// What the patients page opens of other subsystems. Each stands in until its subsystem brings its own: then
// the import there takes its place here, and nothing else changes.

interface LaterProps {
  what: string;
  onClose: () => void;
}

const Later = ({ what, onClose }: LaterProps) => (
  <Dialog title={what} onClose={onClose}>
    {what} is not available yet.
  </Dialog>
);

export interface AdmitTransferModalProps {
  patient: DirectoryRow;
  /** How the patient comes into a ward; without it an inpatient moves to another bed. */
  mode?: 'ed-to-ipd' | 'opd-to-ipd';
  onClose: () => void;
  onDone: () => void;
}

export const AdmitTransferModal = ({ mode, onClose }: AdmitTransferModalProps) => (
  <Later what={mode ? 'Admission to a ward' : 'Transfer to another bed'} onClose={onClose} />
);

export interface EmergencyRegistrationModalProps {
  onClose: () => void;
  onRegistered: () => void;
}

export const EmergencyRegistrationModal = ({ onClose }: EmergencyRegistrationModalProps) => (
  <Later what="Emergency registration" onClose={onClose} />
);
