/*
 * Shows the facility's medicine list in two views, one for the medicines and one for their
 * formulary rules, and opens the dialogs that change it. The whole list is read up front, so
 * search, rule filter and counts work on rows held here. Stock is loaded separately and feeds the
 * rule columns, the summary and the filter. One state value says which dialog is open, and the
 * dialogs share the same set of follow-up steps: reload both loads, drop the ticks, close. Users
 * who may not edit get the same tables without selection or actions.
 */
import { Box, Button, Menu, Text } from '@mantine/core';
import { IconChevronDown, IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { idOf } from '#core/kit/answers';
import { getFacilityName } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { ChosenBar } from '#ui/table/ChosenBar';
import { DataTable } from '#ui/table/DataTable';
import { type FacilityDrug, pharmacyService } from '../services/pharmacyService';
import { AddFromPharmacyModal } from './AddFromPharmacyModal';
import { BulkChangeModal } from './BulkChangeModal';
import { CatalogueBrowserModal } from './CatalogueBrowserModal';
import { FormularyRuleModal } from './FormularyRuleModal';
import { MedicineFormModal } from './MedicineFormModal';
import { MedicinesCsvImportModal } from './MedicinesCsvImportModal';
import { formularyColumns, medicineColumns } from './medicineColumns';
import {
  canEditMedicineList,
  countByStatus,
  drugStockOf,
  FORMULARY_STATUSES,
  findMedicines,
  type MedicineFilter,
  medicineCount,
  medicineDisplayName,
  stockSentence,
} from './medicineList';
import { BulkRemoveModal, RemoveMedicineModal } from './RemoveMedicineModal';
import './medicines.css';

/**
 * One value for all dialogs, so two can't be open at once. The kinds that act on a single row
 * carry its medicine, while the bulk kinds take their ids from the ticks at the time of rendering.
 */
type Opened =
  | { kind: 'catalogue'; coreOnly: boolean }
  | { kind: 'pharmacy' | 'csv' | 'add' | 'bulkRule' | 'bulkDelete' }
  | { kind: 'edit' | 'rule' | 'delete'; drug: FacilityDrug };

/**
 * Kept as literal values so that the tab state's type can be taken from this list.
 */
const TABS = [
  { value: 'medicines', label: 'Medicines' },
  { value: 'formulary', label: 'Formulary' },
] as const;

/**
 * Rows per page of the table, not of the request. The table's key contains tab, filter and search
 * text, so a change in any of them mounts it anew and its own state starts over.
 */
const SIZE = 25;
/**
 * One shared empty set: setting it again when nothing is ticked is no change to React.
 */
const NOBODY: ReadonlySet<string> = new Set();

/** The medicines that the facility's doctors prescribe from, and the rule for each. */
export function DrugMasterPage(props: ScreenProps) {
  // Decides whether the adding buttons, ticking, row actions and bulk bar are there at all.
  const mayEdit = canEditMedicineList(props.user);
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('medicines');
  const [typed, setTyped] = useState('');
  const [filter, setFilter] = useState<MedicineFilter>('all');
  // May still hold ids that have left the list, so use chosen for counts and bulk dialogs. With
  // rows A, B and C and ticks A and D, only A is chosen.
  const [ticked, setTicked] = useState(NOBODY);
  // Undefined means that no dialog is open.
  const [opened, setOpened] = useState<Opened>();

  // Reads page after page, 500 at a time, because search and counts need the rows here. If the
  // result is not complete, a note above the table says how many rows there are.
  const list = useLoaded({
    load: signal =>
      readAllPages<FacilityDrug>((page, limit) => pharmacyService.getFacilityDrugs({ page, limit }, signal), {
        limit: 500,
      }),
    changes: ['facility-drugs'],
  });
  // Loaded on its own, so that the medicine list can show without waiting for stock and still
  // shows if stock fails. It names the same change as the list, since a different list can mean
  // different stock.
  const stocked = useLoaded({
    load: async signal => drugStockOf(await pharmacyService.getFacilityDrugStock(signal)),
    changes: ['facility-drugs'],
  });
  // Three states: the stock itself, null when loading failed without data, and undefined while
  // there is no answer yet. The columns, the filter and the summary sentence all receive this
  // value.
  const stock = stocked.data ?? (stocked.error ? null : undefined);
  const rows = list.data?.rows ?? [];
  // The rule filter counts only on the formulary tab. The memo depends on list.data and not on
  // rows, because rows is a new empty array on each render until data arrives.
  const shown = useMemo(
    () => findMedicines(list.data?.rows ?? [], typed, tab === 'formulary' ? filter : 'all', stock),
    [list.data, typed, tab, filter, stock],
  );
  // Built again only when stock changes, so the table gets the same columns while the user types.
  const rules = useMemo(() => formularyColumns(stock), [stock]);
  // What has gone from the list is not chosen any more.
  const chosen = new Set(rows.map(idOf).filter(id => ticked.has(id)));
  const facility = getFacilityName() || 'your facility';

  const close = () => setOpened(undefined);
  // Handed to each dialog. Both loads are named because a change to the list can alter stock as
  // well, and the ticks are dropped once a change is done.
  const changed = { reload: [list, stocked], onDone: () => setTicked(NOBODY), onClose: close };
  // Lets the medicine form lead to an entry that is already listed: the form closes and the list
  // is searched for that name. The tab is switched as well, since the rule filter has no effect
  // there and can't hide the row.
  const showExisting = (name: string) => {
    close();
    setTab('medicines');
    setTyped(name);
  };
  // Returns a click handler, so a button can name the dialog it opens without a function of its
  // own.
  const open = (kind: 'pharmacy' | 'csv' | 'add') => () => setOpened({ kind });
  // The empty list offers this with true, to begin with the common medicines; the other buttons
  // pass false.
  const browse = (coreOnly: boolean) => () => setOpened({ kind: 'catalogue', coreOnly });
  // Counts over the whole list, not over what the search leaves, so the numbers stay put while
  // typing.
  const countOf = (status: (typeof FORMULARY_STATUSES.codes)[number]) => countByStatus(rows, status);

  return (
    <AdminDashboardShell {...props} activePage="drugMaster" breadcrumbItems={['Drug Master']}>
      <PageHeader
        title="Drug Master"
        detail={
          list.data &&
          `${facility}'s medicine list: ${medicineCount(rows.length)}. Only your facility can see it.`
        }
      >
        {mayEdit && tab === 'medicines' && rows.length > 0 && (
          <>
            <Menu position="bottom-end">
              <Menu.Target>
                <Button variant="default" rightSection={<IconChevronDown size={16} />}>
                  Add in other ways
                </Button>
              </Menu.Target>
              <Menu.Dropdown>
                <Menu.Item onClick={open('pharmacy')}>Add from our pharmacy</Menu.Item>
                <Menu.Item onClick={open('csv')}>Import CSV</Menu.Item>
              </Menu.Dropdown>
            </Menu>
            <Button variant="default" leftSection={<IconPlus size={16} />} onClick={open('add')}>
              Add medicine
            </Button>
            <Button onClick={browse(false)}>Add from catalogue</Button>
          </>
        )}
      </PageHeader>
      <Box mb="sm">
        <ViewTabs
          label="What is shown"
          value={tab}
          onChange={next => {
            setTab(next);
            // Each tab starts unfiltered, as the rule filter is drawn on the formulary tab only.
            setFilter('all');
            // Ticks don't carry over to the other tab, where different bulk actions are offered:
            // removal exists on the medicines tab alone.
            setTicked(NOBODY);
          }}
          options={TABS}
        />
      </Box>
      <PageCard flush>
        <Loaded
          from={list}
          failed="Could not load the medicine list"
          isEmpty={({ rows: all }) => all.length === 0}
          empty={
            <>
              <EmptyState
                type="prescription"
                title="Start your medicine list"
                description={`The quickest start: add Velto's list of commonly used medicines, then remove what ${facility} doesn't use. Or pick from the catalogue, your linked pharmacy, a CSV file, or add one at a time.`}
              />
              {mayEdit && (
                <div className="mm-starts">
                  <Button onClick={browse(true)}>Start with the common list</Button>
                  <Button variant="default" onClick={browse(false)}>
                    Browse the catalogue
                  </Button>
                  <Button variant="default" onClick={open('pharmacy')}>
                    Add from our pharmacy
                  </Button>
                  <Button variant="default" onClick={open('csv')}>
                    Import CSV
                  </Button>
                  <Button variant="default" onClick={open('add')}>
                    + Add medicine
                  </Button>
                </div>
              )}
            </>
          }
        >
          {({ complete }) => (
            <>
              {tab === 'formulary' && (
                <div className="mm-summary">
                  <b>{stockSentence(stock)}</b>
                  <span>{countOf('restricted')} Restricted</span>
                  <span>{countOf('non_formulary')} Non-formulary</span>
                  <span>New medicines are Formulary until you change the rule.</span>
                </div>
              )}
              <Toolbar>
                <SearchBox
                  value={typed}
                  onChange={setTyped}
                  placeholder="Search by generic name, brand or ATC code…"
                  width={340}
                />
                {tab === 'formulary' && (
                  <ViewTabs
                    label="Rule"
                    value={filter}
                    onChange={setFilter}
                    options={[
                      { value: 'all' as MedicineFilter, label: 'All', count: rows.length },
                      ...FORMULARY_STATUSES.options.map(({ value, label }) => ({
                        value: value as MedicineFilter,
                        label,
                        count: countOf(value),
                      })),
                      ...(stock?.pharmacyLinked
                        ? [{ value: 'out_of_stock' as const, label: 'Out of stock' }]
                        : []),
                    ]}
                  />
                )}
              </Toolbar>
              {!complete && (
                <Text role="status" size="xs" px="md" py={6} bg="yellow.0" c="yellow.8">
                  Only the first {rows.length.toLocaleString('en')} medicines are here.
                </Text>
              )}
              <DataTable
                key={`${tab} ${filter} ${typed}`}
                label="Medicines"
                rows={shown}
                columns={tab === 'medicines' ? medicineColumns : rules}
                pageSize={SIZE}
                filtered
                onClearFilters={() => {
                  // Clears the search and the rule filter together but leaves the tab and the
                  // ticks as they are.
                  setTyped('');
                  setFilter('all');
                }}
                selected={mayEdit ? chosen : undefined}
                onSelect={mayEdit ? setTicked : undefined}
                next={
                  mayEdit
                    ? drug =>
                        tab === 'medicines'
                          ? { label: 'Edit', onClick: () => setOpened({ kind: 'edit', drug }) }
                          : { label: 'Change rule', onClick: () => setOpened({ kind: 'rule', drug }) }
                    : undefined
                }
                actions={
                  mayEdit && tab === 'medicines'
                    ? drug => [
                        {
                          label: 'Delete',
                          danger: true,
                          // Opens the removal dialog for this one row, whatever is ticked; the
                          // ticked rows are removed through the bar below the table.
                          onClick: () => setOpened({ kind: 'delete', drug }),
                        },
                      ]
                    : undefined
                }
              />
            </>
          )}
        </Loaded>
      </PageCard>
      {mayEdit && (
        <ChosenBar count={chosen.size} onClear={() => setTicked(NOBODY)}>
          {shown.length > chosen.size && (
            <Button size="xs" variant="default" onClick={() => setTicked(new Set(shown.map(idOf)))}>
              Select all {shown.length.toLocaleString('en')} shown
            </Button>
          )}
          <Button size="xs" onClick={() => setOpened({ kind: 'bulkRule' })}>
            Change {chosen.size}
          </Button>
          {tab === 'medicines' && (
            <Button size="xs" color="red" variant="light" onClick={() => setOpened({ kind: 'bulkDelete' })}>
              Remove {chosen.size}
            </Button>
          )}
        </ChosenBar>
      )}
      {opened?.kind === 'catalogue' && <CatalogueBrowserModal coreOnly={opened.coreOnly} {...changed} />}
      {opened?.kind === 'pharmacy' && <AddFromPharmacyModal {...changed} />}
      {opened?.kind === 'csv' && <MedicinesCsvImportModal {...changed} />}
      {opened?.kind === 'add' && <MedicineFormModal {...changed} onShowExisting={showExisting} />}
      {opened?.kind === 'edit' && (
        <MedicineFormModal {...changed} drug={opened.drug} onShowExisting={showExisting} />
      )}
      {opened?.kind === 'rule' && <FormularyRuleModal {...changed} drug={opened.drug} />}
      {opened?.kind === 'delete' && (
        <RemoveMedicineModal {...changed} id={idOf(opened.drug)} name={medicineDisplayName(opened.drug)} />
      )}
      {opened?.kind === 'bulkRule' && <BulkChangeModal {...changed} ids={[...chosen]} />}
      {opened?.kind === 'bulkDelete' && <BulkRemoveModal {...changed} ids={[...chosen]} />}
    </AdminDashboardShell>
  );
}
