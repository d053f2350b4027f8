/*
 * Shows the pharmacy's dealings with the wards under five tabs, each a register of records with
 * its own loader, words and form for a new record. WardStockPage keeps the chosen tab and the
 * wards, and WardList keeps the register and the one row that is being worked on. What differs
 * between tabs is mostly looked up by tab, in RULES, ITEM_COLUMNS and the forms. From a row the
 * record can be viewed; an open requisition can also be fulfilled or cancelled, and a stock list
 * edited.
 */
import { Box, Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import type { Page } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Register } from '#ui/table/Register';
import type { RowAction } from '#ui/table/RowMenu';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { SuppliedWard, WardRecord } from '../services/wardSupplyCalls';
import { IssueStockModal } from './IssueStockModal';
import { WARD_COLUMNS, type WardColumn, WardRecordDialog } from './WardRecordDialog';
import { WardRequisitionDetailsModal } from './WardRequisitionDetailsModal';
import { WardReturnModal } from './WardReturnModal';
import { wardColumns } from './wardColumns';
import { NewRequisitionModal, WardStockCountModal, WardStockListModal } from './wardStockForms';
import { markTwins } from './wardSupplyRules';
import {
  inOrderOfWork,
  isOpenRequisition,
  OPEN_REQUISITIONS,
  WARD_REQUISITION_STATUSES,
  wardNameOf,
} from './wardSupplyWords';

export const WARD_STOCK_TABS = [
  { value: 'requisitions', label: 'Requisitions' },
  { value: 'issues', label: 'Issued Stock' },
  { value: 'returns', label: 'Returns' },
] as const;
/** What wards should hold, and what was found there. */
const WARD_HOLDING_TABS = [
  { value: 'lists', label: 'Stock lists' },
  { value: 'counts', label: 'Counts' },
] as const;
const TABS = [...WARD_STOCK_TABS, ...WARD_HOLDING_TABS];
/**
 * Taken from TABS, so a tab that is added there does not compile until RULES, ITEM_COLUMNS and the
 * forms have an entry for it.
 */
type Tab = (typeof TABS)[number]['value'];

/**
 * One array for the whole module. Writing `wards ?? []` in WardList would make a new one at each
 * render, and its useMemo would then build the columns anew each time until the wards are there.
 */
const NO_WARDS: readonly SuppliedWard[] = [];
const FILTERS = { wardId: '', status: '' };
/**
 * Has the same keys as FILTERS, as both are used for the one Query type; only the status is set
 * beforehand.
 */
const WAITING = { wardId: '', status: OPEN_REQUISITIONS };
type Query = RegisterQuery<typeof FILTERS>;

/** What has still to be issued comes in the order of work, everything else as it came. */
async function loadRequisitions(query: Query, signal?: AbortSignal): Promise<Page<WardRecord>> {
  const found = await pharmacyService.getWardRequisitions(query, signal);
  // toSorted makes a copy and leaves the fetched rows alone. It sorts just the page that was
  // fetched, so the order of work holds within a page and not across pages; WardList asks for 100
  // requisitions at a time, against 25 on the other tabs. With any other status, or none, the rows
  // stay as the service sent them.
  return query.status === OPEN_REQUISITIONS ? { ...found, rows: found.rows.toSorted(inOrderOfWork) } : found;
}

interface TabRules {
  load: (query: Query, signal?: AbortSignal) => Promise<Page<WardRecord>>;
  changes: readonly string[];
  /** The word on the button that adds one. */
  add: string;
  empty: string;
}

/**
 * Several loaders are handed over without their object, so these functions of pharmacyService have
 * to work without `this`. Standing outside the component, they also stay the same functions from
 * one render to the next.
 */
