/*
 * Defines what can be done with a sample besides entering results: edit, reject and delete. Each
 * step pairs a condition on the row with the request it sends, and the conditions come largely
 * from the shared sample rules, so a step is offered only in states those rules allow. Rejecting
 * keeps the request alive for another sample, while deleting removes the sample alone. Editing
 * opens a form that compares its draft with the server's present values.
 */
import { Select, Textarea } from '@mantine/core';
import { inOtherWords } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import type { ActionOptions } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { labRequestsService } from '../services/labRequestsService';
import { labOrFacility } from '../services/labScope';
import { labPatientName } from '../shared/requests/LabPatientCell';
import { labPatientInWords } from '../shared/requests/labIdentity';
import { LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import { SPECIMEN_CONDITIONS } from '../shared/samples/specimenChoices';
import { canBeRejected, isCompleted, type SampleRow, takesCorrection, takesResults } from './sampleRules';

export const aboutSample = ({ whose, testLabel, barcode }: SampleRow): string =>
  [labPatientInWords(whose), testLabel, barcode].filter(Boolean).join(' · ');

const step = statusActionOf<SampleRow>();

const rejectStep = step({
  label: 'Reject',
  tone: 'critical',
  when: canBeRejected,
  title: 'Reject specimen for recollection',
  // Rejection is offered both before and after results are complete; only in the second case are
  // findings lost, so the warning has to say so.
  warn: row =>
    takesCorrection(row)
      ? 'What was found in this sample is taken back, and another one has to be taken from the patient.'
      : 'This sample is given up, and another one has to be taken from the patient.',
  ask: {
    condition: {
      kind: 'choice',
      label: 'Condition',
      first: 'hemolyzed',
      options: SPECIMEN_CONDITIONS.options,
    },
    reason: { kind: 'note', label: 'Reason' },
  },
  submit: 'Reject specimen',
  keep: 'Keep specimen',
  // A sample that names no request has an empty requestId, and its own id is used instead. The
  // reason is left out of the body when it is empty, while the condition is always sent.
  send: async ({ requestId, id, whose }, { condition, reason }) => {
    const request = requestId || id;
    if (!request) throw new Error('Cannot determine request ID for this sample.');
    try {
      return await labRequestsService.rejectSpecimen(
        request,
        { condition, ...(reason && { reason }) },
        whose,
      );
    } catch (failure) {
      throw inOtherWords(failure, apiErrorMessage(failure, 'Failed to reject specimen. Please try again.'));
    }
  },
  done: ({ whose }) => `Specimen of ${labPatientName(whose)} rejected. It waits for another sample.`,
});

/**
 * Both the row's status and requestStatus are tested because they can differ: results waiting on
 * this device set the first to completed and leave the second as it was. Waiting and unsent rows
 * are excluded since the server has no sample of theirs to delete.
 */
const deleteStep = step({
  label: 'Delete',
  tone: 'critical',
  // What was found in it would be lost with it.
  when: row =>
    !row.isWaiting &&
    !row.isUnsent &&
    !isCompleted(row) &&
    !['in_progress', 'completed'].includes(row.requestStatus) &&
    !row.requestDispatchedAt,
  title: 'Delete this sample?',
  warn: () => 'The sample leaves the list for good. To have it taken again, reject it instead.',
  submit: 'Delete sample',
  keep: 'Keep sample',
  send: ({ id }) => labRequestsService.deleteSample(id),
  done: 'Sample deleted',
});

interface EditSampleDialogProps {
  sample: SampleRow;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

function EditSampleDialog({ sample, reload, onClose }: EditSampleDialogProps) {
  // These are the values the form starts from; both the comparison with the server and the choice
  // of fields to send refer back to them.
  const first = { priority: priorityOf(sample) as string, notes: sample.notes };
  const draft = useDraft({
    first,
    // Nobody's notes take the place of a colleague's unseen.
    meanwhile: {
      read: async () => {
        const { rows } = await labRequestsService.getSamples({ limit: 500, ...labOrFacility() });
        const now = rows.find(({ _id }) => _id === sample.id);
        // If the sample is not among the rows read, at most 500, the starting values are returned,
        // so no change by a colleague is reported.
        return now ? { priority: priorityOf(now.order) as string, notes: now.notes } : first;
      },
      parts: [
        { label: 'Urgency', fields: ['priority'] },
        { label: 'Notes', fields: ['notes'] },
      ],
      onlyClashes: true,
    },
    // Only fields that differ are sent, so a change of notes alone leaves the urgency untouched on
    // the server. Because the values are compared rather than tested for being filled, notes that
    // were cleared are sent too, as an empty text.
    save: ({ priority, notes }, before = first) =>
      labRequestsService.updateSample(sample.id, {
        ...(priority !== before.priority && { priority }),
        ...(notes !== before.notes && { notes }),
      }),
    done: 'Sample changed',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Edit sample"
      sub={aboutSample(sample)}
      draft={draft}
      submit="Save changes"
      onClose={onClose}
    >
      <Select
        label="Urgency"
        allowDeselect={false}
        data={LAB_PRIORITIES.options}
        mb="sm"
        {...draft.field('priority')}
      />
      <Textarea label="Notes" rows={3} {...draft.field('notes')} />
    </FormDialog>
  );
}

/**
 * takesResults leaves out completed, cancelled and rejected samples, as well as those not yet
 * taken or not yet sent.
 */
const editStep: StatusAction<SampleRow> = {
  label: 'Edit',
  when: takesResults,
  dialog: (sample, onClose, reload) => <EditSampleDialog sample={sample} onClose={onClose} reload={reload} />,
};

/** What else can be done with a sample, beside entering its results. */
export const sampleSteps: readonly StatusAction<SampleRow>[] = [editStep, rejectStep, deleteStep];
