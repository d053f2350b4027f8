/*
 * Puts the consequences of publishing before the user and then sends the draft off; the same
 * `publish` call serves direct publishing and a request for approval, which differ here in
 * wording. Lint and, from the second version on, the diff are loaded from the server, while
 * changed scales and the discharge warning are worked out from the draft. The button unlocks once
 * lint has answered without errors and a later version has its change note. Issues named by a
 * refusal go into the same list of faults, and errors among them lock the button again.
 */
import { Button, Textarea } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { isRecord, listOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { customFormsErrorText } from '../../services/customFormsService';
import { changedScales } from '../../services/draftChanges';
import { isError, type LintIssue } from '../../services/draftCheck';
import {
  type BuiltForm,
  type FormBuilderMeta,
  type Published,
  pointLabel,
} from '../../services/formBuilding';
import type { FormDraft } from '../../services/formPlaces';
import { useCustomFormsApi } from '../../shared/customFormsApi';
import { LiveDraftPreview } from '../preview/LiveDraftPreview';
import { DischargeWarning, PlaceList, RetiredNote } from './Consequences';
import { FormChangeList } from './FormChangeList';
import './publish-review.css';

interface PublishReviewDialogProps {
  formId: string;
  /** As the server holds it: this revision is published, and nothing typed since. */
  form: BuiltForm;
  /**
   * Read for what is shown and compared here. The publish request carries none of it, just the
   * form's id, the note and the revision of `form`, so both props have to describe the same state.
   */
  draft: FormDraft;
  meta: FormBuilderMeta;
  onClose: () => void;
  onDone: (published: Published) => void;
}

/** The faults that a refusal names. */
const issuesIn = (error: unknown): LintIssue[] | undefined => {
  // The issues may lie under `data.lint.issues` or directly under `data.issues`; a `lint` record
  // takes precedence if there is one. An error without such a list, for example a lost connection,
  // gives `undefined`, and the loaded lint result counts again.
  const data = isRecord(error) && isRecord(error.data) ? error.data : {};
  const lint = isRecord(data.lint) ? data.lint : data;
  return Array.isArray(lint.issues) ? listOf<LintIssue>(lint.issues) : undefined;
};

/** What follows from publishing, before a form reaches everybody: the consequences first. */
export function PublishReviewDialog(props: PublishReviewDialogProps) {
  const { formId, form, draft, meta, onClose, onDone } = props;
  const api = useCustomFormsApi();
  // A form without a `currentVersion` counts as 0 and becomes version 1; one at version 3 becomes
  // version 4. `isNew` follows from this number and decides whether a diff is loaded and a note
  // demanded.
  const version = (form.currentVersion ?? 0) + 1;
  const isNew = version === 1;
  const [note, setNote] = useState('');
  // The issues of the last refused attempt. While set, they replace the loaded lint result and are
  // not added to it.
  const [found, setFound] = useState<LintIssue[]>();
  // A first version has nothing to be compared with, so no diff is requested for it.
  const diff = useLoaded({ choice: [formId], when: !isNew, load: () => api.diff(formId) });
  const lint = useLoaded({ choice: [formId], load: () => api.lint(formId) });
  // With `??` even an empty list from a refusal takes the place of the lint result. Issues that
  // `isError` turns down are neither listed nor hold up publishing.
  const faults = (found ?? lint.data?.issues ?? []).filter(isError);
  // Each letter of the note renders the dialog again; the memo keeps the scales from being worked
  // out anew until the live fields or the draft are other objects.
  const scales = useMemo(() => changedScales(form.liveFields, draft), [form.liveFields, draft]);

  const { publishNeedsApproval } = meta.you;
  const reviewer = meta.scope ? 'The facility Admin or the Super Admin' : 'The Super Admin';
  const approval = meta.scope ? 'Send for approval' : 'Send for Super Admin approval';
  const action = isNew ? 'Create form' : `Publish version ${version}`;
  const heading = isNew ? 'Create this form' : 'Publish changes';
  // The revision goes along to tell the server which draft was reviewed. A note of spaces is
  // trimmed to nothing and sent as `undefined`; only a first version gets that far, because
  // `isReady` demands a note for later ones.
  const publish = useAction(
    () => api.publish(formId, { changeNote: note.trim() || undefined, draftRevision: form.draftRevision }),
    {
      done: false,
      onDone,
      // Runs for each failure, so the faults of an earlier refusal don't outlast a later error
      // that names none.
      onFailed: error => setFound(issuesIn(error)),
    },
  );
  // Lint has to have answered: before that, or after a failed load, `faults` is empty and would
  // pass for a draft without errors. At version 4, no faults and a note of two spaces keep the
  // button locked, while a first version would be ready with the same note.
  const isReady = lint.data !== undefined && faults.length === 0 && (isNew || note.trim() !== '');
  return (
    <Dialog
      size={1080}
      title={publishNeedsApproval ? 'Send for approval' : heading}
      sub={`${form.name} · ${isNew ? 'first version' : `version ${version}`}`}
      onClose={onClose}
      busy={publish.busy}
      unsaved={note.trim() !== ''}
      foot={leave => (
        <>
          <Button variant="default" disabled={publish.busy} onClick={leave}>
            Back to editing
          </Button>
          <Button disabled={!isReady || publish.busy} onClick={() => void publish.run()}>
            {publish.busy ? 'Working…' : publishNeedsApproval ? approval : action}
          </Button>
        </>
      )}
    >
      <div className="pr-review">
        <div>
          <RetiredNote status={form.status} />
          <DischargeWarning
            formId={formId}
            live={form.status === 'active' ? form.livePlacements : []}
            draft={draft}
            meta={meta}
          />
          {publishNeedsApproval && (
            <p className="pr-note">
              {reviewer} will review this exact draft. If you edit it before they decide, the request is
              outdated and has to be sent again.
            </p>
          )}
          {lint.error !== null && !lint.data && !lint.loading && (
            <LoadFailed
              what="The draft could not be checked."
              error={new Error(customFormsErrorText(lint.error))}
              onRetry={lint.reload}
            />
          )}
          {faults.length > 0 && (
            <div className="pr-warn" role="alert">
              <IconAlertTriangle size={20} aria-hidden />
              <div>
                <b>Fix these first:</b>
                <ul>
                  {faults.map(({ message, fieldCode, placementIndex }) => (
                    <li key={`${fieldCode} ${placementIndex} ${message}`}>
                      {fieldCode &&
                        `“${draft.fields.find(({ code }) => code === fieldCode)?.label ?? fieldCode}”: `}
                      {placementIndex !== undefined && `Place ${placementIndex + 1}: `}
                      {message}
                    </li>
                  ))}
                </ul>
              </div>
            </div>
          )}
          <h3>Changes</h3>
          {isNew ? (
            <p>
              {counted(draft.fields.length, 'field')} in {counted(draft.sections.length, 'section')}.
            </p>
          ) : diff.error && !diff.data ? (
            <LoadFailed
              what="The changes could not be worked out."
              error={diff.error}
              onRetry={diff.reload}
            />
          ) : diff.data?.identical && form.hasUnpublishedChanges ? (
            <p>Only its name changes for those who fill it in.</p>
          ) : (
            <FormChangeList
              diff={diff.data}
              touchpointLabel={code => pointLabel(meta, code)}
              scales={scales}
            />
          )}
          <h3>Where it appears</h3>
          <PlaceList draft={draft} meta={meta} />
          <Textarea
            data-autofocus
            label={isNew ? 'Note (optional)' : 'What changed? (required)'}
            rows={2}
            maxLength={2000}
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
          />
          <ActionError of={publish} />
        </div>
        <div className="pr-paper">
          <LiveDraftPreview compact formId={formId} draft={draft} form={form} meta={meta} />
        </div>
      </div>
    </Dialog>
  );
}
