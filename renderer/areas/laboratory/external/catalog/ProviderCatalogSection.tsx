/*
 * Shows the catalogue of one provider at a time and lets permitted users import, add, map, approve
 * and delete tests. The outer component loads the providers and settles which one is shown; the
 * inner one holds that provider's rows, the open dialog and the actions. Rows are read from the
 * server without search or filter, which are then applied here. Changes go to the service, and the
 * register is handed on as the thing to reload afterwards.
 */
import { Button, Code, Select } from '@mantine/core';
import { IconFileUpload, IconPlus, IconRefresh } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ImportDialog } from '#ui/files/ImportDialog';
import { readSheet } from '#ui/files/readSheet';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn, moneyColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { diagnosticsProvidersService, type ProviderRecord } from '../../services/diagnosticsProvidersService';
import type { CatalogItem } from '../../services/externalDiagnosticsService';
import { type CatalogSync, providerCatalogService } from '../../services/providerCatalogService';
import { readPages } from '../../shared/requests/readPages';
import { AddTestDialog } from './AddTestDialog';
import {
  CATALOG_MAPPING_STATUSES,
  type CatalogSheet,
  changedCodes,
  DOMAINS,
  NO_VALID_ROWS,
  parseCatalogCsv,
} from './catalogRules';
import { MappingDialog } from './MappingDialog';

const columns: Column<CatalogItem>[] = [
  { id: 'name', title: 'Test', value: item => item.name, whole: true },
  { id: 'code', title: 'Local code', value: item => item.localCode },
  { id: 'domain', title: 'Domain', value: item => DOMAINS.label(item.domain) },
  {
    id: 'standard',
    title: 'Standard code',
    // Empty parts are dropped before joining, so a code without a system has no leading blank;
    // with neither, a dash is shown.
    value: item => [item.standardSystem, item.standardCode].filter(Boolean).join(' ') || '—',
  },
  moneyColumn('price', 'Price', item => item.price),
  { id: 'aoe', title: 'Questions', value: item => (item.aoeRequired ? 'Yes' : 'No') },
  badgeColumn('mapping', 'Mapping', item => item.mappingStatus, CATALOG_MAPPING_STATUSES),
];

/**
 * Serves both the copy and the file import. A total of 12 with 9 mapped and 3 unmapped reads
 * "Imported 12 test(s) — 9 auto-mapped, 3 need mapping"; without a total no numbers are claimed.
 */
const imported = ({ total, mapped = 0, unmapped = 0 }: CatalogSync): string =>
  total === undefined
    ? 'Tests imported'
    : `Imported ${total} test(s) — ${mapped} auto-mapped, ${unmapped} need mapping`;

/**
 * The filter's starting value; "all" is no mapping status but the word that isIn lets everything
 * through for.
 */
const ALL = { mapping: 'all' };
const TABS = [{ value: 'all', label: 'All' }, ...CATALOG_MAPPING_STATUSES.options];
/**
 * Used by the filter and by the counts on the tabs, so that a tab's number follows the same rule
 * as its rows.
 */
const isIn = ({ mappingStatus }: CatalogItem, mapping: string) =>
  mapping === 'all' || mappingStatus === mapping;

const HERE: FilteredHere<CatalogItem, typeof ALL> = {
  // The search looks through these three texts joined by blanks; a missing standard code adds
  // nothing.
  textOf: item => [item.name, item.localCode, item.standardCode].join(' '),
  fits: (item, { mapping }) => isIn(item, mapping),
};

/** What each provider offers. Clinicians can order what has a standard code. */
export function ProviderCatalogSection() {
  // An empty id matches no provider, so the first one is shown until somebody chooses.
  const [chosen, setChosen] = useKept('provider catalogue', '');
  const providers = useLoaded({
    load: signal => diagnosticsProvidersService.listProviders({}, signal),
    changes: ['providers'],
  });
  return (
    <Loaded
      from={providers}
      failed="The providers could not be loaded."
      empty={
        <EmptyState
          title="No providers yet"
          description="Register one first: each has a catalogue of its own."
          size="small"
        />
      }
    >
      {rows => {
        // A kept id may belong to a provider that is no longer listed; the first one then takes
        // its place.
        const provider = rows.find(({ id }) => id === chosen) ?? rows[0];
        // The first row can be undefined as far as the types know, hence the check before the
        // catalogue is drawn.
        return (
          provider && (
            <Catalogue provider={provider}>
              <Select
                aria-label="Provider"
                data={rows.map(({ id, name }) => ({ value: id, label: name ?? id }))}
                value={provider.id}
                onChange={id => setChosen(id ?? '')}
                allowDeselect={false}
                w={230}
              />
            </Catalogue>
          )
        );
      }}
    </Loaded>
  );
}

interface CatalogueProps {
  provider: ProviderRecord;
  /** Where another provider is chosen. */
  children: ReactNode;
}

/**
 * The provider selector comes in as children, so it sits in the register's own toolbar while the
 * choice stays with the outer component.
 */
