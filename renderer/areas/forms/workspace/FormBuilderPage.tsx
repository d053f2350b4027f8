/*
 * Switches between the form list, the editor, a freshly imported paper form and the review of a
 * request to publish. The page holds the current view as state because the breadcrumbs need it
 * too, while `Builder` draws it and changes it through `onView`. Nothing is drawn until the meta
 * has loaded, since each view is given it. Pages of an import come with object URLs, which are
 * released when that view is left through `toList` or `open`.
 */
import { useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { Awaited, type ScreenProps, screen } from '#ui/shell/screen';
import type { ImportedPage } from '../editor/FormEditor';
import { customFormsErrorText, customFormsService } from '../services/customFormsService';
import type { ImportedForm } from '../services/formBuilderApi';
import type { AskedForm } from '../views';
import { FormListView } from './FormListView';

// The list opens at once; the workbench comes with the first form.
const FormEditor = screen(async () => (await import('../editor/FormEditor')).FormEditor);
const ApprovalReviewPage = screen(
  async () => (await import('../approvals/ApprovalReviewPage')).ApprovalReviewPage,
);
const PaperFormImportDialog = lazyDialog(() =>
  import('../import/PaperFormImportDialog').then(module => module.PaperFormImportDialog),
);

/**
 * Each view carries exactly what it needs, so an editor without a form id or a review without an
 * approval id cannot be expressed.
 */
type BuilderView =
  | { is: 'list'; requestId?: string }
  | { is: 'editor'; formId: string }
  | { is: 'imported'; result: ImportedForm; pages: readonly ImportedPage[]; at: number }
  | { is: 'approval'; approvalId: string };

/**
 * Appended after "Form Builder" in the breadcrumbs; the list adds nothing. It is indexed by
 * `view.is`, so a new kind of view needs an entry here.
 */
const PLACES = { list: [], editor: ['Edit form'], imported: ['Imported form'], approval: ['Review request'] };

/**
 * An object URL keeps its blob in memory until it is revoked or the document goes away. Once
 * revoked it can no longer be loaded, so call this only when leaving the view that shows the
 * pages.
 */
const freePages = (pages: readonly ImportedPage[]): void => {
  for (const { url } of pages) if (url) URL.revokeObjectURL(url);
};

interface FormBuilderPageProps extends ScreenProps {
  asked?: AskedForm;
}

/** Where a facility builds its own forms. */
export function FormBuilderPage({ user, onNavigate, onLogout, asked = {} }: FormBuilderPageProps) {
  const { approvalId, requestId } = asked;
  // `asked` is read for the first render only; a later change of the prop does not move the view.
  // An approval takes precedence over a request if both are given.
  const [view, setView] = useState<BuilderView>(
    approvalId ? { is: 'approval', approvalId } : { is: 'list', requestId },
  );
  return (
    <AdminDashboardShell
      user={user}
      activePage="formBuilder"
      breadcrumbItems={['Form Builder', ...PLACES[view.is]]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <Builder view={view} onView={setView} />
    </AdminDashboardShell>
  );
}

function Builder({ view, onView }: { view: BuilderView; onView: (view: BuilderView) => void }) {
  const [isImporting, setImporting] = useState(false);
  // Loaded above the views, so switching between them keeps the meta. Views that change something
  // ask for a reload instead of loading it themselves.
  const loaded = useLoaded({ load: () => customFormsService.meta(), remember: 'form builder' });
  const { data: meta, error, reload } = loaded;

  if (!meta) {
    // A retry after a failure shows as loading again instead of leaving the old error in place.
    // Once there is meta, a failed reload does not replace the views.
    if (!error || loaded.loading) return <p role="status">Loading…</p>;
    return statusOf(error) === 403 ? (
      <p>The form builder is for the facility Super Admin and Admins.</p>
    ) : (
      <LoadFailed
        what="The form builder could not be opened."
        error={new Error(customFormsErrorText(error))}
        onRetry={reload}
      />
    );
  }
  // The editor may have changed what the meta counts, so it is reloaded on the way back. The list
  // is shown at once and does not wait for it.
  const toList = () => {
    if (view.is === 'imported') freePages(view.pages);
    onView({ is: 'list' });
    void reload();
  };
  // Also serves as `onCreated` of an imported form, which is why it releases the pages and
  // refreshes the meta in that case.
  const open = (formId: string) => {
    if (view.is === 'imported') {
      freePages(view.pages);
      void reload();
    }
    // Not every answer names what was made; the list has it.
    onView(formId ? { is: 'editor', formId } : { is: 'list' });
  };
  return (
    <Awaited fallback={<p role="status">Loading…</p>}>
      {view.is === 'list' && (
        <FormListView
          meta={meta}
          requestId={view.requestId}
          onOpen={open}
          onReview={approvalId => onView({ is: 'approval', approvalId })}
          onMetaStale={() => void reload()}
          onImport={() => setImporting(true)}
        />
      )}
      {view.is === 'editor' && (
        <FormEditor key={view.formId} formId={view.formId} meta={meta} onBack={toList} />
      )}
      {view.is === 'imported' && (
        <FormEditor key={view.at} imported={view} meta={meta} onBack={toList} onCreated={open} />
      )}
      {view.is === 'approval' && (
        <ApprovalReviewPage
          approvalId={view.approvalId}
          meta={meta}
          onBack={() => onView({ is: 'list' })}
          onOpenForm={open}
        />
      )}
      {isImporting && (
        <PaperFormImportDialog
          onClose={() => setImporting(false)}
          onImported={(result, read) => {
            setImporting(false);
            // The time becomes the editor's `key`, so a second import mounts a new editor instead
            // of inheriting the state of the first.
            onView({ is: 'imported', result, pages: read, at: Date.now() });
          }}
        />
      )}
    </Awaited>
  );
}