const RULES: Record<Tab, TabRules> = {
  requisitions: {
    load: loadRequisitions,
    changes: ['ward-requisitions'],
    add: 'New requisition',
    empty: 'No ward waits for anything',
  },
  issues: {
    load: pharmacyService.getWardIssues,
    changes: ['ward-issues'],
    add: 'Issue stock',
    empty: 'Nothing was issued to a ward yet',
  },
  returns: {
    // markTwins is given one fetched page, so it can compare a return only with the others on that
    // page.
    load: async (query, signal) => markTwins(await pharmacyService.getWardReturns(query, signal)),
    changes: ['ward-returns'],
    add: 'Record return',
    empty: 'No ward has sent anything back',
  },
  lists: {
    load: pharmacyService.getWardStockLists,
    changes: ['ward-stock-lists'],
    add: 'New stock list',
    empty: 'No ward has a stock list yet',
  },
  counts: {
    load: pharmacyService.getWardStockCounts,
    changes: ['ward-stock-counts'],
    add: 'New count',
    empty: 'No ward was counted yet',
  },
};

/**
 * Requisitions have no entry because WardRequisitionDetailsModal draws its own table. The type
 * makes WardList rule that tab out before it looks up the columns.
 */
const ITEM_COLUMNS: Record<Exclude<Tab, 'requisitions'>, readonly WardColumn[]> = {
  issues: WARD_COLUMNS.moved,
  returns: WARD_COLUMNS.returned,
  lists: WARD_COLUMNS.list,
  counts: WARD_COLUMNS.count,
};

/** What wards ask of the pharmacy, get from it and send back. */
export function WardStockPage() {
  const [tab, setTab] = useKept<Tab>('ward stock tab', 'requisitions');
  // Says only that a form is open; which one follows from the tab.
  const [isNew, setIsNew] = useState(false);
  const wards = useLoaded({
    remember: 'supplied wards',
    load: pharmacyService.getSuppliedWards,
  });
  // The wards stay undefined until they have come and are not replaced by an empty list here:
  // WardPicker has different words for 'not loaded yet' and 'no wards'. So a form can be opened
  // before the wards are there.
  const form = { wards: wards.data, onClose: () => setIsNew(false) };
  // Functions and not elements, so that only the form of the chosen tab is made, and only once
  // isNew is set.
  const forms: Record<Tab, () => ReactNode> = {
    requisitions: () => <NewRequisitionModal {...form} />,
    issues: () => <IssueStockModal {...form} />,
    returns: () => <WardReturnModal {...form} />,
    lists: () => <WardStockListModal {...form} />,
    counts: () => <WardStockCountModal {...form} />,
  };
  // The failure is shown only when there are no wards at all. If a later load fails while earlier
  // wards are still held, the page goes on with those.
  return (
    <>
      <PageHeader title="Ward stock">
        <ViewTabs label="Ward stock" value={tab} onChange={setTab} options={TABS} />
        {/* As wide for all its words: the tabs beside it stay where they are. */}
        <Button miw={154} leftSection={<IconPlus size={16} />} onClick={() => setIsNew(true)}>
          {RULES[tab].add}
        </Button>
      </PageHeader>
      {Boolean(wards.error) && !wards.data && (
        <Box mx="-md">
          <LoadFailed
            error={wards.error}
            what="The wards could not be loaded."
            onRetry={wards.reload}
            busy={wards.loading}
          />
        </Box>
      )}
      <WardList key={tab} tab={tab} wards={wards.data} />
      {isNew && forms[tab]()}
    </>
  );
}

/**
 * Has to be mounted anew for each tab, which the page does with key={tab}. The opened row is not
 * cleared when the tab changes, so without the key a requisition could end up in the dialog of
 * another kind of record.
 */
