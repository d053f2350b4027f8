/*
 * Shows one request to publish a clinical form, its changes and placements next to a preview, with
 * the buttons to approve, reject or withdraw it. The outer component loads the review and passes
 * down both the data and the loader; the inner one works out from the data who may act and what
 * stands in the way. Both actions are given that loader, so what the page shows after a decision
 * is loaded anew and not patched by hand.
 */
import { Button, Textarea } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { formatDateTime } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { FactList } from '#ui/page/FactList';
import { DischargeWarning, PlaceList, RetiredNote } from '../editor/publish/Consequences';
import { FormChangeList } from '../editor/publish/FormChangeList';
import { customFormsService } from '../services/customFormsService';
import { changedScales } from '../services/draftChanges';
import { isError } from '../services/draftCheck';
import { type FormApprovalReview, type FormBuilderMeta, pointLabel } from '../services/formBuilding';
import type { ClinicalFormDefinition } from '../services/formDefinition';
import { CustomFormRenderer } from '../shared/CustomFormRenderer';
import { flagText, versionText } from './approvalWords';
import './approval.css';

const approvalStatus = vocabulary({
  pending: ['Waiting', 'warning'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  withdrawn: ['Withdrawn', 'neutral'],
});

interface ApprovalReviewPageProps {
  approvalId: string;
  meta: FormBuilderMeta;
  onBack: () => void;
  onOpenForm: (formId: string) => void;
}

/** A form that somebody asked to publish, as it would go live. */
export function ApprovalReviewPage(props: ApprovalReviewPageProps) {
  const { approvalId, onBack } = props;
  // Repeated every 45 seconds, so a decision made elsewhere, or a draft that has since been
  // edited, turns up while the page stays open.
  const review = useLoaded({
    choice: [approvalId],
    load: () => customFormsService.approval(approvalId),
    every: 45_000,
  });
  // The way back stands outside `Loaded`, so it can be used while the request is still loading or
  // could not be loaded.
  return (
    <div className="fa-page">
      <Button
        variant="subtle"
        size="compact-sm"
        leftSection={<IconArrowLeft size={15} />}
        onClick={onBack}
        mb="xs"
      >
        Back to forms
      </Button>
      <Loaded from={review} failed="The request could not be loaded.">
        {data => <Review {...props} review={data} reload={review} />}
      </Loaded>
    </div>
  );
}

interface ReviewProps extends ApprovalReviewPageProps {
  review: FormApprovalReview;
  /**
   * The whole loader is passed in, but only its `reload` is asked for, which is what the actions
   * need.
   */
  reload: { reload: () => Promise<void> };
}

/** What comes from a standard block can't be changed, and shows it. */
const withLocks = (definition: ClinicalFormDefinition): ClinicalFormDefinition => ({
  ...definition,
  sections: definition.sections.map(section =>
    section.key.startsWith('std_') ? { ...section, locked: true } : section,
  ),
});

/**
 * Two facts decide what can be done: whether the request is pending, and whether the reader may
 * decide it. Pending with that right gives the comment and both decisions, pending without it
 * gives a waiting note and Withdraw, and a settled request gives neither.
 */
function Review({ approvalId, meta, onOpenForm, review, reload }: ReviewProps) {
  const { approval, form, diff, lint, draft, liveFields, livePlacements } = review;
  const [comment, setComment] = useState('');
  const isPending = approval.status === 'pending';
  // Once the request is settled the comment field is gone, so text left in the state must not hold
  // anybody back. Spaces alone count as nothing written.
  useUnsaved(isPending && comment.trim() !== '');
  const isForAdmins = approval.routedTo === 'facility_admin';
  // A super admin decides every request, the 'Admin' role only those routed to `facility_admin`.
  // An Admin who opens one routed elsewhere therefore reads that it waits for the Super Admin.
  const mayDecide = meta.you.isSuperAdmin || (isForAdmins && meta.you.roles.includes('Admin'));
  // A single error disables Approve; Reject stays open, so a broken draft can still be sent back.
  // Issues that are not errors are not shown here.
  const faults = lint.issues.filter(isError);
  // `withLocks` builds a new definition, in which a section keyed `std_vitals`, for example, is
  // locked. Without the memo every keystroke in the comment would hand the renderer a new object.
  const definition = useMemo(() => withLocks(review.definition), [review.definition]);
  const scales = useMemo(() => changedScales(liveFields, draft), [liveFields, draft]);
  // Only the sample context is used from this answer; the definition drawn is the one in the
  // review. Until it arrives the context is undefined, and the form is drawn without it.
  const preview = useLoaded({
    choice: [form._id],
    load: () => customFormsService.previewRender(form._id, { sample: 'adult_male' }),
  });
  const label = (code: string) => pointLabel(meta, code);

  const decide = useAction(
    async (decision: 'approve' | 'reject') => {
      // The route of the request picks the call, not the person: a super admin who decides a
      // `facility_admin` request also goes through `decideDepartment`.
      const ask = isForAdmins ? customFormsService.decideDepartment : customFormsService.decide;
      // The comment is sent trimmed, and as undefined when nothing is left. That happens only on
      // approval, since Reject is disabled below three characters: "no " trims to two and is not
      // enough.
      const { version } = await ask(approvalId, decision, comment.trim() || undefined);
      return { decision, version };
    },
    {
      reload,
      // The version is named only if the answer brings one: 4 gives "is live as version 4.", none
      // gives "is live."
      done: ({ decision, version }) =>
        decision === 'approve'
          ? `Approved. “${form.name}” is live${version ? ` as version ${version}` : ''}.`
          : 'Rejected. The author has been told why.',
    },
  );
  const withdraw = useAction(() => customFormsService.withdraw(approvalId), {
    reload,
    done: 'Request withdrawn.',
  });
  // While either action runs, all three buttons are disabled, so a second click sends nothing
  // more.
  const isBusy = decide.busy || withdraw.busy;
  // The time is shown only together with a name; without one this is falsy and nothing follows the
  // badge.
  const decided =
    approval.decidedByName && ` by ${approval.decidedByName}, ${formatDateTime(approval.decidedAt)}`;

  // Changes are listed only against a published version: a form without `currentVersion` has
  // nothing to compare with and shows counts of fields and sections, and an approved request
  // points to the history instead. Live placements go to the discharge warning only while the form
  // is active, otherwise as an empty list.
  return (
    <div className="fa-review">
      <section aria-label="Request">
        <h1>{form.name}</h1>
        <p>
          {form.formCode} · {versionText(review)}
        </p>
        <FactList
          facts={[
            [
              'Requested by',
              `${approval.requestedByName || '—'} · ${approval.requestedAt ? formatDateTime(approval.requestedAt) : '—'}`,
              true,
            ],
            [
              'Status',
              <span key="status">
                <approvalStatus.Badge of={approval.status} />
                {decided}
              </span>,
              true,
            ],
            ['Their note', approval.changeNote, true],
            ['Comment', !isPending && approval.comment, true],
          ]}
        />
        {approval.outdated && (
          <p className="fa-warn" role="alert">
            The draft was edited after this was asked for, so it cannot be approved. The author must send it
            again.
          </p>
        )}
        {isPending && (
          <>
            <RetiredNote status={form.status} />
            <DischargeWarning
              formId={form._id}
              live={form.status === 'active' ? livePlacements : []}
              draft={draft}
              meta={meta}
            />
          </>
        )}
        {faults.length > 0 && (
          <div className="fa-warn" role="alert">
            This draft no longer passes its checks (a module or department may have been switched off):
            <ul>
              {faults.map(({ message }) => (
                <li key={message}>{message}</li>
              ))}
            </ul>
          </div>
        )}
        <h2>{isPending ? 'Changes' : 'Changes requested'}</h2>
        {approval.status === 'approved' ? (
          <p>Published. Open the form in the editor to see its history.</p>
        ) : form.currentVersion ? (
          <FormChangeList diff={diff} touchpointLabel={label} scales={scales} />
        ) : (
          <p>
            {counted(draft.fields.length, 'field')} in {counted(draft.sections.length, 'section')}.
          </p>
        )}
        <h2>{isPending ? 'Where it would appear' : 'Where it was placed'}</h2>
        <PlaceList draft={draft} meta={meta} />
        <ActionErrors of={[decide, withdraw]} />
        {isPending && mayDecide && (
          <>
            <Textarea
              label="Comment (required to reject)"
              rows={3}
              maxLength={2000}
              value={comment}
              onChange={event => setComment(event.currentTarget.value)}
            />
            <footer>
              <Button
                variant="default"
                disabled={isBusy || comment.trim().length < 3}
                onClick={() => void decide.run('reject')}
              >
                Reject
              </Button>
              <Button
                disabled={isBusy || approval.outdated || faults.length > 0}
                onClick={() => void decide.run('approve')}
              >
                Approve and publish
              </Button>
            </footer>
          </>
        )}
        {isPending && !mayDecide && (
          <>
            <p>
              {isForAdmins
                ? 'Waiting for the facility Admin or the Super Admin.'
                : 'Waiting for the Super Admin.'}
            </p>
            <Button variant="default" disabled={isBusy} onClick={() => void withdraw.run()}>
              Withdraw request
            </Button>
          </>
        )}
        <p>
          <Button variant="subtle" size="compact-sm" onClick={() => onOpenForm(form._id)}>
            Open the form in the editor
          </Button>
        </p>
      </section>
      <section className="fa-paper" aria-label="Preview">
        <p>{flagText(approval.status)}</p>
        <h2>{definition.formName}</h2>
        {/* Nobody approves a question that they could not read. */}
        <CustomFormRenderer definition={definition} context={preview.data?.context} readOnly showHidden />
      </section>
    </div>
  );
}
