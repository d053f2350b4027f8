/*
 * Builds the actions offered to a supervisor on a maintenance request, chosen by its stage and by
 * the orders and purchases it already has. Cancelling, triage and recording an answer need nothing
 * but the request, so they are defined outside requestSteps. Issuing and buying are built on each
 * call, because they close over onOpen and the request's own stage or inspections. Building the
 * list sends nothing: the work sits in each action's send or dialog.
 */
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { OpenEntry } from '../dialogs';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import type { Workshop } from '../shared/workshop';
import { TriageDialog } from './TriageDialog';

const step = statusActionOf<MaintenanceRequest>();

const triage = (label: string, tone?: 'main'): StatusAction<MaintenanceRequest> => ({
  label,
  tone,
  dialog: (request, onClose, reload) => <TriageDialog request={request} onClose={onClose} reload={reload} />,
});

const cancel = step({
  label: 'Cancel request',
  tone: 'critical',
  keep: 'Keep it',
  // An empty name makes the && yield that empty name, so the sentence ends after "any more"; with
  // "Ana" it goes on ", and Ana is told".
  warn: ({ requestedByName, number }) =>
    `Nobody looks after ${number} any more${requestedByName && `, and ${requestedByName} is told`}.`,
  ask: { reason: { kind: 'reason' } },
  needsConnection: true,
  send: ({ _id }, { reason }) => maintenanceService.cancelRequest(_id, reason),
  done: ({ number }) => `${number} cancelled.`,
});

/** Whoever phoned can't answer in Velto: the workshop asks them, and says what they said. */
const recordAnswer = step({
  label: 'Record the answer',
  tone: 'main',
  warn: false,
  ask: {
    fixed: {
      kind: 'choice',
      label: 'Is it fixed?',
      options: [
        { value: 'yes', label: 'Yes, fixed' },
        { value: 'no', label: 'No, still a problem' },
      ],
    },
    note: { kind: 'note', label: 'What is still wrong', required: true, when: { fixed: 'no' } },
  },
  // The note goes along only with "no"; whatever was typed before switching to "yes" is dropped.
  send: (request, { fixed, note }) =>
    maintenanceService.confirm(
      request,
      fixed === 'yes' ? { fixed: true } : { fixed: false, note },
      `Confirmation for ${request.number}`,
    ),
  done: 'The answer is recorded.',
});

/** What the supervisor can do with a request now, the usual step last. */
export function requestSteps(
  { stage, orders, inspections, procurements, savedHere, requestedBy }: MaintenanceRequest,
  { isSupervisor, workers }: Pick<Workshop, 'isSupervisor' | 'workers'>,
  onOpen: OpenEntry,
): StatusAction<MaintenanceRequest>[] {
  if (!isSupervisor || savedHere) return [];
  const issue = step({
    label: 'Issue work order',
    tone: stage === 'work_order' ? 'main' : undefined,
    warn: false,
    // Nothing goes to the server here: the step opens the issue entry, so there is no success to
    // report and done stays empty.
    send: async ({ _id }) => onOpen({ kind: 'issue', requestId: _id }),
    done: '',
  });
  // Any status other than cancelled or completed counts as a live order, and a live order takes
  // both cancelling and issuing off the list.
  const hasOrder = orders.some(({ status }) => !['cancelled', 'completed'].includes(status));
  const isBought = procurements.some(({ status }) => ['ordered', 'part_received'].includes(status));
  const buy = step({
    label: 'Buy parts',
    warn: false,
    done: '',
    send: async ({ _id }) => {
      // The last completed inspection in list order; with none, the purchase is raised without an
      // inspection id.
      const inspection = inspections.findLast(({ status }) => status === 'completed');
      onOpen({ kind: 'raise', requestId: _id, inspectionId: inspection?._id });
    },
  });
  if (stage === 'request') return [cancel, issue, triage('Triage', 'main')];
  if (stage === 'inspection') return [cancel, triage('Change priority'), issue];
  // With a live order, only "Change priority" is left here.
  if (stage === 'procurement')
    return [
      ...(hasOrder || isBought ? [] : [cancel]),
      triage('Change priority'),
      ...(hasOrder ? [] : [issue]),
    ];
  if (stage === 'work_order')
    return [...(hasOrder ? [] : [cancel]), triage('Change priority'), buy, ...(hasOrder ? [] : [issue])];
  // Whoever asked in Velto answers there: the workshop does not confirm its own repair.
  const isOurs = !requestedBy || workers.some(({ _id }) => _id === requestedBy);
  return stage === 'completion' && isOurs ? [recordAnswer] : [];
}
