/*
 * Lets health authorities manage the shared form templates: list them, create or copy one, retire
 * or restore it, import a paper form, and edit a template along with where it is offered. The view
 * state picks between the list, the editor of one template and the editor of an imported draft,
 * and everything below the context provider works with formLibraryApi. Steps that change a
 * template end in a reload of the list. The panel owns the page addresses of an import from the
 * moment the dialog hands them over, and frees them when it leaves that view.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { type Banners, useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { PageCard } from '#ui/page/PageCard';
import { Awaited, screen } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { ImportedPage } from '../editor/FormEditor';
import { customFormsErrorText, formLibraryApi } from '../services/customFormsService';
import type { ImportedForm } from '../services/formBuilderApi';
import type { LibraryRow } from '../services/formGovernance';
import { CustomFormsApiContext } from '../shared/customFormsApi';
import { LibraryTemplateOfferEditor } from './LibraryTemplateOfferEditor';
import { starterText, templateLine } from './libraryRules';
import '../governance/governance.css';

/**
 * The import() calls here and below fetch the editor and the import dialog separately, instead of
 * loading them together with the list.
 */
const FormEditor = screen(async () => (await import('../editor/FormEditor')).FormEditor);
const PaperFormImportDialog = lazyDialog(() =>
  import('../import/PaperFormImportDialog').then(module => module.PaperFormImportDialog),
);

/**
 * Under this name it can be passed to the load and the actions as a plain { describe }.
 */
const describe = customFormsErrorText;

/**
 * Makes a column whose cell shows exactly its value, so the fallback text, such as 'Any' for no
 * departments, is part of the value as well and not just of what is drawn.
 */
const wrapping = (id: string, title: string, value: (row: LibraryRow) => string): Column<LibraryRow> => ({
  id,
  title,
  value,
  cell: row => <span className="fg-wrapping">{value(row)}</span>,
});

