import { Select, Text, Textarea } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import type { ActionOptions } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import { type LabOrder, orderedTestNames } from '../../services/labOrder';
import { labRequestsService } from '../../services/labRequestsService';
import { labPatient, labPatientInWords } from './labIdentity';
import { worded } from './worded';

/** A request in a list; orders of outside providers have a decision of their own. */
export type ListedRequest = LabOrder & { id: string; _isExternalOrder?: boolean };

const whoseRequest = (request: LabOrder): string => patientName(labPatient(request));

export const aboutRequest = (request: LabOrder): string =>
  [labPatientInWords(request), orderedTestNames(request).join(', ')].filter(Boolean).join(' · ');

const step = statusActionOf<ListedRequest>();

/** What others have decided since the list was read; a death cancels what nobody has begun. */
function endedMeanwhile(request: ListedRequest): string | undefined {
  if (request.status === 'cancelled')
    return `${request.patient.isDeceased ? `${whoseRequest(request)} has died. ` : ''}This request was cancelled.`;
  return request.status === 'rejected' ? 'This request was rejected already.' : undefined;
}

/** "Accept & Assign" in the inbox, "Approve" on the home view. */
export const approveStep = (label: string): StatusAction<ListedRequest> =>
  step({
    label,
    tone: 'main',
    warn: false,
    show: () => <Text size="sm">The laboratory takes this request on, and a sample can be collected.</Text>,
    blocked: endedMeanwhile,
    submit: 'Approve request',
    send: ({ id, _isExternalOrder }) =>
      worded(
        'Failed to approve request',
        _isExternalOrder ? labRequestsService.approveExternalOrder(id) : labRequestsService.approve(id),
      ),
    done: request => `Request approved for ${whoseRequest(request)}`,
  });

export const rejectStep: StatusAction<ListedRequest> = step({
  label: 'Reject',
  tone: 'critical',
  warn: () =>
    'The tests will not be done, and nobody can take this back. Whoever ordered them sees that the request was rejected; call them if they have to order something else.',
  blocked: endedMeanwhile,
  submit: 'Reject request',
  keep: 'Keep request',
  send: ({ id }) => worded('Failed to reject request', labRequestsService.reject(id)),
  done: request => `Request of ${whoseRequest(request)} rejected`,
});

interface ReferOutDialogProps {
  request: ListedRequest;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/** Hands a request to another laboratory. */
function ReferOutDialog({ request, reload, onClose }: ReferOutDialogProps) {
  const targets = useLoaded({ load: signal => labRequestsService.getReferralTargets(signal) });
  const draft = useDraft({
    first: { target: '', reason: '' },
    check: ({ target }) => ({ target: target ? undefined : 'Select a laboratory to refer to.' }),
    save: ({ target, reason }) =>
      labRequestsService.referOut(request.id, {
        targetLaboratoryId: target,
        ...(reason.trim() && { reason: reason.trim() }),
      }),
    failed: 'Failed to refer the request. Please try again.',
    done: `Request of ${whoseRequest(request)} referred`,
    reload,
    onDone: onClose,
  });
  const laboratories = (targets.data ?? []).map(each => ({ value: idOf(each), label: asText(each.name) }));
  return (
    <FormDialog
      title="Refer Out"
      sub={aboutRequest(request)}
      draft={draft}
      submit="Refer request"
      onClose={onClose}
    >
      {targets.error !== null && targets.data === undefined && (
        <LoadFailed
          error={targets.error}
          what="The other laboratories could not be loaded."
          onRetry={targets.reload}
        />
      )}
      <Select
        label="Laboratory"
        withAsterisk
        searchable
        placeholder={targets.loading ? 'Loading…' : 'Choose a laboratory'}
        data={laboratories}
        mb="sm"
        {...draft.field('target')}
      />
      <Textarea label="Reason" rows={2} placeholder="Optional" {...draft.field('reason')} />
    </FormDialog>
  );
}

export const referStep: StatusAction<ListedRequest> = {
  label: 'Refer Out',
  dialog: (request, onClose, reload) => (
    <ReferOutDialog request={request} onClose={onClose} reload={reload} />
  ),
};
