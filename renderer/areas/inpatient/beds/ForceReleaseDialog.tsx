/*
 * Describes three confirmations that free a bed and shows the fitting one in a StatusDialog. Each
 * action holds its own wording, the call that carries it out and the message afterwards; the two
 * forced ones share most of this through `common`.
 */
import { StatusDialog } from '#ui/dialogs/StatusDialog';
import { type AskingAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { Bed } from '../services/bedManagementService';
import { takeBackPlacement } from '../services/waitingPlacements';
import { DISCHARGE_OUTCOMES } from '../vocabulary';
import { forceReleaseBed } from './forceReleaseBed';

/**
 * An empty name falls back to the general words too, because of `||`.
 */
const who = ({ patientName }: Bed) => patientName || 'the patient';
const bedAction = statusActionOf<Bed>();

const common = {
  label: 'Force release',
  tone: 'critical',
  keep: 'Keep as it is',
  needsConnection: true,
  done: (bed: Bed, state: unknown) => `Bed ${bed.bedNumber}: ${state}`,
} as const;

const forceDischarge = bedAction({
  ...common,
  // Somebody is still named on the bed, so their stay ends with it. That is why this action asks
  // for an outcome, which is sent along.
  warn: bed =>
    `${who(bed)} is discharged and the bed emptied, although no hold on it is known. Make sure that nobody lies there. Whoever goes to another ward stays admitted, and waits for a bed.`,
  ask: { outcome: { kind: 'choice', label: 'How did the stay end?', options: DISCHARGE_OUTCOMES } },
  send: (bed, { outcome }) => forceReleaseBed(bed, outcome),
});

const forceRelease = bedAction({
  ...common,
  warn: () => 'The bed is emptied, although no hold on it is known. Make sure that nobody lies there.',
  // Nobody is named on the bed, so there is no stay whose outcome could be asked for.
  send: bed => forceReleaseBed(bed, ''),
});

const takeBack = bedAction({
  label: 'Take back',
  title: 'Take back what was not sent yet?',
  tone: 'critical',
  keep: 'Keep it',
  warn: bed => `Nobody but this device knows yet that ${who(bed)} gets this bed. It will not be sent.`,
  send: bed => takeBackPlacement(bed.waitingKey ?? ''),
  done: bed => `Bed ${bed.bedNumber} is free again`,
});

interface ForceReleaseDialogProps {
  name: 'forceRelease' | 'takeBack';
  bed: Bed;
  reload: () => Promise<void>;
  onClose: () => void;
}

function actionFor(name: ForceReleaseDialogProps['name'], { patientId }: Bed) {
  // Has to be tested first. A bed given away only on this device can carry a patientId as well,
  // and would otherwise be discharged by force. For 'forceRelease', a bed with a patientId gets
  // forceDischarge and one without gets forceRelease.
  if (name === 'takeBack') return takeBack;
  return patientId ? forceDischarge : forceRelease;
}

/** Frees a bed whose patient has no hold on it, or one that only this device has given away. */
export const ForceReleaseDialog = ({ name, bed, reload, onClose }: ForceReleaseDialogProps) => (
  <StatusDialog
    action={actionFor(name, bed) as AskingAction<Bed>}
    record={bed}
    about={[bed.patientName, `Bed ${bed.bedNumber}`, bed.wardName].filter(Boolean).join(' · ')}
    reload={{ reload }}
    onClose={onClose}
  />
);
