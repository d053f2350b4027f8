import { Button, Code, Group, Select } from '@mantine/core';
import { IconFileUpload, IconPlus, IconRefresh } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { asNumber } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ImportDialog } from '#ui/files/ImportDialog';
import { readSheet } from '#ui/files/readSheet';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { diagnosticsProvidersService } from '../../services/diagnosticsProvidersService';
import type { CatalogItem } from '../../services/externalDiagnosticsService';
import { type CatalogSync, providerCatalogService } from '../../services/providerCatalogService';
import { readPages } from '../../shared/requests/readPages';
import { AddTestDialog } from './AddTestDialog';
import {
  CATALOG_MAPPING_STATUSES,
  type CatalogSheet,
  DOMAINS,
  NO_VALID_ROWS,
  parseCatalogCsv,
} from './catalogRules';
import { MappingDialog } from './MappingDialog';

const columns: Column<CatalogItem>[] = [
  { id: 'name', title: 'Test', value: item => item.name, whole: true },
  { id: 'code', title: 'Local code', value: item => item.localCode },
  {
    id: 'domain',
    title: 'Domain',
    value: item => DOMAINS.find(({ value }) => value === item.domain)?.label ?? item.domain,
  },
  {
    id: 'standard',
    title: 'Standard code',
    value: item => [item.standardSystem, item.standardCode].filter(Boolean).join(' ') || '—',
  },
  {
    id: 'price',
    title: 'Price',
    value: item => asNumber(item.price),
    cell: item => (asNumber(item.price) === undefined ? '—' : formatMoney(asNumber(item.price))),
    align: 'right',
  },
  { id: 'aoe', title: 'Questions', value: item => (item.aoeRequired ? 'Yes' : 'No') },
  {
    id: 'mapping',
    title: 'Mapping',
    value: item => CATALOG_MAPPING_STATUSES.label(item.mappingStatus),
    cell: item => <CATALOG_MAPPING_STATUSES.Badge of={item.mappingStatus} />,
  },
];

const imported = ({ total, mapped = 0, unmapped = 0 }: CatalogSync): string =>
  total === undefined
    ? 'Tests imported'
    : `Imported ${total} test(s) — ${mapped} auto-mapped, ${unmapped} need mapping`;

const TABS = [
  { value: 'all', label: 'All' },
  { value: 'unmapped', label: 'Unmapped' },
  { value: 'review', label: 'Review' },
  { value: 'mapped', label: 'Mapped' },
] as const;
type Tab = (typeof TABS)[number]['value'];

