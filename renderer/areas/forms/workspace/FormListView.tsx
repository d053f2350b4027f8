/*
 * Shows the facility's forms in tabs by state, next to the library and the departments' requests,
 * and starts the actions on them. One load brings all forms; tabs, counts and search are then
 * worked out from it on screen. Retiring, restoring and deleting are first put in `asked`,
 * confirmed in a modal and then run by `step`, while reviewing and ownership have actions of their
 * own. Each of these actions reloads the list, and changes that affect the meta are passed up
 * through `onMetaStale`. Dialogs are open exactly while their piece of state is set.
 */
import { Button, Text } from '@mantine/core';
import { IconFileImport, IconPlus, IconSettings } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { newestFirst } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { Dialog } from '#ui/dialogs/Dialog';
import { StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { useBadgeCount } from '#ui/shell/badges';
import { DataTable } from '#ui/table/DataTable';
import { DischargeWarning } from '../editor/publish/Consequences';
import { LibraryBrowser } from '../library/LibraryBrowser';
import { FormRequestsQueue } from '../requests/FormRequestsQueue';
import { customFormsService } from '../services/customFormsService';
import {
  type CustomFormSummary,
  type FormBuilderMeta,
  isReviewDue,
  pointLabel,
} from '../services/formBuilding';
import type { LibraryTemplate } from '../services/formLibrary';
import { ClosedDepartmentFormsPanel } from './ClosedDepartmentFormsPanel';
import { CreateFormDialog } from './CreateFormDialog';
import { FormSettingsDialog } from './FormSettingsDialog';
import { formColumns } from './formColumns';

/**
 * The order of the keys is the order of the tabs, and the keys for active, draft and retired must
 * equal the form's `status`, because `isIn` compares them directly.
 */
const FORM_LIST_TABS = {
  active: 'Active',
  draft: 'Drafts',
  pending: 'Pending approval',
  retired: 'Retired',
  library: 'Library',
  requests: 'Requests',
} as const;
type ListTab = keyof typeof FORM_LIST_TABS;

/** They take up what departments ask for. */
const FORM_BUILDER_HANDLER_ROLES = ['Super Admin', 'Admin'];

/**
 * Pending is not a status of its own. A draft with an approval id appears under both Drafts and
 * Pending approval, so the counts of the tabs may add up to more than the number of forms.
 */
const isIn = (tab: ListTab, { status, pendingApprovalId }: CustomFormSummary) =>
  tab === 'pending' ? pendingApprovalId !== '' : status === tab;

const EMPTY: Partial<Record<ListTab, string>> = {
  active: 'No form is live yet',
  draft: 'No drafts',
  pending: 'Nothing waits for approval',
  retired: 'No retired forms',
};

interface FormListViewProps {
  meta: FormBuilderMeta;
  /** The request of a department that a notice has led to. */
  requestId?: string;
  onOpen: (formId: string) => void;
  onReview: (approvalId: string) => void;
  /**
   * Called when a change here may have outdated the meta, such as its number of active forms.
   */
  onMetaStale: () => void;
  onImport: () => void;
}

/**
 * These are also the names of the methods that `step` calls on `customFormsService`, so neither
 * side can be renamed alone.
 */
type Step = 'retire' | 'restore' | 'remove';

/**
 * The texts for the confirmation and, through `done`, for the message afterwards.
 */
const STEPS: Record<Step, { title: string; message: string; label: string; done: (name: string) => string }> =
  {
    retire: {
      title: 'Retire this form?',
      message: 'Nobody can fill it in any more. Existing entries stay readable.',
      label: 'Retire',
      done: name => `“${name}” is retired. Existing entries stay readable.`,
    },
    restore: {
      title: 'Make this form active again?',
      message: 'It is offered at its places at once.',
      label: 'Restore',
      done: name => `“${name}” is active again.`,
    },
    remove: {
      title: 'Delete this draft?',
      message: 'It was never published, and nothing brings it back.',
      label: 'Delete draft',
      done: name => `Draft “${name}” deleted.`,
    },
  };

/** The facility's own forms by their state, with what waits for somebody. */
export function FormListView(props: FormListViewProps) {
  const { meta, requestId, onOpen, onReview, onMetaStale, onImport } = props;
  // A request id passes `requests` as the tab to show, so that a notice leads to the queue and not
  // to the tab used last.
  const [tab, setTab] = useKept<ListTab>('own forms tab', 'active', requestId ? 'requests' : undefined);
  const [search, setSearch] = useState('');
  // Stays undefined until the queue reports its count, and the queue is mounted only on the
  // Requests tab. Until then the shell's badge count stands in.
  const [waiting, setWaiting] = useState<number>();
  const known = useBadgeCount('formRequests');
  // An empty object opens the dialog for a blank form; only `undefined` closes it.
  const [creating, setCreating] = useState<{ template?: LibraryTemplate; copied?: CustomFormSummary }>();
  const [hasSettings, setSettings] = useState(false);
  const [asked, setAsked] = useState<{ step: Step; form: CustomFormSummary }>();
  // The form for which an owner is being picked.
  const [owned, setOwned] = useState<CustomFormSummary>();
  // What the settings dialog reported on saving; it is shown above the list after that dialog has
  // closed.
  const [said, setSaid] = useState('');
  // Sorted by last change on loading, so every tab inherits that order without sorting again.
  const forms = useLoaded({
    load: async () => newestFirst(await customFormsService.list(), ({ updatedAt }) => updatedAt),
    every: 45_000,
    remember: 'own forms',
  });
  // Keeps the same column objects between renders until the meta changes.
  const columns = useMemo(() => formColumns(meta), [meta]);
  const handles = meta.you.roles.some(role => FORM_BUILDER_HANDLER_ROLES.includes(role));
  // The kept tab may be Requests for somebody who does not handle them. Such a person sees Active
  // instead, and the kept value itself is left as it is.
  const shown = tab === 'requests' && !handles ? 'active' : tab;

  // The sentence is built inside the action, where the form's name is at hand, and `done` passes
  // it on unchanged.
  const step = useAction(
    async ({ step: which, form }: { step: Step; form: CustomFormSummary }) => {
      await customFormsService[which](form._id);
      return STEPS[which].done(form.name);
    },
    { reload: forms, done: text => text, onDone: onMetaStale },
  );
  const review = useAction((form: CustomFormSummary) => customFormsService.markReviewed(form._id), {
    reload: forms,
    done: 'Marked as reviewed',
  });
  // The picker closes only on success. After a failure it stays open with the error, and another
  // person can be picked.
  const own = useAction(
    (form: CustomFormSummary, userId: string) => customFormsService.setOwner(form._id, userId),
    { reload: forms, done: 'The form has an owner', onDone: () => setOwned(undefined) },
  );

  const rows = forms.data ?? [];
  // Undefined until the forms have loaded, so a tab does not claim 0 while nothing is known yet.
  const count = (which: ListTab) => (forms.data ? rows.filter(form => isIn(which, form)).length : undefined);
  const tabs = (Object.keys(FORM_LIST_TABS) as ListTab[]).filter(each => each !== 'requests' || handles);
  // A count of 0 from the queue is real and is kept by `??`, whereas a 0 from the badge becomes
  // undefined.
  const counts: Partial<Record<ListTab, number | null>> = {
    ...Object.fromEntries(
      (['active', 'draft', 'pending', 'retired'] as const).map(each => [each, count(each)]),
    ),
    // The badge reads 0 until it has counted.
    requests: waiting ?? (known || undefined),
    library: null,
  };
  const isList = shown !== 'library' && shown !== 'requests';
  // The search narrows only the table and not the counts: with 12 active forms of which 3 match,
  // the tab still says 12. Name and code are searched as one text.
  const found = rows.filter(form => isIn(shown, form) && holdsTyped(`${form.name} ${form.formCode}`, search));

  return (
    <>
      <PageHeader title="Form Builder">
        <Button variant="default" leftSection={<IconSettings size={16} />} onClick={() => setSettings(true)}>
          Form settings
        </Button>
        <Button variant="default" leftSection={<IconFileImport size={16} />} onClick={onImport}>
          Import a paper form
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setCreating({})}>
          New form
        </Button>
      </PageHeader>
      {said && (
        <Text role="status" size="sm" mb="sm">
          {said}
        </Text>
      )}
      <ClosedDepartmentFormsPanel
        forms={rows}
        meta={meta}
        onChanged={() => {
          // A decision about a closed department can change a form's state and places, so both the
          // list and the meta are fetched again.
          void forms.reload();
          onMetaStale();
        }}
      />
      <ActionError of={step} />
      <ActionError of={review} />
      <PageCard flush>
        <Toolbar>
          <ViewTabs
            label="Forms"
            value={shown}
            onChange={setTab}
            options={tabs.map(value => ({
              value,
              label: FORM_LIST_TABS[value],
              count: counts[value],
              ...((value === 'pending' || value === 'requests') && { color: 'warning' }),
            }))}
          />
          {shown !== 'requests' && (
            <SearchBox value={search} onChange={setSearch} placeholder="Name or code" width={220} />
          )}
        </Toolbar>
        {isList && (
          <Loaded from={forms} failed="The forms could not be loaded.">
            {() => (
              <DataTable
                name={`own forms ${shown}`}
                label={FORM_LIST_TABS[shown]}
                rows={found}
                columns={columns}
                pageSize={25}
                onOpen={form => onOpen(form._id)}
                openLabel=""
                next={form => {
                  // The order decides which single step a row offers. On the Pending tab reviewing
                  // the request comes first, even if the form is also overdue; on other tabs a
                  // form with a request pending offers it only in the menu.
                  if (shown === 'pending')
                    return { label: 'Review', onClick: () => onReview(form.pendingApprovalId) };
                  if (form.status === 'retired')
                    return { label: 'Restore', onClick: () => setAsked({ step: 'restore', form }) };
                  // The row's button goes by `overdue` alone, while the menu entry below asks
                  // `isReviewDue`.
                  if (form.reviewState === 'overdue')
                    return {
                      label: 'Mark reviewed',
                      disabled: review.busy,
                      onClick: () => void review.run(form),
                    };
                  return { label: 'Open', onClick: () => onOpen(form._id) };
                }}
                actions={form => [
                  { label: 'Open in the editor', onClick: () => onOpen(form._id) },
                  form.pendingApprovalId !== '' && {
                    label: 'Review the request to publish',
                    // Available on every list tab, so a draft with a pending request can be
                    // reviewed from Drafts as well.
                    onClick: () => onReview(form.pendingApprovalId),
                  },
                  { label: 'Copy…', onClick: () => setCreating({ copied: form }) },
                  isReviewDue(form) && {
                    label: 'Mark reviewed',
                    disabled: review.busy,
                    onClick: () => void review.run(form),
                  },
                  form.status === 'active' && { label: 'Give it an owner…', onClick: () => setOwned(form) },
                  form.status === 'active' && {
                    label: 'Retire…',
                    danger: true,
                    onClick: () => setAsked({ step: 'retire', form }),
                  },
                  form.status === 'draft' && {
                    label: 'Delete draft…',
                    danger: true,
                    // Only drafts can be deleted and only active forms retired. Both merely ask
                    // here; nothing happens until the modal is confirmed.
                    onClick: () => setAsked({ step: 'remove', form }),
                  },
                ]}
                filtered={search !== ''}
                onClearFilters={() => setSearch('')}
                empty={EMPTY[shown]}
              />
            )}
          </Loaded>
        )}
        {shown === 'library' && (
          <LibraryBrowser
            q={search}
            onUse={template => setCreating({ template })}
            onOpen={onOpen}
            onAdopted={() => void forms.reload()}
          />
        )}
        {shown === 'requests' && (
          <FormRequestsQueue initialRequestId={requestId} onOpenForm={onOpen} onCountChange={setWaiting} />
        )}
      </PageCard>

      {creating && (
        <CreateFormDialog
          {...creating}
          forms={rows}
          meta={meta}
          onClose={() => setCreating(undefined)}
          onCreated={formId => {
            // Closes the dialog before the parent changes the view.
            setCreating(undefined);
            onMetaStale();
            // Without an id the parent stays on this list, which then has to be loaded again to
            // show the new draft. With an id the editor replaces the list, so no reload is needed
            // here.
            if (!formId) void forms.reload();
            onOpen(formId);
          }}
        />
      )}
      {hasSettings && (
        <FormSettingsDialog
          forms={forms.data}
          touchpointLabel={code => pointLabel(meta, code)}
          activeForms={meta.activeForms}
          facility={meta.facility}
          onClose={() => setSettings(false)}
          onSaved={text => {
            // The dialog does not close itself after saving; this does.
            setSettings(false);
            setSaid(text);
          }}
        />
      )}
      {asked && (
        <ConfirmModal
          title={STEPS[asked.step].title}
          message={
            <>
              “{asked.form.name}”: {STEPS[asked.step].message}
              {asked.step === 'restore' && (
                <DischargeWarning formId={asked.form._id} draft={asked.form} live={[]} meta={meta} />
              )}
            </>
          }
          confirmLabel={STEPS[asked.step].label}
          danger={asked.step !== 'restore'}
          onConfirm={async () => {
            // The modal stays until the step has run. Its error is shown on the page above the
            // table, not inside the modal.
            await step.run(asked);
            setAsked(undefined);
          }}
          onCancel={() => setAsked(undefined)}
        />
      )}
      {owned && (
        <Dialog
          title="Who looks after this form?"
          sub={owned.name}
          size={460}
          onClose={() => setOwned(undefined)}
          busy={own.busy}
        >
          <ActionError of={own} />
          <StaffUserPicker onPick={({ userId }) => void own.run(owned, userId)} />
        </Dialog>
      )}
    </>
  );
}
