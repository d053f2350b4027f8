/*
 * Edits one form, either a stored one that saves itself or one that was read from paper and is
 * stored only when its author creates it. A stored form is loaded and asked for again on a timer.
 * Each answer goes to the editing state, which holds the local draft next to the server's record
 * and tells how saving stands. Publishing and taking a library update both save first and then
 * open their dialog, so both work on what the server holds. A form from paper lives in local state
 * alone and is checked after a pause in editing. Both kinds are drawn by the same frame.
 */
import { ActionIcon, Button, UnstyledButton } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { momentText } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import { IMPORT_ENGINE_WORDS, wordFor } from '../services/builderWords';
import { diffDraftFields, written } from '../services/draftChanges';
import type { LintIssue } from '../services/draftCheck';
import type { ImportedForm } from '../services/formBuilderApi';
import type { BuiltForm, FormBuilderMeta, Published } from '../services/formBuilding';
import type { FormPlacement } from '../services/formPlaces';
import { useCustomFormsApi } from '../shared/customFormsApi';
import { FORM_STATUS_LABELS } from '../vocabulary';
import { EditorFrame, FormName } from './EditorFrame';
import { type SavingState, useEditing, useFormEditing } from './useFormEditing';

/**
 * The module exports the dialog by name, so the promise is mapped to that one component. The
 * dialog is mounted only once there is a form to review.
 */
const PublishReviewDialog = lazyDialog(() =>
  import('./publish/PublishReviewDialog').then(module => module.PublishReviewDialog),
);
const LibraryUpdateDialog = lazyDialog(() =>
  import('../library/LibraryUpdateDialog').then(module => module.LibraryUpdateDialog),
);

/** A page of a paper form, as it was given to be read. */
export interface ImportedPage {
  name: string;
  kind: string;
  /**
   * A page without it is listed by its file name. Where no page has one, the whole list of pages
   * is left out.
   */
  url?: string;
}

interface FormEditorProps {
  /** Missing for a form that was read from paper and does not exist yet. */
  formId?: string;
  /**
   * Looked at only where formId is missing. With neither of the two, nothing is drawn.
   */
  imported?: { result: ImportedForm; pages: readonly ImportedPage[] };
  meta: FormBuilderMeta;
  onBack: () => void;
  /**
   * Called for a form from paper only, with the id that the server gave it. A form that is opened
   * by its id never calls it.
   */
  onCreated?: (formId: string) => void;
}

/** Builds one form: of the facility, of a department or of the library, as the API around it says. */
export function FormEditor({ formId, imported, meta, onBack, onCreated }: FormEditorProps) {
  // The key makes React throw the whole editor away when the id changes. Without it the draft, the
  // findings and an open dialog of one form would stay on under the next.
  if (formId) return <LoadedEditor key={formId} formId={formId} meta={meta} onBack={onBack} />;
  return imported ? (
    <ImportedEditor imported={imported} meta={meta} onBack={onBack} onCreated={onCreated} />
  ) : null;
}

interface LoadedEditorProps {
  formId: string;
  meta: FormBuilderMeta;
  onBack: () => void;
}

const BackButton = ({ onBack }: { onBack: () => void }) => (
  <ActionIcon aria-label="Back to forms" size="lg" onClick={onBack}>
    <IconArrowLeft size={20} />
  </ActionIcon>
);

function LoadedEditor(props: LoadedEditorProps) {
  const api = useCustomFormsApi();
  // Asked again every 45 seconds, which is how an open editor hears of a colleague's save or of a
  // decision on its approval. Every answer goes down as newest and does not replace what is being
  // typed by itself.
  const form = useLoaded({
    choice: [props.formId],
    load: () => api.get(props.formId),
    every: 45_000,
  });
  // The back button is part of the skeleton too, so that a slow load can be left.
  return (
    <Loaded
      from={form}
      failed="This form could not be opened."
      skeleton={
        <>
          <BackButton onBack={props.onBack} />
          <p role="status">Loading…</p>
        </>
      }
    >
      {data => <SavedEditor {...props} newest={data} reload={form.reload} />}
    </Loaded>
  );
}