function WardList({ tab, wards }: { tab: Tab; wards: readonly SuppliedWard[] | undefined }) {
  // The columns and the ward filter need an array and use `known`. The issue and stock list forms
  // get `wards` itself, so that they can still tell wards that are not loaded from none.
  const known = wards ?? NO_WARDS;
  const { load, changes, empty } = RULES[tab];
  // One state serves all the dialogs, so no two of them are open together and the name cannot come
  // without its row.
  const [opened, open] = useState<{ name: 'view' | 'issue' | 'cancel' | 'edit'; row: WardRecord }>();
  const columns = useMemo(() => wardColumns(known)[tab], [known, tab]);
  const register = useRegister({
    name: `ward stock ${tab}`,
    load,
    filters: tab === 'requisitions' ? WAITING : FILTERS,
    size: tab === 'requisitions' ? 100 : 25,
    ordered: true,
    changes,
  });
  const close = () => open(undefined);
  // Makes a row action that only opens a dialog; the work is done there. For example,
  // fulfill.of(row) is labelled 'Fulfill' and on a click sets { name: 'issue', row }, which brings
  // up IssueStockModal with that requisition.
  const step = (name: 'issue' | 'cancel' | 'edit', label: string, danger?: boolean) => ({
    of: (row: WardRecord): RowAction => ({ label, danger, onClick: () => open({ name, row }) }),
  });
  const fulfill = step('issue', 'Fulfill');
  const cancel = step('cancel', 'Cancel requisition', true);
  const edit = step('edit', 'Edit');
  // Decides on the STAT mark, on Fulfill and on Cancel alike, so the three agree. A row with
  // _isLocal set gets none of them even if its requisition is open, but it can still be viewed.
  // The tab is tested first, so records of other kinds are not judged by their status.
  const isOpen = (row: WardRecord) => tab === 'requisitions' && isOpenRequisition(row) && !row._isLocal;
  // With nothing opened both are undefined, and none of the dialogs below is drawn.
  const { name, row } = opened ?? {};
  // The next step of a row is Fulfill for an open requisition, Edit for a stock list and nothing
  // otherwise. Cancelling stands apart under `actions`, which only the requisitions tab has. The
  // issue and cancel dialogs get the register as `reload`, so that they can fetch the rows behind
  // them again.
  return (
    <>
      <Register
        of={register}
        label={TABS.find(({ value }) => value === tab)?.label ?? ''}
        columns={columns}
        search="Number or ward"
        marked={each => isOpen(each) && each.urgency === 'stat' && 'STAT'}
        onOpen={each => open({ name: 'view', row: each })}
        next={each => (isOpen(each) ? fulfill.of(each) : tab === 'lists' ? edit.of(each) : undefined)}
        actions={tab === 'requisitions' ? each => [isOpen(each) && cancel.of(each)] : undefined}
        empty={empty}
      >
        <Select
          aria-label="Ward"
          placeholder="All wards"
          w={200}
          clearable
          searchable
          data={known.map(ward => ({ value: ward.id, label: ward.name }))}
          {...register.field('wardId')}
        />
        {tab === 'requisitions' && (
          <Select
            aria-label="Status"
            placeholder="All statuses"
            w={170}
            clearable
            data={[{ value: OPEN_REQUISITIONS, label: 'To be issued' }, ...WARD_REQUISITION_STATUSES.options]}
            {...register.field('status')}
          />
        )}
      </Register>
      {row && name === 'view' && tab === 'requisitions' && (
        <WardRequisitionDetailsModal requisition={row} wardData={known} onClose={close} />
      )}
      {row && name === 'view' && tab !== 'requisitions' && (
        <WardRecordDialog
          title={row.number || (tab === 'lists' ? 'Stock list' : 'Stock count')}
          record={row}
          wards={known}
          columns={ITEM_COLUMNS[tab]}
          onClose={close}
        />
      )}
      {row && name === 'issue' && (
        <IssueStockModal wards={wards} prefillRequisition={row} reload={register} onClose={close} />
      )}
      {row && name === 'edit' && <WardStockListModal wards={wards} record={row} onClose={close} />}
      {row && name === 'cancel' && (
        <ReasonDialog
          title={`Cancel ${row.number}`}
          sub={wardNameOf(row, known)}
          message="The ward gets nothing more for this requisition, and sees the reason."
          confirmLabel="Cancel requisition"
          danger
          onConfirm={reason => pharmacyService.cancelWardRequisition(row.id, reason).catch(inPharmacyWords())}
          reload={register}
          done="Requisition cancelled"
          onClose={close}
        />
      )}
    </>
  );
}
