/*
 * The page that lists service packages, with summary tiles above a searchable table. Packages and
 * summary are two separate loads, and both are reloaded after a save or a status action so that
 * tiles and rows stay in step. One `opened` state decides whether the card or the editor is shown,
 * so the two are never open together. Creating, editing and deactivating are offered only where
 * `rights.mayDecide` holds, while the card can be opened without it.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { StateTag } from '#ui/badges/StateTag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { moneyColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { packagesService, type ServicePackage } from '../services/packagesService';
import { useBillingRights } from '../shared/useBillingRights';
import { PACKAGE_CATEGORIES } from '../vocabulary';
import { PackageCardModal } from './PackageCardModal';
import { PackageEditorModal } from './PackageEditorModal';
import { fitsSearch } from './packageRules';

const columns: Column<ServicePackage>[] = [
  { id: 'code', title: 'Code', value: row => row.code },
  {
    id: 'name',
    title: 'Name',
    // The plain name is the column's value; the count of included items is added only in the cell
    // below and is not part of the value.
    value: row => row.name,
    cell: ({ name, components }) => (
      <CellLines>
        {name}
        {components.length > 0 && <small>{counted(components.length, 'item')} included</small>}
      </CellLines>
    ),
  },
  { id: 'category', title: 'Category', value: row => PACKAGE_CATEGORIES.label(row.category) },
  moneyColumn('price', 'Price', row => row.price),
  {
    id: 'status',
    title: 'Status',
    // The value uses the same words as the tag in the cell, so the column's text and what is seen
    // agree. Change both together.
    value: row => (row.isActive ? 'Active' : 'Inactive'),
    cell: row => <StateTag>{row.isActive ? 'Active' : 'Inactive'}</StateTag>,
  },
];

const deactivate = statusActionOf<ServicePackage>()({
  label: 'Deactivate',
  title: 'Deactivate package?',
  tone: 'critical',
  keep: 'Keep package',
  warn: ({ name }) =>
    `"${name}" will no longer be selectable on new invoices. Existing invoices are unaffected.`,
  needsConnection: true,
  // Limits the action to active packages, so a row that is already inactive does not get it.
  when: ({ isActive }) => isActive,
  send: ({ id }) => packagesService.deactivatePackage(id),
  done: 'Package deactivated.',
  failed: 'Failed to deactivate.',
});

/**
 * The editor without `known` means a new package. A card needs `known`: without it nothing is
 * rendered.
 */
type Opened = { name: 'card' | 'editor'; known?: ServicePackage };
const CHANGES = ['service-packages'];

/** Bundles that are billed at one price. */
export function ServicePackagesPanel() {
  const [search, setSearch] = useKept('billing packages', '');
  const [opened, setOpened] = useState<Opened>();
  const rights = useBillingRights();
  const packages = useLoaded({ load: signal => packagesService.listPackages(signal), changes: CHANGES });
  // The tiles come from their own call and not from the table rows, so searching does not change
  // the figures, and either load can fail while the other still shows.
  const summary = useLoaded({ load: signal => packagesService.getPackageSummary(signal), changes: CHANGES });
  // Both loads are handed over for reloading because a deactivation changes the row's status as
  // well as the active and inactive counts.
  const status = useStatusActions<ServicePackage>({ about: ({ name }) => name, reload: [packages, summary] });
  const close = () => setOpened(undefined);
  const create = () => setOpened({ name: 'editor' });
  // Closes the editor first and then starts both reloads without waiting for them, so the dialog
  // does not stay open while the lists are read.
  const saved = () => {
    close();
    void packages.reload();
    void summary.reload();
  };
  const figures = summary.data;
  // Tells the tiles a failed summary (null) from one that has not arrived (undefined). The counts
  // fall back to it with `??`, so a real count of 0 is still shown as 0.
  const missing = summary.error ? null : undefined;
  // The button for a first package appears only with the right to decide, just as the one in the
  // page header does.
  const empty = (
    <EmptyState
      type="billing"
      title="No Packages Yet"
      description="Create fixed-price bundles patients can be billed with a single line."
      action={rights.mayDecide ? { label: 'New Package', onClick: create } : undefined}
    />
  );
  // Edit in the card sets `opened` to the editor with the same package, which unmounts the card
  // and mounts the editor in its place. The editor therefore starts with a fresh draft of that
  // package.
  return (
    <>
      <PageHeader title="Service Packages">
        {rights.mayDecide && <Button onClick={create}>+ New Package</Button>}
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Active packages', value: figures?.activeCount ?? missing },
          { label: 'Categories', value: figures?.categories ?? missing },
          {
            label: `Price range${figures ? ` (avg ${formatMoney(figures.avgPrice)})` : ''}`,
            value: figures
              ? `${formatMoney(figures.minPrice, { decimals: 0 })} – ${formatMoney(figures.maxPrice, { decimals: 0 })}`
              : missing,
          },
          { label: 'Inactive', value: figures?.inactiveCount ?? missing },
        ]}
      />
      <ActionError of={status} />
      <PageCard flush>
        <Toolbar>
          <SearchBox value={search} onChange={setSearch} placeholder="Search packages by name or code…" />
        </Toolbar>
        <Loaded from={packages} failed="The packages could not be loaded." empty={empty}>
          {rows => (
            <DataTable
              label="Packages"
              name="packages"
              people
              rows={rows.filter(each => fitsSearch(each, search))}
              columns={columns}
              filtered={search.trim() !== ''}
              onClearFilters={() => setSearch('')}
              onOpen={known => setOpened({ name: 'card', known })}
              openLabel="View included items"
              actions={known =>
                rights.mayDecide
                  ? [
                      { label: 'Edit', onClick: () => setOpened({ name: 'editor', known }) },
                      ...status.rowActions(known, [deactivate]),
                    ]
                  : []
              }
            />
          )}
        </Loaded>
      </PageCard>
      {status.dialog}
      {opened?.name === 'editor' && (
        <PackageEditorModal known={opened.known} onClose={close} onSuccess={saved} />
      )}
      {opened?.name === 'card' && opened.known && (
        <PackageCardModal
          known={opened.known}
          onClose={close}
          onEdit={rights.mayDecide ? () => setOpened({ name: 'editor', known: opened.known }) : undefined}
        />
      )}
    </>
  );
}
