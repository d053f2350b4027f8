import { Dialog } from '#ui/dialogs/Dialog';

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

export interface EmergencyRegistrationModalProps {
  onClose: () => void;
  onRegistered: () => void;
}

export const EmergencyRegistrationModal = ({ onClose }: EmergencyRegistrationModalProps) => (
  <Later what="Emergency registration" onClose={onClose} />
);
