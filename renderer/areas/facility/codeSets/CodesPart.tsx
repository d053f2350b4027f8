/*
 * Lists the codes or the search words of one code set, page by page, with a search box and a panel
 * for importing more. SetRows does the loading, paging and importing for both lists, while
 * CodesPart and SearchWordsPart give it columns, a loader and texts. CodesPart adds editing and
 * removing, and gets the loaded rows back through the children function so that its dialog can
 * reload them. What a user may do comes from the capabilities passed in as can.
 */
import { Button, Select, Textarea, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconFileUpload } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { isBlank, type Page } from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { DataTable, type DataTableProps } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  type CodeSetEntry,
  type CodeSetIndexTerm,
  type CodeSetRecord,
  codeSetsService,
} from '../services/codeSetsService';
import { CROSSWALK_REVIEW_LABELS } from '../vocabulary';
import { CODES_PER_PAGE, type codeSetCapabilities, type ImportKind } from './codeSetRules';
import { ImportPanel } from './ImportPanel';

interface PartProps {
  set: CodeSetRecord;
  /**
   * Decides whether the import button and the row actions appear; the parts here make no check of
   * their own.
   */
  can: ReturnType<typeof codeSetCapabilities>;
  /** The counts above. */
  reload: Pick<LoadedState<unknown>, 'reload'>;
}

/**
 * A function and not a constant, so that the same column can be typed for codes and for search
 * words alike.
 */
const review = <Row extends { reviewStatus: string }>(): Column<Row> => ({
  id: 'review',
  title: 'Review',
  sortable: false,
  value: row => CROSSWALK_REVIEW_LABELS.label(row.reviewStatus),
});

const codeColumns: Column<CodeSetEntry>[] = [
  { id: 'code', title: 'Code', sortable: false, width: 90, value: row => row.printedCode, whole: true },
  { id: 'display', title: 'Description', sortable: false, value: row => row.display, whole: true },
  { id: 'range', title: 'Stands for', sortable: false, value: row => row.range, whole: true },
  {
    id: 'section',
    title: 'Section',
    sortable: false,
    // Joins only what is there: "A" and "B" give "A · B", "A" alone gives "A", and neither gives
    // an empty text, which lets SetRows drop the column.
    value: row => [row.section, row.subsection].filter(Boolean).join(' · '),
  },
  { id: 'secondary', title: 'Second code', sortable: false, value: row => row.secondaryCode },
  review(),
];

const wordColumns: Column<CodeSetIndexTerm>[] = [
  { id: 'term', title: 'Search word', sortable: false, value: row => row.term, whole: true },
  { id: 'code', title: 'Code', sortable: false, value: row => row.code },
  { id: 'secondary', title: 'Second code', sortable: false, value: row => row.secondaryCode },
  review(),
  { id: 'notes', title: 'Notes', sortable: false, value: row => row.notes },
];

interface SetRowsProps<Row> extends PartProps, Pick<DataTableProps<Row>, 'label' | 'columns' | 'actions'> {
  /**
   * Called as a plain function, so a service method passed here has to work without its own this.
   */
  load: (set: string, query: ReadQuery, signal: AbortSignal) => Promise<Page<Row>>;
  search: string;
  kind: ImportKind;
  mayImport: boolean;
  empty: string;
  /** Dialogs, given the way to load the rows anew. */
  children?: (rows: LoadedState<Page<Row>>) => ReactNode;
}

/** What a list holds, as its server finds and pages it, and the sheet by which it grows. */
function SetRows<Row>(props: SetRowsProps<Row>) {
  // The text typed runs ahead of the text searched for, and while the two differ the table is
  // marked as outdated. An import reloads both these rows and the counts of the parent.
  const { set, load, search, kind, mayImport, empty, children, reload, label, columns, actions } = props;
  const [typed, setTyped] = useState('');
  // Trimming comes first, so a space at the end starts no new search. With leading set, the first
  // change goes through at once and quick ones after it wait until 200 ms pass without typing.
  const [text] = useDebouncedValue(typed.trim(), 200, { leading: true });
  const [page, setPage] = useState(1);
  const [isImporting, setImporting] = useState(false);
  const rows = useLoaded({
    choice: [set._id],
    view: [text, page],
    // An empty search is sent as undefined, which asks for the unfiltered list.
    load: signal => load(set._id, { search: text || undefined, page, limit: CODES_PER_PAGE }, signal),
    changes: ['codeSets'],
  });
  // Columns are judged by the page at hand: if none of its rows has a second code, that column is
  // left out, and it can return on the next page. While nothing is loaded or the page is empty,
  // all columns stay, so the headings remain.
  const listed = rows.data?.rows;
  // Most lists have neither sections nor second codes, whose columns would push the others out of sight.
  const shown = useMemo(
    () => columns.filter(({ value }) => !listed?.length || listed.some(row => !isBlank(value?.(row)))),
    [columns, listed],
  );
  return (
    <>
      <Toolbar
        right={
          mayImport &&
          !isImporting && (
            <Button
              variant="default"
              size="xs"
              leftSection={<IconFileUpload size={14} />}
              onClick={() => setImporting(true)}
            >
              {kind === 'index' ? 'Import search words…' : 'Import codes…'}
            </Button>
          )
        }
      >
        <SearchBox
          value={typed}
          placeholder={search}
          onChange={value => {
            setTyped(value);
            // A new search has its own pages; staying on page 4 could ask for a page that the
            // shorter result does not have.
            setPage(1);
          }}
        />
      </Toolbar>
      {isImporting && (
        <ImportPanel
          set={set}
          kind={kind}
          onDone={() => void Promise.all([rows.reload(), reload.reload()])}
          onClose={() => setImporting(false)}
        />
      )}
      <Loaded from={rows} failed={`${label} could not be loaded.`}>
        {found => (
          <DataTable
            label={label}
            rows={found.rows}
            columns={shown}
            actions={actions}
            outdated={text !== typed.trim()}
            filtered={text !== ''}
            onClearFilters={() => setTyped('')}
            empty={empty}
            pages={{ page, size: CODES_PER_PAGE, total: found.total ?? found.rows.length, onPage: setPage }}
          />
        )}
      </Loaded>
      {children?.(rows)}
    </>
  );
}