/**
 * Goes through the states in turn. What remains at the end is the failed save, the one state that
 * carries a reason and can simply be tried again.
 */
function SavingText({ saving, onRetry }: { saving: SavingState; onRetry: () => void }) {
  if (saving.is === 'saved')
    return <small role="status">{saving.at && `Draft saved ${momentText(saving.at)}`}</small>;
  if (saving.is === 'waiting') return <small role="status">Saving…</small>;
  // No retry here: a refused save needs a choice between two drafts, and the notice in SavedEditor
  // offers it.
  if (saving.is === 'refused') return <small className="fe-wrong">Not saved</small>;
  return (
    <small role="alert" className="fe-wrong">
      Not saved: {saving.why} <UnstyledButton onClick={onRetry}>Try again</UnstyledButton>
    </small>
  );
}

interface SavedEditorProps extends LoadedEditorProps {
  /**
   * What the server said last, which may be older or newer than the draft on the screen.
   */
  newest: BuiltForm;
  reload: () => Promise<void>;
}

function SavedEditor({ formId, meta, onBack, newest, reload }: SavedEditorProps) {
  const api = useCustomFormsApi();
  const editing = useFormEditing(api, newest);
  // Two versions of one form are at work below: state is what the person sees and changes, form is
  // the stored record with its revision, its live fields and its approval.
  const { state, change, form, saving, save, follow, takeTheirs, keepMine } = editing;
  const [found, setFound] = useState<readonly LintIssue[]>([]);
  // Opens a draft that waits for approval. It is taken back after publishing, so that the next
  // request locks the draft again.
  const [isForced, setForced] = useState(false);
  // The stored form as it was fetched for the review. The dialog is open as long as this is set.
  const [reviewed, setReviewed] = useState<BuiltForm>();
  const [isUpdating, setUpdating] = useState(false);
  // Runs for the first answer and again for each newer one.
  useEffect(() => follow(newest), [follow, newest]);

  const { draftRevision } = form;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server checks what it holds, after each save
  useEffect(() => {
    // Each new revision starts a new check, and the cleanup turns this off for the former one. If
    // the check of revision 4 answers after revision 5 was saved, its findings are dropped and
    // cannot cover the newer ones.
    let isWanted = true;
    api
      .lint(formId)
      .then(({ issues }) => isWanted && setFound(issues))
      // The former findings are better than none.
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [api, formId, draftRevision]);

  const isSent = form.pendingApprovalId !== '';
  // Locked only while a request is open, still fits the draft, and nobody has chosen to edit
  // anyway.
  const isWaiting = isSent && !form.isApprovalOutdated && !isForced;
  const { status, removed } = useMemo(
    () => diffDraftFields(form.liveFields, state.draft),
    [form, state.draft],
  );
  // Compared as written text, since the two lists are never the same objects. What only the stored
  // side may carry is taken off first.
  const placesDiffer =
    written(withoutNames(form.livePlacements)) !== written(withoutNames(state.draft.placements));
  // Each field counts for itself, all places together count as one. Two changed fields, a removed
  // one and two moved places make 2 + 1 + 1 = 4. At 0 the record's own hasUnpublishedChanges still
  // speaks for whatever this count does not cover.
  const unpublished = Object.keys(status).length + removed.length + (placesDiffer ? 1 : 0);

  // What is not saved yet is saved first; only where that fails somebody is asked.
  const back = async () => {
    if (await mayLeave()) onBack();
  };
  const review = useAction(
    async () => {
      if (!(await save())) throw new Error('The draft has to be saved before it can be published.');
      // Fetched again after the save, so that the dialog shows the stored draft with its present
      // revision and not the one on the screen.
      return api.get(formId);
    },
    { done: false, onDone: saved => setReviewed(saved) },
  );
  // The server lays the update over what it holds, and its draft takes the place of this one.
  const update = async () => {
    // Where the save fails the dialog stays shut, because the update would be laid over an older
    // draft than the one on the screen.
    if (await save()) setUpdating(true);
  };
  const published = ({ status: outcome, version, approvalId }: Published) => {
    // Not every answer says what came of it.
    const isAsked = approvalId !== '' || (version === undefined && meta.you.publishNeedsApproval);
    setReviewed(undefined);
    setForced(false);
    Toast.success(
      outcome === 'pending' || isAsked
        ? `“${state.name}” was sent for approval`
        : `“${state.name}” is live${version ? ` as version ${version}` : ''}`,
    );
    // Brings the new status, version and request at once, where the timer could take up to 45
    // seconds. Nothing here waits for it.
    void reload();
  };

  // The notice of a waiting draft and that of an outdated request exclude each other. The others
  // can stand beside either, such as a refused save next to an outdated request. A press on the
  // form's name counts visit up, so it is a new state even where nothing was selected.
  return (
    <>
      <EditorFrame
        state={state}
        change={change}
        meta={meta}
        form={form}
        found={found}
        readOnly={isWaiting}
        head={
          <>
            <BackButton onBack={() => void back()} />
            <FormName
              name={state.name}
              onSelect={() => change(({ visit }) => ({ selection: null, visit: visit + 1 }))}
            />
            <FORM_STATUS_LABELS.Badge of={form.status} />
            <p>
              {form.currentVersion ? `Version ${form.currentVersion} is live.` : 'Never published.'}{' '}
              {form.currentVersion !== undefined && unpublished > 0 && (
                <b>
                  {counted(unpublished, 'change')} {unpublished === 1 ? 'is' : 'are'} not published yet.
                </b>
              )}
              {unpublished === 0 && form.hasUnpublishedChanges && <b>The draft is not published yet.</b>}
            </p>
            <SavingText saving={saving} onRetry={() => void save()} />
            <Button loading={review.busy} disabled={isWaiting} onClick={() => void review.run()}>
              Review and publish
            </Button>
          </>
        }
        notice={
          <>
            <ActionError of={review} />
            {isWaiting && (
              <div className="fe-notice" role="status">
                <span>
                  This draft waits for approval. Any change makes the request outdated, and it has to be sent
                  again.
                </span>
                <Button size="compact-sm" variant="default" onClick={() => setForced(true)}>
                  Edit anyway
                </Button>
              </div>
            )}
            {isSent && form.isApprovalOutdated && (
              <div className="fe-notice" role="status">
                This draft was edited after it was sent for approval, so nobody can approve it. Send it again.
              </div>
            )}
            {form.libraryUpdateVersion !== undefined && (
              <div className="fe-notice">
                <span>The library template that this form was copied from has a newer version.</span>
                <Button
                  size="compact-sm"
                  variant="default"
                  disabled={isWaiting}
                  onClick={() => void update()}
                >
                  See what changed
                </Button>
              </div>
            )}
            {saving.is === 'refused' && (
              <div className="fe-notice" role="alert" data-error>
                <span>
                  <b>{saving.theirs.draftSavedByName || 'Somebody else'}</b> saved this draft at{' '}
                  {momentText(saving.theirs.draftSavedAt)}, while you were editing it. Yours is still here,
                  and not saved.
                </span>
                <Button size="compact-sm" variant="default" onClick={() => takeTheirs(saving.theirs)}>
                  Take theirs, drop mine
                </Button>
                <Button size="compact-sm" variant="default" onClick={() => keepMine(saving.theirs)}>
                  Keep mine, replace theirs
                </Button>
              </div>
            )}
          </>
        }
      />
      {reviewed && (
        <PublishReviewDialog
          formId={formId}
          form={reviewed}
          draft={reviewed.draft}
          meta={meta}
          onClose={() => setReviewed(undefined)}
          onDone={published}
        />
      )}
      {isUpdating && (
        <LibraryUpdateDialog
          formId={formId}
          draftRevision={draftRevision}
          onClose={() => setUpdating(false)}
          onDone={(answer, action) => {
            setUpdating(false);
            // Only an answer with a form code is taken as a whole form. It replaces the local
            // draft the way a colleague's does, and update() has saved that draft before the
            // dialog opened.
            if (answer.formCode) takeTheirs(answer);
            Toast.success(
              action === 'apply'
                ? 'The update is in your draft. Publish it as usual.'
                : 'Your version stays.',
            );
          }}
        />
      )}
    </>
  );
}

/**
 * Drops the id, the active flag and the reason for a suspension, and keeps where and how a form
 * appears. A live place { touchpoint, placementId, isActive } and a draft place { touchpoint }
 * then count as equal.
 */
const withoutNames = (placements: readonly FormPlacement[]) =>
  placements.map(({ placementId: _, isActive: __, suspendedReason: ___, ...place }) => place);

interface ImportedEditorProps extends Omit<LoadedEditorProps, 'formId'> {
  imported: NonNullable<FormEditorProps['imported']>;
  onCreated?: (formId: string) => void;
}

/**
 * Milliseconds without a change to the draft before it is checked.
 */
const CHECK_MS = 2_000;

/** A form that was read from paper, beside its pages. It exists once its author creates it. */
function ImportedEditor({ imported: { result, pages }, meta, onBack, onCreated }: ImportedEditorProps) {
  const api = useCustomFormsApi();
  // The two values come after the spread, so they win over anything of that name in the result.
  const { state, change } = useEditing({ ...result, description: '', category: 'general' });
  const [found, setFound] = useState<readonly LintIssue[]>([]);
  // Unsaved from the start, even before the first edit, because nothing is stored until the form
  // is created.
  const guard = useUnsaved(true);
  const { name, description, category, draft } = state;
  // Every change of the draft clears the timer and starts it anew, so a run of quick edits leads
  // to one check after the last of them.
  useEffect(() => {
    let isWanted = true;
    const check = async () => {
      // A failed check gives no issues at all, which is not the same as an empty list: the former
      // findings stay, where an empty list would clear them.
      const { issues } = await api.importLint(draft).catch(() => ({ issues: undefined }));
      if (isWanted && issues) setFound(issues);
    };
    const timer = setTimeout(() => void check(), CHECK_MS);
    return () => {
      // Clearing the timer stops a check that has not begun. This flag drops the answer of one
      // that is already under way.
      isWanted = false;
      clearTimeout(timer);
    };
  }, [api, draft]);

  const create = useAction(
    async () => {
      // Counted without the outer spaces: “ A ” has one letter left and is refused, “AB” passes.
      if (name.trim().length < 2) throw new Error('Give the form a name first.');
      return api.create({
        name: name.trim(),
        ...(description && { description }),
        category,
        draft,
        importedEngine: result.engine,
        importedPages: result.pages,
      });
    },
    {
      done: 'Form created as a draft',
      onDone: ({ _id }) => {
        // Has to come before onCreated, which may lead away from here while the guard still holds
        // the form for unsaved.
        guard.saved();
        onCreated?.(_id);
      },
    },
  );
  // The pages stand beside the form if at least one has a url. Of these only images are drawn, and
  // the rest appear by file name.
  return (
    <EditorFrame
      state={state}
      change={change}
      meta={meta}
      found={found}
      head={
        <>
          <BackButton onBack={() => guard.leave(onBack)} />
          <FormName
            name={name}
            onSelect={() => change(({ visit }) => ({ selection: null, visit: visit + 1 }))}
          />
          <p>
            Read {result.engine === 'text' ? 'from' : 'by'} {wordFor(IMPORT_ENGINE_WORDS, result.engine)} (
            {counted(result.pages, 'page')}). Check each question.
          </p>
          <small>Not saved yet</small>
          <Button loading={create.busy} onClick={() => void create.run()}>
            Create form
          </Button>
        </>
      }
      notice={<ActionError of={create} />}
      beside={
        pages.some(({ url }) => url) && (
          <details className="fe-pages" open>
            <summary>Your pages</summary>
            {pages.map(({ name: file, url, kind }, place) =>
              url && kind === 'image' ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: two pages may have one name
                <img key={place} src={url} alt={`Page ${place + 1}`} />
              ) : (
                // biome-ignore lint/suspicious/noArrayIndexKey: two pages may have one name
                <p key={place}>{file}</p>
              ),
            )}
          </details>
        )
      }
    />
  );
}