const columns: Column<LibraryRow>[] = [
  {
    id: 'name',
    title: 'Template',
    value: row => row.name,
    cell: row => (
      <div className="fg-template">
        <CellLines>
          <b>{row.name}</b>
          <small>{templateLine(row)}</small>
          {!row.canEdit && <small>{row.editRefusal}</small>}
        </CellLines>
      </div>
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: row => row.status,
    // Anything that is neither active nor draft is shown as Retired.
    cell: ({ status }) => {
      if (status === 'active') return <Tag color="good">Live</Tag>;
      return status === 'draft' ? <Tag color="neutral">Draft</Tag> : <Tag color="neutral">Retired</Tag>;
    },
  },
  {
    id: 'offered',
    title: 'Offered',
    value: row => row.tiersLabel,
    // The dash is for the eye only; the value of a template offered at no level stays empty.
    cell: row => <CellLines>{row.tiersLabel || '—'}</CellLines>,
  },
  wrapping('departments', 'Departments', row => row.departmentCodes.join(', ') || 'Any'),
  wrapping('countries', 'Countries', row => row.countriesLabel || 'All countries'),
  { id: 'copies', title: 'Copies', value: row => row.copies ?? 0 },
];

/**
 * The imported case carries its draft and pages itself, as there is no template id yet to load
 * them by. Its at is the time of the import and tells one import from the next.
 */
type View =
  | { is: 'list' }
  | { is: 'template'; id: string }
  | { is: 'imported'; result: ImportedForm; pages: readonly ImportedPage[]; at: number };

/**
 * Pages such as Word or text files come without an address and are passed over.
 */
const freePages = (pages: readonly ImportedPage[]): void => {
  for (const { url } of pages) if (url) URL.revokeObjectURL(url);
};

interface FormLibraryPanelProps extends Banners {
  /** The starter library is for every country: only who governs all of them installs it. */
  mayInstall: boolean;
}

/** The templates that every facility can copy, as the health authorities keep them. */
export function FormLibraryPanel({ mayInstall, setError, setNotice }: FormLibraryPanelProps) {
  const [view, setView] = useState<View>({ is: 'list' });
  const [isImporting, setImporting] = useState(false);
  const library = useBannerLoad(setError, {
    load: async () => {
      // Both requests run at the same time, and if either fails the whole load fails, since the
      // editor needs meta as much as the list needs the templates.
      const [templates, meta] = await Promise.all([formLibraryApi.templates(), formLibraryApi.meta()]);
      return { templates, meta };
    },
    describe,
  });
  // Going back from an unsaved import is the last use of its pages, so they are freed here. The
  // reload brings in whatever the editor has changed.
  const toList = () => {
    if (view.is === 'imported') freePages(view.pages);
    setView({ is: 'list' });
    void library.reload();
  };
  // Serves a click in the list, a newly created or copied template, and an imported draft once it
  // has been created. In that last case the view is still 'imported', so its pages are freed
  // before it is replaced.
  const open = (id: string) => {
    if (view.is === 'imported') freePages(view.pages);
    void library.reload();
    // Not every answer names what was made; the list has it.
    setView(id ? { is: 'template', id } : { is: 'list' });
  };
  return (
    <CustomFormsApiContext value={formLibraryApi}>
      <Loaded from={library} failed="The form library could not be loaded.">
        {({ templates, meta }) => {
          if (view.is === 'list')
            return (
              <TemplateList
                templates={templates}
                mayInstall={mayInstall}
                onOpen={open}
                onImport={() => setImporting(true)}
                reload={library.reload}
                setError={setError}
                setNotice={setNotice}
              />
            );
          // May find nothing for a template made a moment ago, until the reload brings it. The
          // form editor below goes by the id alone and opens anyway; the offer editor appears once
          // the row is there.
          const template = view.is === 'template' && templates.find(({ _id }) => _id === view.id);
          return (
            <div className="fg-stack">
              {template && (
                <LibraryTemplateOfferEditor
                  key={template._id}
                  template={template}
                  setError={setError}
                  onSaved={({ tiersLabel, countriesLabel }) => {
                    // Both labels can be empty: no level and no countries read as “Offered at no
                    // level · All countries.”
                    setNotice(
                      `Offered at ${tiersLabel || 'no level'} · ${countriesLabel || 'All countries'}.`,
                    );
                    void library.reload();
                  }}
                />
              )}
              <Awaited fallback={<SkeletonRows />}>
                {view.is === 'template' ? (
                  <FormEditor key={view.id} formId={view.id} meta={meta} onBack={toList} />
                ) : (
                  <FormEditor key={view.at} imported={view} meta={meta} onBack={toList} onCreated={open} />
                )}
              </Awaited>
            </div>
          );
        }}
      </Loaded>
      {isImporting && (
        <PaperFormImportDialog
          onClose={() => setImporting(false)}
          onImported={(result, pages) => {
            // The dialog gave up its page addresses just before this call, so closing it does not
            // free them; from here toList and open do.
            setImporting(false);
            // The time becomes the key of the editor, so another import starts with a fresh editor
            // instead of the state of the one before.
            setView({ is: 'imported', result, pages, at: Date.now() });
          }}
        />
      )}
    </CustomFormsApiContext>
  );
}

/**
 * Takes the panel's own props as well, because the list reports through the same banners and shows
 * the install button by the same right.
 */
interface TemplateListProps extends FormLibraryPanelProps {
  templates: readonly LibraryRow[];
  onOpen: (id: string) => void;
  onImport: () => void;
  reload: () => Promise<void>;
}

function TemplateList(props: TemplateListProps) {
  const { templates, mayInstall, onOpen, onImport, reload, setError, setNotice } = props;
  const banners = { setError, setNotice };
  // Undefined means that no name is being asked for. Without from the line makes a new template
  // and stands above the table; with from it makes a copy and stands below that row.
  const [line, setLine] = useState<{ from?: LibraryRow; name: string }>();
  const install = useBannerAction(banners, async () => starterText(await formLibraryApi.installStarters()), {
    describe,
    reload: { reload },
  });
  // One action for both directions: a retired template is restored, any other is retired. Drafts
  // do not get here, as their row offers neither step.
  const step = useBannerAction(
    banners,
    async ({ _id, status }: LibraryRow) => {
      await (status === 'retired' ? formLibraryApi.restore(_id) : formLibraryApi.retire(_id));
    },
    { describe, reload: { reload } },
  );
  // Needs no reload of its own, unlike the two actions above, because onOpen reloads the list
  // while it changes the view.
  const create = useBannerAction(
    banners,
    async (name: string, from?: LibraryRow) => {
      // Spreading undefined adds nothing, so a new template is sent without a fromFormId key at
      // all.
      const { _id } = await formLibraryApi.create({ name, ...(from && { fromFormId: from._id }) });
      setLine(undefined);
      onOpen(_id);
      return from
        ? `Copied “${from.name}”. The copy is offered only in your countries; the shared template is unchanged.`
        : undefined;
    },
    { describe },
  );
  // The name form for both uses. The label is shown for a copy only, which is why the call for a
  // new template can pass ''.
  const nameLine = (submit: string, label: string) =>
    line && (
      <form
        className="fg-row"
        onSubmit={event => {
          // Keeps the browser from submitting the form itself and reloading the page.
          event.preventDefault();
          // Length is counted after trimming, as for the button: 'a ' is one character and is not
          // sent, while ' ab ' goes out as 'ab'.
          if (line.name.trim().length >= 2) void create.run(line.name.trim(), line.from);
        }}
      >
        <TextInput
          label={line.from && label}
          aria-label="Template name"
          placeholder="Template name"
          className="fg-wide"
          autoFocus
          value={line.name}
          onChange={event => setLine({ ...line, name: event.currentTarget.value })}
        />
        <Button type="submit" loading={create.busy} disabled={line.name.trim().length < 2}>
          {submit}
        </Button>
        <Button variant="default" disabled={create.busy} onClick={() => setLine(undefined)}>
          Cancel
        </Button>
      </form>
    );
  return (
    <PageCard
      title="Form library"
      flush
      tools={
        <div className="fg-row">
          {mayInstall && (
            <Button variant="default" loading={install.busy} onClick={() => void install.run()}>
              Install starter library
            </Button>
          )}
          <Button variant="default" onClick={onImport}>
            Import a paper form…
          </Button>
          <Button onClick={() => setLine({ name: '' })}>+ New template</Button>
        </div>
      }
    >
      <div className="fg-stack" style={{ padding: '12px 16px' }}>
        <p className="fg-note">
          Templates every facility can copy into its own Form Builder, offered by level and department.
          Publishing a new version shows “Update available” on the copies.
        </p>
        {line && !line.from && nameLine('Create', '')}
      </div>
      <DataTable
        label="Form library"
        rows={templates}
        columns={columns}
        people
        openKey={line?.from?._id}
        next={row =>
          row.canEdit
            ? { label: 'Edit', onClick: () => onOpen(row._id) }
            : {
                label: 'Copy to my countries',
                hint: row.editRefusal,
                // Suggests a name that can be changed: a row called Triage starts as “Triage (my
                // countries)”. Choosing another row replaces the line, so one copy is named at a
                // time.
                onClick: () => setLine({ from: row, name: `${row.name} (my countries)` }),
              }
        }
        actions={row => [
          !row.canEdit && { label: 'Edit', disabled: true, hint: row.editRefusal, onClick: () => {} },
          row.canEdit &&
            row.status !== 'draft' && {
              label: row.status === 'retired' ? 'Restore' : 'Retire',
              disabled: step.busy,
              // The action reads the status from this row, the same one that chose the label, so
              // the word on the button and the step taken agree.
              onClick: () => void step.run(row),
            },
        ]}
        below={row =>
          row._id === line?.from?._id && nameLine('Copy', `Copy “${row.name}” to your countries as:`)
        }
        empty={
          mayInstall
            ? 'The library is empty. Install the starter library, or make a template.'
            : 'The library is empty. Make a template.'
        }
      />
    </PageCard>
  );
}
