/*
 * Decides which steps a job offers to the person looking at it, and what each step does. jobSteps
 * asks the rules in jobRules and picks from the actions defined above it. Cancelling and starting
 * send straight to maintenanceService, while planning and completing open a dialog that gets the
 * order and a way to reload.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { MaintenanceWorkOrder } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import type { Workshop } from '../shared/workshop';
import { CompleteJobDialog } from './CompleteJobDialog';
import { IssueWorkOrderDialog } from './IssueWorkOrderDialog';
import { isActionable, mayStart, mayWorkOn } from './jobRules';

const step = statusActionOf<MaintenanceWorkOrder>();

export const SafetyNote = ({ safety }: { safety: string }) => (
  <Alert color="warning" icon={<IconAlertTriangle size={18} />}>
    <b>Safety:</b> {safety}
  </Alert>
);

const cancel = step({
  label: 'Cancel',
  title: 'Cancel this work order',
  submit: 'Cancel work order',
  tone: 'critical',
  keep: 'Keep it',
  // With Tom and Ana assigned the sentence ends in ", and Tom, Ana is told"; with nobody assigned
  // that part is left out. A contractor isn't mentioned.
  warn: ({ number, assigned }) =>
    `Nobody works on ${number} any more${assigned.length > 0 ? `, and ${assigned.map(({ name }) => name).join(', ')} is told` : ''}.`,
  ask: { reason: { kind: 'reason', label: 'Why' } },
  needsConnection: true,
  send: ({ _id }, { reason }) => maintenanceService.cancelJob(_id, reason),
  done: ({ number }) => `${number} cancelled.`,
});

const plan: StatusAction<MaintenanceWorkOrder> = {
  label: 'Plan',
  dialog: (existing, onClose, reload) => (
    <IssueWorkOrderDialog existing={existing} onClose={onClose} reload={reload} />
  ),
};

/** How a job is begun: whoever does it reads first how to do it safely. */
const start = (safety: string) =>
  step({
    label: 'Start job',
    tone: 'main',
    warn: false,
    ...(safety && { show: () => <SafetyNote safety={safety} />, submit: 'I have read it, start' }),
    send: order => maintenanceService.startJob(order, `Job ${order.number} started`),
    done: ({ number }) => `${number} started.`,
  });

/**
 * The tone is left to the caller, because completing is the main step only when starting isn't on
 * offer.
 */
const complete = (tone?: 'main'): StatusAction<MaintenanceWorkOrder> => ({
  label: 'Complete job',
  tone,
  dialog: (order, onClose, reload) => <CompleteJobDialog order={order} onClose={onClose} reload={reload} />,
});

/** What this person can do with a job now, the usual step last. */
export function jobSteps(
  order: MaintenanceWorkOrder,
  { me, isSupervisor }: Pick<Workshop, 'me' | 'isSupervisor'>,
): StatusAction<MaintenanceWorkOrder>[] {
  const isMine = mayWorkOn(order, { me, isSupervisor });
  // Starting needs both: the right to work on the job, and a job that has not begun and isn't
  // waiting for parts.
  const isNext = isMine && mayStart(order);
  // A supervisor sees Cancel, Plan, Complete job and Start job on an open job that has not begun.
  // Once it has begun, Start job drops out and Complete job becomes the main one. A finished job
  // gives an empty list, since both isActionable and mayWorkOn refuse it.
  return [
    ...(isSupervisor && isActionable(order) ? [cancel, plan] : []),
    ...(isMine ? [complete(isNext ? undefined : 'main')] : []),
    ...(isNext ? [start(order.safety)] : []),
  ];
}
