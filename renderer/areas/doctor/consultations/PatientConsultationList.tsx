/*
 * Shows the consultation requests of one patient and lets an entitled user cancel those that are
 * still open. The rows come from a load tied to the patient's id; cancelling goes through a
 * confirmation to an action that names this load as the one to repeat, so the list catches up with
 * the server. A failed load is reported in place of the rows, a failed cancellation above them.
 */
import { Button } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '../services/consultationRequestsService';
import { consultationStatusOf } from '../vocabulary';
import { ConsultationStatus, ConsultationUrgency } from './consultationBadges';
import { mayCancel, specialtyOf } from './consultationRules';
import './consultations.css';

export interface PatientConsultationListProps {
  patientId: string;
  /**
   * Gets the request as it was loaded; opening the detail is left to the parent.
   */
  onViewDetail: (request: ConsultationRequest) => void;
}

/**
 * Compared with the raw status in lower case, so entries here must be lower case too.
 * "UNDER_REVIEW" matches, an empty status counts as pending, and "in_consultation" does not match.
 */
const CANCELLABLE = ['pending', 'under_review'];
/** A state that nobody here knows reads as pending, but who knows what cancelling would undo. */
const canCancel = ({ status }: ConsultationRequest) =>
  CANCELLABLE.includes(asText(status).toLowerCase() || 'pending');
/**
 * Compared with the status that consultationStatusOf returns, not with the raw one. The row also
 * needs a consultantName before it shows the line.
 */
const HAS_CONSULTANT = ['accepted', 'completed', 'transferred'];

/** Opinions of other departments on one patient, asked for and given. */
export function PatientConsultationList({ patientId, onViewDetail }: PatientConsultationListProps) {
  const { confirm } = usePrompt();
  const requests = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    // The signal is passed on so that a load nobody waits for any more can be aborted.
    load: signal => consultationRequestsService.getByPatient(patientId, undefined, signal),
    changes: ['consultation-requests'],
  });
  // One action serves all rows: while it is busy every cancel button is disabled, and the id in
  // its argument tells which row reads "Cancelling...".
  const cancel = useAction(({ id }: { id: string }) => consultationRequestsService.cancel(id), {
    reload: requests,
    done: 'Consultation request cancelled',
    failed: 'Failed to cancel request',
  });
  const askToCancel = async (request: ConsultationRequest) => {
    const sure = await confirm({
      title: 'Cancel this consultation request?',
      message: `${request.departmentName || 'The department'} will no longer see it.`,
      confirmLabel: 'Cancel request',
      cancelLabel: 'Keep request',
      danger: true,
    });
    // The id must come from idOf, as the row's button compares the running id with idOf(request).
    if (sure) await cancel.run({ id: idOf(request) });
  };
  return (
    <>
      <ActionError of={cancel} mb="sm" />
      <Loaded
        from={requests}
        failed="The consultation requests could not be loaded."
        empty="No consultation requests for this patient."
      >
        {rows => (
          <ul className="cr-list" aria-label="Consultation requests">
            {rows.map(request => {
              // This reading is for display only. An unknown state shows as pending here, while
              // canCancel looks at the raw status and offers no button.
              const status = consultationStatusOf(request.status);
              // The spread comes last, so a name in the department record wins over
              // departmentName; without such a record the name alone is looked up.
              const specialty = specialtyOf({ name: request.departmentName, ...request.department });
              return (
                <li key={idOf(request)} data-status={status}>
                  <div className="cr-row">
                    <b>{request.departmentName || 'Department'} Consultation</b>
                    {specialty && <Tag>{specialty}</Tag>}
                    <ConsultationStatus of={request.status} />
                    <SyncPendingBadge item={request} />
                    <time>{formatDay(request.createdAt, 'short', '--')}</time>
                  </div>
                  <p>{request.provisionalDiagnosis || '--'}</p>
                  <div className="cr-row">
                    Urgency: <ConsultationUrgency of={request.urgency} />
                    {request.consultationNumber}
                  </div>
                  {HAS_CONSULTANT.includes(status) && request.consultantName && (
                    <p>Consultant: {request.consultantName}</p>
                  )}
                  {status === 'declined' && request.declineReason && <p>Reason: {request.declineReason}</p>}
                  <div className="cr-row">
                    <Button variant="default" size="compact-sm" onClick={() => onViewDetail(request)}>
                      View Details
                    </Button>
                    {canCancel(request) && mayCancel(getCurrentUser()) && (
                      <Button
                        variant="subtle"
                        color="red"
                        size="compact-sm"
                        disabled={cancel.busy}
                        onClick={() => askToCancel(request)}
                      >
                        {cancel.running?.[0].id === idOf(request) ? 'Cancelling...' : 'Cancel Request'}
                      </Button>
                    )}
                  </div>
                </li>
              );
            })}
          </ul>
        )}
      </Loaded>
    </>
  );
}
