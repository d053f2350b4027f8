/*
 * Shows one request beside the inbox: its patient, its turnaround, its details and history, and
 * the next step at the foot. `requestOffers` turns the state of the request into a key, and that
 * key picks the foot. Collecting and closing are left to the parent through callbacks, whereas the
 * review steps run here and get `reload` to refresh the list afterwards.
 */
import { Button, Group, Text } from '@mantine/core';
import { Below } from '#ui/data/Below';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import { Timeline } from '#ui/page/Timeline';
import { identityFacts } from '#ui/people/patientIdentity';
import { ToKnowOfPatient } from '../patients/ToKnowOfPatient';
import { usePersonDetails } from '../patients/usePersonDetails';
import { EdpBadge, labPatientName } from '../shared/requests/LabPatientCell';
import { labPatient } from '../shared/requests/labIdentity';
import { aboutRequest, approveStep, referStep, rejectStep } from '../shared/requests/requestSteps';
import { turnaroundStatus } from '../shared/requests/turnaround';
import { type IncomingRequestRow, requestOffers, requestTimeline } from './inboxRules';
import { StatusPillBadge } from './StatusPillBadge';

interface IncomingRequestPanelProps {
  request: IncomingRequestRow;
  /**
   * Chooses between the review buttons and a sentence that approval is pending. The button for
   * collecting does not depend on it.
   */
  mayReview: boolean;
  onCollect: () => void;
  onClose: () => void;
  /**
   * An object with the method, not the bare function: the inbox hands over its whole register.
   */
  reload: { reload: () => Promise<void> };
}

/**
 * The same for every request, so it is built once, outside the component. The request itself is
 * given to `StatusActions` as `of`.
 */
const review = [rejectStep, approveStep('Accept & Assign'), referStep];

/** One request beside the inbox: whose, what has happened, and what its state allows. */
export function IncomingRequestPanel(props: IncomingRequestPanelProps) {
  const { request, mayReview, onCollect, onClose, reload } = props;
  // Used twice below: for the warnings about the patient, and through `known.details` for the part
  // with the facts and the history.
  const known = usePersonDetails(request.id, request);
  const offers = requestOffers(request);
  const turnaround = turnaroundStatus(request);
  // The keys have to match what `requestOffers` can return; a new answer without a key here would
  // leave the foot empty. 'collect' also covers a refused sample, where only the label changes.
  const foot = {
    nothing: undefined,
    collect: (
      <Button fullWidth onClick={onCollect}>
        {request.isSampleRejected ? 'Recollect Sample' : 'Collect Sample'}
      </Button>
    ),
    review: mayReview ? (
      <StatusActions of={request} actions={review} about={aboutRequest(request)} reload={reload} size="sm" />
    ) : (
      <Text size="sm">Pending approval — a lab scientist or pathologist will review this request.</Text>
    ),
  };
  // Some facts are emptied on purpose: a doctor given as '—', notes that merely repeat the
  // clinical indication, and a reason for refusal where no sample is refused.
  return (
    <SidePanel
      title={labPatientName(request)}
      sub={identityFacts(labPatient(request)).join(' · ')}
      onClose={onClose}
      foot={foot[offers]}
    >
      <Group gap="xs">
        <StatusPillBadge of={request} />
        {request._isExternalOrder && <EdpBadge />}
        <Text size="xs" fw={600} c={turnaround.color} title={`TAT target ${turnaround.targetMin}m`}>
          TAT: {turnaround.label}
        </Text>
      </Group>
      <ToKnowOfPatient of={known} />
      <Below key={request.id} of={[known.details]}>
        <FactList
          facts={[
            ['Tests', <b key="tests">{request.testLabel}</b>, true],
            ['Request', request.rxId],
            ['Requested', request.dateTime],
            ['Requested by', request.doctor === '—' ? '' : request.doctor],
            ['Department', request.department],
            ['Place', [request.ward, request.bedNumber].filter(Boolean).join(' · '), true],
            ['Clinical indication', request.clinicalIndication, true],
            ['Why it was referred here', request.referralReason, true],
            ['Notes', request.notes !== request.clinicalIndication && request.notes, true],
            ['Why the sample was refused', request.isSampleRejected ? request.rejectionReason : '', true],
          ]}
        />
        <Timeline events={requestTimeline(request)} />
      </Below>
    </SidePanel>
  );
}