/** What each provider offers. Clinicians can order what has a standard code. */
export function ProviderCatalogSection() {
  const [chosen, setChosen] = useKept('provider catalogue', '');
  const [tab, setTab] = useState<Tab>('all');
  const [search, setSearch] = useState('');
  const [dialog, setDialog] = useState<'import' | 'add' | CatalogItem>();
  const prompt = usePrompt();
  const providers = useLoaded({
    load: signal => diagnosticsProvidersService.listProviders({}, signal),
    changes: ['providers'],
  });
  const provider = providers.data?.find(({ id }) => id === chosen) ?? providers.data?.[0];
  const providerId = provider?.id ?? '';
  const catalogue = useLoaded({
    choice: [providerId],
    when: providerId !== '',
    load: signal =>
      readPages((page, limit) =>
        providerCatalogService.listProviderCatalog(providerId, { page, limit }, signal),
      ),
    changes: ['provider-catalog'],
  });
  const copy = useAction(() => providerCatalogService.syncCatalogFromVelto(providerId), {
    done: imported,
    failed: 'The catalogue could not be copied.',
    reload: catalogue,
  });
  const approve = useAction((item: CatalogItem) => providerCatalogService.approveCatalogItem(item.id), {
    done: 'Mapping approved — item is now orderable',
    reload: catalogue,
  });
  const remove = useAction(
    async (item: CatalogItem) => {
      const isSure = await prompt.confirm({
        title: `Delete “${item.name}”?`,
        message: 'Nobody can order it any more. Orders that were made stay.',
        confirmLabel: 'Delete test',
        cancelLabel: 'Keep test',
        danger: true,
      });
      if (!isSure) return '';
      await providerCatalogService.deleteCatalogItem(item.id);
      return `“${item.name}” deleted`;
    },
    { done: text => text, reload: catalogue },
  );

  const all = catalogue.data?.rows ?? [];
  const fitting = useMemo(
    () => searchRows(all, search, item => [item.name, item.localCode, item.standardCode].join(' ')),
    [all, search],
  );
  const inTab = (item: CatalogItem, wanted: Tab) => wanted === 'all' || item.mappingStatus === wanted;
  const close = () => setDialog(undefined);

  return (
    <>
      <ActionError of={copy} />
      <ActionError of={approve} />
      <ActionError of={remove} />
      {providers.error && !providers.data && (
        <LoadFailed
          error={providers.error}
          what="The providers could not be loaded."
          onRetry={providers.reload}
        />
      )}
      <PageCard flush>
        <Toolbar
          right={
            provider && (
              <Group gap="xs">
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
              </Group>
            )
          }
        >
          <Select
            aria-label="Provider"
            placeholder="Select a provider first"
            data={(providers.data ?? []).map(({ id, name }) => ({ value: id, label: name ?? id }))}
            value={provider?.id ?? null}
            onChange={id => setChosen(id ?? '')}
            allowDeselect={false}
            w={230}
          />
          <SearchBox value={search} onChange={setSearch} placeholder="Test or code" width={180} />
          <ViewTabs
            label="Mapping"
            value={tab}
            onChange={setTab}
            options={TABS.map(option => ({
              ...option,
              count: catalogue.data && fitting.filter(item => inTab(item, option.value)).length,
            }))}
          />
        </Toolbar>
        <Loaded
          from={catalogue}
          failed="The catalogue could not be loaded."
          isEmpty={({ rows }) => rows.length === 0}
          empty={
            <EmptyState
              type="data"
              title="This provider offers nothing yet"
              description="Import its price list, or add tests one by one."
              size="small"
            />
          }
        >
          {() => (
            <DataTable
              name="provider catalogue"
              label="Catalogue"
              rows={fitting.filter(item => inTab(item, tab))}
              columns={columns}
              pageSize={25}
              filtered={search.trim() !== '' || tab !== 'all'}
              onClearFilters={() => {
                setSearch('');
                setTab('all');
              }}
              next={item =>
                item.mappingStatus === 'review'
                  ? { label: 'Approve', onClick: () => void approve.run(item), disabled: approve.busy }
                  : {
                      label: item.mappingStatus === 'mapped' ? 'Edit' : 'Map',
                      onClick: () => setDialog(item),
                    }
              }
              actions={item => [
                item.mappingStatus === 'review' && { label: 'Edit mapping', onClick: () => setDialog(item) },
                { label: 'Delete', danger: true, onClick: () => void remove.run(item) },
              ]}
            />
          )}
        </Loaded>
      </PageCard>
      {provider && dialog === 'import' && (
        <ImportDialog<CatalogSheet>
          title={`Import the catalogue of ${provider.name}`}
          template={{
            name: 'catalogue.csv',
            content: 'localCode,name,domain,standardSystem,standardCode,price,specimen,modality,aoe\n',
          }}
          read={async file => {
            const sheet = parseCatalogCsv(await readSheet(file));
            if (sheet.items.length === 0) throw new Error(NO_VALID_ROWS);
            return sheet;
          }}
          check={async ({ items, remarks }) => ({
            ready: items.length,
            summary: `${items.length} to import · ${remarks.filter(({ wrong }) => wrong).length} left out`,
            rows: remarks,
          })}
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
      {provider && dialog === 'add' && (
        <AddTestDialog provider={provider} reload={catalogue} onClose={close} />
      )}
      {typeof dialog === 'object' && <MappingDialog item={dialog} reload={catalogue} onClose={close} />}
    </>
  );
}