export function CodesPart(props: PartProps) {
  const { set, can } = props;
  // The row whose dialog is open, or undefined for none. Its id is the key of the dialog, so
  // another row starts with a fresh draft.
  const [edited, setEdited] = useState<CodeSetEntry>();
  const prompt = usePrompt();
  const remove = useAction(
    async ({ _id, code, display }: CodeSetEntry) => {
      // Nothing is sent before the user agrees. A refusal ends the action with an empty text in
      // place of the sentence about the removal.
      const agreed = await prompt.confirm({
        title: `Remove ${code}?`,
        message: `${code} ${display} can no longer be picked from ${set.name} v ${set.version}, and what leads to it counts nowhere. Records keep it.`,
        confirmLabel: 'Remove',
        danger: true,
      });
      if (agreed) await codeSetsService.removeEntry(_id);
      return agreed ? `${code} removed` : '';
    },
    { reload: props.reload, done: text => text },
  );
  return (
    <>
      <ActionError of={remove} />
      <SetRows
        {...props}
        label="Codes"
        columns={codeColumns}
        load={codeSetsService.listEntries}
        search="Code or description"
        kind="codes"
        mayImport={can.canImportCodes}
        empty="No codes yet"
        actions={
          can.canReviewCodes
            ? row => [
                { label: 'Edit…', onClick: () => setEdited(row) },
                {
                  label: 'Remove…',
                  danger: true,
                  disabled: remove.busy,
                  onClick: () => void remove.run(row),
                },
              ]
            : undefined
        }
      >
        {rows =>
          edited && (
            <EditCode
              key={edited._id}
              set={set}
              entry={edited}
              reload={rows}
              onClose={() => setEdited(undefined)}
            />
          )
        }
      </SetRows>
    </>
  );
}

/**
 * Offers no row actions: search words are read here and grow by import alone.
 */
export const SearchWordsPart = (props: PartProps) => (
  <SetRows
    {...props}
    label="Search words"
    columns={wordColumns}
    load={codeSetsService.listIndexTerms}
    search="Word or code"
    kind="index"
    mayImport={props.can.canImportIndex}
    empty="No search words yet"
  />
);

/**
 * Here reload is given the rows of the list and not the counts that CodesPart itself receives.
 */
interface EditCodeProps extends Pick<PartProps, 'set' | 'reload'> {
  entry: CodeSetEntry;
  onClose: () => void;
}

/**
 * The fields that can be edited. Both the first state of the draft and the later reading go
 * through it, so the two have the same shape and can be compared field by field.
 */
const codeForm = ({ display, range, notes, reviewStatus }: CodeSetEntry) => ({
  display,
  range,
  notes,
  reviewStatus,
});

/**
 * Edits one entry; the code itself is not among the fields and stands only in the title and the
 * messages.
 */
function EditCode({ set, entry, reload, onClose }: EditCodeProps) {
  const draft = useDraft({
    first: codeForm(entry),
    // Spaces alone count as no description. The other fields may stay empty.
    check: form => (form.display.trim() ? {} : { display: 'A code needs a description.' }),
    save: form => codeSetsService.updateEntry(entry._id, form),
    meanwhile: {
      read: async () => {
        // The entry is read through the list, by searching for its code. As the search may bring
        // other entries too, the id picks the right one.
        const { rows } = await codeSetsService.listEntries(set._id, { search: entry.code, limit: 200 });
        // Undefined when the entry is not among the rows found, for example because somebody
        // removed it meanwhile.
        const now = rows.find(({ _id }) => _id === entry._id);
        return now && codeForm(now);
      },
      parts: [
        { label: 'Description', fields: ['display'] },
        { label: 'Stands for', fields: ['range'] },
        {
          label: 'Review',
          fields: ['reviewStatus'],
          // Gives the label in place of the stored status, as the Review column does.
          text: form => CROSSWALK_REVIEW_LABELS.label(form.reviewStatus),
        },
        { label: 'Notes', fields: ['notes'] },
      ],
    },
    done: `${entry.code} saved`,
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title={`Code ${entry.code}`} draft={draft} submit="Save" onClose={onClose}>
      <TextInput label="Description" withAsterisk mb="md" {...draft.field('display')} />
      <TextInput
        label="Stands for"
        description="ICD-10 codes, such as A15–A19, B90"
        mb="md"
        {...draft.field('range')}
      />
      <Select
        label="Review"
        clearable
        data={CROSSWALK_REVIEW_LABELS.options}
        mb="md"
        {...choiceOf(draft, 'reviewStatus')}
      />
      <Textarea label="Notes" autosize minRows={2} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
