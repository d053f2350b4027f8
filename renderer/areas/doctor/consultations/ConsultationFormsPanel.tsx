/*
 * Lists the forms linked to a consultation, and puts a single form in place of the list while it
 * is being filled in. Each load of the links is also handed to useCompletion, which ends the
 * request once the links, its status and the user's rights allow it. Saving or signing a form
 * marks its link and reloads the list, so the last signature leads back to that same check.
 * Without links there is no such moment, and WithoutForms offers a button for it instead.
 */
import { Button } from '@mantine/core';
import { useCallback, useRef, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { ClinicalFormPanel } from '#areas/forms/shared/ClinicalFormPanel';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { tellOutcome } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import {
  type ConsultationFormLink,
  type ConsultationRequest,
  consultationRequestsService,
} from '../services/consultationRequestsService';
import { consultationFormStatusOf, consultationStatusOf } from '../vocabulary';
import { ConsultationFormStatus } from './consultationBadges';
import { endsWith, formName, isDone, mayComplete } from './consultationRules';
import './consultations.css';

export interface ConsultationFormsPanelProps {
  consultationId: string;
  patientId: string;
  admissionId?: string;
  /**
   * When it is missing, neither a consultant nor a department is known; isForMe then answers false
   * and the links complete nothing.
   */
  consultation?: Pick<ConsultationRequest, 'status' | 'departmentId' | 'consultantId'>;
  /** A form is open: leaving may lose what is typed in it. */
  onFilling?: (isFilling: boolean) => void;
}

/** Where nobody can tell, it stays open: the next one of the department who looks ends it. */
async function isForMe({ departmentId, consultantId }: Partial<ConsultationRequest>): Promise<boolean> {
  // The named consultant passes without asking the server. An empty consultantId must not count as
  // a match with a user who has no id, hence the first test.
  if (consultantId && consultantId === idOf(getCurrentUser())) return true;
  if (!departmentId) return false;
  // The await belongs inside the try: useCompletion calls this outside its own try and the panel
  // does not wait for it, so a rejected myAccess would otherwise go unhandled.
  try {
    return mayComplete(getCurrentUser(), await departmentWorkspaceService.myAccess(departmentId));
  } catch {
    return false;
  }
}

/**
 * Gives back the callback that the panel runs with each loaded set of links. It tests what is
 * known locally first, then the user's right, and only then sends the completion.
 */
function useCompletion(consultationId: string, request: Partial<ConsultationRequest>) {
  // Taken apart so that the callback depends on plain values. The request object itself may be a
  // new one at each render, which would make a new callback each time.
  const { status, departmentId, consultantId } = request;
  // Out of reach of the server its wish waits on this device: once is enough.
  const asked = useRef('');
  return useCallback(
    async (links: readonly ConsultationFormLink[]) => {
      // The ref holds the id and not a mere flag, so a panel that is given another consultation
      // can still complete that one.
      if (!consultationId || asked.current === consultationId || !endsWith(links, status)) return;
      // Set before the first await. Two loads arriving close together would otherwise both pass
      // the test above and send the completion twice.
      asked.current = consultationId;
      if (!(await isForMe({ departmentId, consultantId }))) {
        // Cleared because nothing was sent: the next load of the links may find that the user has
        // the right by then.
        asked.current = '';
        return;
      }
      // After a success the id stays in asked, so later reloads of the same links do not complete
      // the request again.
      try {
        await tellOutcome(async () => {
          await consultationRequestsService.complete(consultationId);
          return 'Consultation completed — all forms signed off';
        });
      } catch (error) {
        // A failed attempt may be repeated with the next load. A message containing "Cannot
        // transition" is passed over in silence, while other failures are told in a toast.
        asked.current = '';
        const message = apiErrorMessage(error, '');
        if (!message.includes('Cannot transition'))
          Toast.error(`Could not complete consultation: ${message}`);
      }
    },
    [consultationId, status, departmentId, consultantId],
  );
}

/** No last form ends it, so whoever was asked says that it is done. */
function WithoutForms({
  consultationId,
  request,
}: {
  consultationId: string;
  request: Partial<ConsultationRequest>;
}) {
  const { status, departmentId, consultantId } = request;
  const { confirm } = usePrompt();
  // In any other status the right is not even looked up, and the button below stays away.
  const isRunning = ['accepted', 'transferred'].includes(consultationStatusOf(status));
  const mine = useLoaded({
    choice: [consultationId, departmentId, consultantId],
    when: isRunning,
    // The button waits for a plain true: while this is loading, or when the answer is false, only
    // the empty state is seen.
    load: () => isForMe({ departmentId, consultantId }),
  });
  const complete = useAction(() => consultationRequestsService.complete(consultationId), {
    done: 'Consultation completed',
    failed: 'Could not complete consultation',
  });
  // Nothing is sent unless the question is confirmed, since there is no way back from a completed
  // request.
  const ask = async () => {
    const sure = await confirm({
      title: 'Complete this consultation?',
      message: 'It cannot be opened again.',
      confirmLabel: 'Complete',
    });
    if (sure) await complete.run();
  };
  return (
    <>
      <EmptyState title="No department forms linked to this consultation." size="small" />
      <ActionError of={complete} />
      {isRunning && mine.data && (
        <Button variant="default" size="compact-sm" loading={complete.busy} onClick={ask}>
          Complete consultation
        </Button>
      )}
    </>
  );
}

/** The forms that the department wants filled in; with the last one the request ends. */
export function ConsultationFormsPanel(props: ConsultationFormsPanelProps) {
  const { consultationId, patientId, admissionId, consultation, onFilling } = props;
  const [open, setOpen] = useState<ConsultationFormLink>();
  const [isPrinting, setPrinting] = useState(false);
  const user = getCurrentUser();
  // The id is looked for under four names, in this order, because the session's user may carry it
  // under different ones.
  const userId = asText(firstOf(user?.id, user?._id, user?.userId, user?.staffId));
  const complete = useCompletion(consultationId, consultation ?? {});
  const links = useLoaded({
    choice: [consultationId],
    load: async signal => {
      const rows = await consultationRequestsService.getFormLinks(consultationId, signal);
      // Not awaited, so the list appears without waiting for the completion. It sits in the loader
      // so that reloads and announced changes run the check as well as the first load.
      void complete(rows);
      return rows;
    },
    changes: ['consultation-requests', 'consultation-forms'],
  });

  const print = (link: ConsultationFormLink) =>
    clinicalFormsService.openPrintable(asText(link.formCode).toUpperCase(), { patientId, admissionId });
  // A refusal comes back as ok: false with an error text, not as an exception, so the result has
  // to be read.
  const printOne = async (link: ConsultationFormLink) => {
    const { ok, error } = await print(link);
    if (!ok) Toast.error(error || 'Could not open PDF');
  };
  const printAll = async (rows: readonly ConsultationFormLink[]) => {
    setPrinting(true);
    // Rows without a form code are left out, as there is nothing to ask a PDF for.
    const completed = rows.filter(each => each.formCode && isDone(each));
    let count = 0;
    // One after the other, with a rejection turned into ok: false, so one failure does not stop
    // the rest. Of three completed forms whose second fails, the user gets one error naming that
    // form and then "Opened 2 form PDFs".
    for (const link of completed) {
      const { ok, error } = await print(link).catch(failure => ({
        ok: false,
        error: apiErrorMessage(failure),
      }));
      if (ok) count += 1;
      else Toast.error(`Could not print ${formName(link)}: ${error ?? ''}`);
    }
    setPrinting(false);
    // A count of zero has two meanings: completed forms of which none opened is an error, no
    // completed form at all is only a notice.
    if (count > 0) Toast.success(`Opened ${count} form PDF${count > 1 ? 's' : ''}`);
    else if (completed.length > 0) Toast.error('Failed to print forms');
    else Toast.info('No completed forms to print');
  };

  // The holder is told in the same step, so that its way out asks about unsaved typing from now
  // on. The log entry is not waited for.
  const start = (link: ConsultationFormLink) => {
    setOpen(link);
    onFilling?.(true);
    void activityLogService.log({
      action: 'VIEW',
      module: 'consultation',
      page: 'consultationForms',
      resourceType: 'clinical-form',
      resourceId: asText(link.formCode),
    });
  };
  const mark = async (link: ConsultationFormLink, status: string) => {
    try {
      await consultationRequestsService.updateFormLink(consultationId, idOf(link), { status });
    } catch {
      // The form itself is saved; its mark follows with the next save.
      return;
    }
    // The reload runs the loader again and with it the completion check; this is how signing the
    // last form can end the request. It is skipped when the mark could not be stored.
    await links.reload();
  };

  if (open) {
    return (
      <>
        <Button
          variant="subtle"
          size="compact-sm"
          mb="sm"
          onClick={async () => {
            // A no leaves the form open with its typing. Only after a yes is the holder told that
            // nothing is being filled in, and the links are loaded anew for marks set meanwhile.
            if (!(await mayLeave())) return;
            setOpen(undefined);
            onFilling?.(false);
            void links.reload();
          }}
        >
          Back to Forms
        </Button>
        <ClinicalFormPanel
          formCode={asText(open.formCode).toUpperCase()}
          patientId={patientId}
          admissionId={admissionId}
          currentUserId={userId}
          onSave={() => void mark(open, 'in_progress')}
          onSign={() => void mark(open, 'completed')}
        />
      </>
    );
  }
  return (
    <Loaded
      from={links}
      failed="The department's forms could not be loaded."
      empty={<WithoutForms consultationId={consultationId} request={consultation ?? {}} />}
    >
      {rows => (
        <section aria-label="Required Department Forms">
          <div className="cr-row cr-head">
            <h3>Required Department Forms</h3>
            {rows.some(isDone) && (
              <Button
                variant="default"
                size="compact-sm"
                disabled={isPrinting}
                onClick={() => void printAll(rows)}
              >
                {isPrinting ? 'Printing...' : 'Print All'}
              </Button>
            )}
          </div>
          <ul className="cr-list">
            {rows.map(link => {
              // Only the wording of the button depends on this: "signed" views, "not_started"
              // starts and whatever else there is continues. Whether a PDF is offered is decided
              // by isDone.
              const status = consultationFormStatusOf(link.status);
              return (
                <li key={idOf(link)}>
                  <div className="cr-row">
                    <b>
                      {formName(link)}
                      {link.required && '*'}
                    </b>
                    <ConsultationFormStatus of={link.status} />
                  </div>
                  {link.assignedToName && <p>Assigned to: {link.assignedToName}</p>}
                  <div className="cr-row">
                    <Button variant="default" size="compact-sm" onClick={() => start(link)}>
                      {status === 'signed'
                        ? 'View Form'
                        : status === 'not_started'
                          ? 'Start Form'
                          : 'Continue Filling'}
                    </Button>
                    {isDone(link) && (
                      <Button variant="subtle" size="compact-sm" onClick={() => void printOne(link)}>
                        View PDF
                      </Button>
                    )}
                  </div>
                </li>
              );
            })}
          </ul>
        </section>
      )}
    </Loaded>
  );
}
