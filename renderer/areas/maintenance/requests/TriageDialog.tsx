/*
 * Sets priority and trade of a request and, where it is still open, who inspects it and when. The
 * same dialog serves the first triage and later changes: the stage and the unfinished inspection
 * decide the wording, the fields, the check and what is sent. These four have to agree, so they
 * all go by the same two flags.
 */
import { Alert, Select } from '@mantine/core';
import type { ActionOptions } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { toOptions, withKept } from '../shared/choices';
import { PriorityAndTrade } from '../shared/PriorityAndTrade';
import { fromDateTimeLocal, toDateTimeLocal } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { isFinished } from '../vocabulary';

interface TriageDialogProps {
  request: MaintenanceRequest;
  /**
   * Handed on to the draft untouched, for callers that show the request and want it fresh after
   * saving.
   */
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/** How urgent it is, for which trade, and who looks at it first. */
export function TriageDialog({ request, reload, onClose }: TriageDialogProps) {
  const { workers } = useWorkshop();
  // The last inspection in the list that is not finished. Finished ones are passed over, so a
  // request whose inspections are all done has none here and the inspector is no longer asked for.
  const open = request.inspections.findLast(({ status }) => !isFinished(status));
  const isNew = request.stage === 'request';
  // Once somebody has looked, only priority and trade are still to be decided.
  const asksWho = isNew || open !== undefined;
  // Starts from what is already decided, so saving without a change sends the same inspector
  // again. Missing values become empty strings, which the fields can hold.
  const draft = useDraft({
    first: {
      priority: request.priority,
      trade: request.trade,
      inspectorId: open?.inspectorId ?? '',
      plannedAt: open?.plannedAt ? toDateTimeLocal(open.plannedAt) : '',
    },
    // The inspector is required only while the field is shown. Otherwise the error would belong to
    // a hidden field and nobody could save. The time may stay empty.
    check: ({ inspectorId }) => (asksWho && !inspectorId ? { inspectorId: 'Who looks at it?' } : {}),
    // Without the question the two keys are left out altogether rather than sent empty, so a
    // change of priority says nothing about an inspection. An empty trade is sent as null.
    save: ({ priority, trade, inspectorId, plannedAt }) =>
      maintenanceService.triage(request, {
        priority,
        trade: trade || null,
        ...(asksWho && { inspectorId, plannedAt: fromDateTimeLocal(plannedAt) }),
      }),
    done: isNew ? `${request.number} is with its inspector.` : `${request.number} changed.`,
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={isNew ? 'Triage' : 'Change priority'}
      sub={`${request.number} · ${request.location} · ${request.description}`}
      draft={draft}
      submit={isNew ? 'Send somebody to look' : 'Save'}
      onClose={onClose}
    >
      <div className="mt-form">
        <PriorityAndTrade draft={draft} known={request.trade} />
        {asksWho && workers.length === 0 && (
          <Alert color="warning">No Maintenance staff yet. Add them in Staff Management.</Alert>
        )}
        {asksWho && (
          <div className="mt-row">
            <Select
              label="Who inspects"
              withAsterisk
              placeholder="Choose"
              data={toOptions(
                withKept(workers, open && [{ _id: open.inspectorId, name: open.inspectorName }]),
              )}
              {...draft.field('inspectorId')}
            />
            <DateTimeInput
              label="When"
              max=""
              description="As soon as they can when left empty"
              inputWrapperOrder={['label', 'input', 'description', 'error']}
              {...draft.field('plannedAt')}
            />
          </div>
        )}
      </div>
    </FormDialog>
  );
}