function Catalogue({ provider, children }: CatalogueProps) {
  // One state for three dialogs, so two can't be open together: a word opens the import or the new
  // test, an item opens its mapping, and undefined means none.
  const [dialog, setDialog] = useState<'import' | 'add' | CatalogItem>();
  const prompt = usePrompt();
  const catalogue = useRegister({
    name: 'provider catalogue',
    choice: [provider.id],
    // The register's query is ignored on purpose of the local filter: pages are read for the whole
    // catalogue, and the tab counts need those unfiltered rows.
    load: (_, signal) =>
      readPages((page, limit) =>
        providerCatalogService.listProviderCatalog(provider.id, { page, limit }, signal),
      ),
    filters: ALL,
    here: HERE,
    size: 25,
    changes: ['provider-catalog'],
  });
  const copy = useAction(() => providerCatalogService.syncCatalogFromVelto(provider.id), {
    done: imported,
    failed: 'The catalogue could not be copied.',
    reload: catalogue,
  });
  // Approving takes the mapping as it stands, without opening the dialog.
  const approve = useAction((item: CatalogItem) => providerCatalogService.approveCatalogItem(item.id), {
    done: 'Mapping approved — item is now orderable',
    reload: catalogue,
  });
  const remove = useAction(
    async (item: CatalogItem) => {
      // The request waits for the answer to this question.
      const isSure = await prompt.confirm({
        title: `Delete “${item.name}”?`,
        message: 'Nobody can order it any more. Orders that were made stay.',
        confirmLabel: 'Delete test',
        cancelLabel: 'Keep test',
        danger: true,
      });
      // Declining ends the action before anything is sent, with an empty text in place of a done
      // message.
      if (!isSure) return '';
      await providerCatalogService.deleteCatalogItem(item.id);
      return `“${item.name}” deleted`;
    },
    { done: text => text, reload: catalogue },
  );

  // Undefined until the first load is through; the tabs then show no counts.
  const all = catalogue.loaded.data?.rows;
  const close = () => setDialog(undefined);
  // Without this right the toolbar buttons, the next step and the row actions are all absent, and
  // the catalogue can only be read.
  const mayChange = usePermissions().has('diagnostic_provider', 'update');

  return (
    <>
      <ActionError of={copy} />
      <ActionError of={approve} />
      <ActionError of={remove} />
      <Register
        of={catalogue}
        label="Catalogue"
        columns={columns}
        failed="The catalogue could not be loaded."
        tools={
          mayChange && (
            <>
              {provider.veltoConnected && (
                <Button
                  variant="default"
                  leftSection={<IconRefresh size={16} />}
                  loading={copy.busy}
                  onClick={() => void copy.run()}
                >
                  Copy from Velto
                </Button>
              )}
              <Button
                variant="default"
                leftSection={<IconFileUpload size={16} />}
                onClick={() => setDialog('import')}
              >
                Import CSV
              </Button>
              <Button leftSection={<IconPlus size={16} />} onClick={() => setDialog('add')}>
                Add test
              </Button>
            </>
          )
        }
        next={
          mayChange
            ? item =>
                item.mappingStatus === 'review'
                  ? { label: 'Approve', onClick: () => void approve.run(item), disabled: approve.busy }
                  : {
                      label: item.mappingStatus === 'mapped' ? 'Edit' : 'Map',
                      // The item itself becomes the dialog state. A row under review offers
                      // "Approve" as its next step instead, and reaches this same dialog through
                      // "Edit mapping" in its actions.
                      onClick: () => setDialog(item),
                    }
            : undefined
        }
        actions={
          mayChange
            ? item => [
                item.mappingStatus === 'review' && { label: 'Edit mapping', onClick: () => setDialog(item) },
                {
                  label: 'Delete',
                  danger: true,
                  disabled: remove.busy,
                  // Disabled while a deletion is running, so a second one can't be started from
                  // any row meanwhile.
                  onClick: () => void remove.run(item),
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            title="This provider offers nothing yet"
            description="Import its price list, or add tests one by one."
            size="small"
          />
        }
      >
        {children}
        <SearchBox
          value={catalogue.search}
          onChange={catalogue.setSearch}
          placeholder="Test or code"
          width={180}
        />
        <ViewTabs
          label="Mapping"
          options={TABS.map(tab => ({ ...tab, count: all?.filter(item => isIn(item, tab.value)).length }))}
          {...catalogue.field('mapping')}
        />
      </Register>
      {dialog === 'import' && (
        <ImportDialog<CatalogSheet>
          title={`Import the catalogue of ${provider.name}`}
          template={{
            name: 'catalogue.csv',
            content: 'localCode,name,domain,standardSystem,standardCode,price,specimen,modality,aoe\n',
          }}
          read={async file => {
            const sheet = parseCatalogCsv(await readSheet(file));
            // A file without a single usable row stops here with a message, before there is
            // anything to check or apply.
            if (sheet.items.length === 0) throw new Error(NO_VALID_ROWS);
            return sheet;
          }}
          check={async sheet => {
            const { items, remarks } = sheet;
            // Compares the sheet with the rows already loaded. If they haven't arrived yet, it is
            // compared with an empty list.
            const changed = changedCodes(sheet, all ?? []);
            // Remarks marked wrong are counted as rows left out; the other remarks are doubts.
            const left = remarks.filter(({ wrong }) => wrong).length;
            // With 3 remarks, 1 of them wrong, and 2 changed codes, this is 3 - 1 + 2 = 4, and the
            // summary ends "1 left out · 4 to look at first". At 0 that last part is dropped.
            const doubtful = remarks.length - left + changed.length;
            return {
              ready: items.length,
              summary: `${items.length} to import · ${left} left out${doubtful ? ` · ${doubtful} to look at first` : ''}`,
              rows: [...remarks, ...changed].sort((a, b) => a.line - b.line),
            };
          }}
          apply={async ({ items }) =>
            imported(await providerCatalogService.syncProviderCatalog(provider.id, items))
          }
          reload={catalogue}
          onClose={close}
        >
          The file needs the columns <Code>localCode</Code> and <Code>name</Code>. Tests that are here already
          are brought up to date.
        </ImportDialog>
      )}
      {dialog === 'add' && <AddTestDialog provider={provider} reload={catalogue} onClose={close} />}
      {typeof dialog === 'object' && <MappingDialog item={dialog} reload={catalogue} onClose={close} />}
    </>
  );
}
