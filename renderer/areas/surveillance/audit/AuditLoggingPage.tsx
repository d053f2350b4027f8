/*
 * Lays out three tabbed lists with filters and paging, and the dialogs that open from their rows.
 * useAuditLists holds the tab, the filters, the page and the three loads, while this component
 * keeps what is open at the moment. Picking a row sets entry, pair or breach, which brings up the
 * matching dialog, and closing clears it again. Once a pair is resolved or late data is
 * reprocessed, lists.reload fetches anew. Declaring a breach, opening a pair and reprocessing are
 * offered only to those with the 'decide' right.
 */
import { Button, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { download } from '#ui/files/saveFile';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { BreachDeclaration } from '../services/breachDeclaration';
import type { PatientIdentityPair } from '../services/patientIdentityPair';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { type SurveillanceAuditLog, surveillanceAuditLogOf } from '../services/surveillanceAuditLog';
import { isoDateFromToday } from '../services/surveillanceDays';
import { maySurveillance } from '../services/surveillanceRights';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import { AuditLogDetailModal } from './AuditLogDetailModal';
import { auditLogColumns, breachColumns, conflictColumns } from './auditColumns';
import { AUDIT_MODULE_FILTERS, auditCsv } from './auditRules';
import { BreachDeclarationWizard } from './BreachDeclarationWizard';
import { BreachDialog } from './BreachFacts';
import { BREACH_SEVERITIES } from './breachRules';
import { ConflictLogDetailModal } from './ConflictLogDetailModal';
import { LateSync } from './LateSync';
import { PmiDuplicateReviewModal } from './PmiDuplicateReviewModal';
import { type AuditTab, useAuditLists } from './useAuditLists';

const TABS: { value: AuditTab; label: string }[] = [
  { value: 'audit-logs', label: 'Audit log' },
  { value: 'conflicts', label: 'Identity conflicts' },
  { value: 'breach-declarations', label: 'Data breaches' },
];
/**
 * The choices of the first filter, by tab. An empty list leaves the Select out, as for conflicts.
 * The severities go in as labels, not as values, so filters.kind holds the label that was picked,
 * or 'All'.
 */
const KINDS = {
  'audit-logs': ['All', 'Hospital', 'Clinic', 'Lab', 'Pharmacy'],
  conflicts: [],
  'breach-declarations': ['All', ...BREACH_SEVERITIES.map(({ label }) => label)],
};
/**
 * The most entries one export asks for. With 2,500 matches and 1,000 rows received, the file is
 * still saved and a warning names both numbers.
 */
const EXPORTED = 1000;

/** Who did what on the surveillance server, which identities are in doubt, and which data got into the wrong hands. */
export function AuditLoggingPage() {
  // The filters and the page number live in the hook, so the table, the export and the pagination
  // work from the same state.
  const lists = useAuditLists();
  const { tab, filters, set } = lists;
  const [entry, setEntry] = useState<SurveillanceAuditLog>();
  // A pair with versions opens ConflictLogDetailModal. One without goes to
  // PmiDuplicateReviewModal, which is also rendered with an undefined item while no pair is
  // picked.
  const [pair, setPair] = useState<PatientIdentityPair>();
  const [breach, setBreach] = useState<BreachDeclaration>();
  // The wizard is mounted only while this is true, so each opening starts at its first step.
  const [declares, setDeclares] = useState(false);
  const mayDecide = maySurveillance('decide');

  // Fetches the full entry before the dialog opens. A failed request is caught here and becomes
  // undefined, so it does not count as a failure of the action and the dialog opens all the same.
  const view = useAction(
    async (row: SurveillanceAuditLog) => {
      // What the list has is better than nothing.
      const answer = await surveillanceApiClient.getAuditLogById(row._id).catch(() => undefined);
      // Gets undefined after a failed request, so it has to cope with that.
      const found = surveillanceAuditLogOf.written(answer);
      // An answer with neither an action nor an _id counts as empty, and the row from the list is
      // shown in its place. One of the two is enough for the answer to win.
      setEntry(found.action || found._id ? found : row);
    },
    { done: false },
  );
  // Exports what the current filters match, not just the page on screen: it asks anew from page 1
  // with its own limit. The download comes before the warning, so a shortened file is still handed
  // over.
  const save = useAction(
    async () => {
      // The filters are spread last, so a page or limit among them would override the two set
      // here.
      const query = { page: 1, limit: EXPORTED, ...lists.logFilters };
      const answer = await surveillanceApiClient.getAuditLogs(query);
      // Without a total from the server, the number of rows received stands in for it, and no
      // warning follows.
      const { rows, total = rows.length } = surveillanceAuditLogOf.page(answer);
      download(new Blob([auditCsv(rows)], { type: 'text/csv' }), `audit-logs-${isoDateFromToday()}.csv`);
      if (total > rows.length)
        Toast.warning(
          `The file holds the newest ${rows.length.toLocaleString('en')} of ${total.toLocaleString('en')} entries. Narrow the list for the others.`,
          8000,
        );
    },
    { done: false, onFailed: () => Toast.error('The audit log could not be exported.') },
  );

  // The columns are built again only when view.run changes, not on each render of the page.
  const logColumns = useMemo(() => auditLogColumns(row => void view.run(row)), [view.run]);
  const conflicts = lists.conflicts.data?.rows;
  // The map gives each loaded row its position, with the row object itself as the key. It must be
  // rebuilt for each new load, because a lookup goes by identity and rows from another load would
  // not be found. Without the right to decide, the columns get no function to open a pair with.
  const pairColumns = useMemo(
    () =>
      conflictColumns(
        mayDecide ? setPair : undefined,
        new Map((conflicts ?? []).map((row, at) => [row, at])),
      ),
    [conflicts, mayDecide],
  );
  // The load behind the current tab, handed to Below so that it follows the list on screen. A new
  // AuditTab needs an entry here, in TABS and in KINDS.
  const shown = {
    'audit-logs': lists.logs,
    conflicts: lists.conflicts,
    'breach-declarations': lists.breaches,
  }[tab];
  // Spread into all three tables, so an empty result can be told apart from a list that the
  // filters emptied, and the filters can be cleared from there.
  const empty = { filtered: lists.isFiltered, onClearFilters: lists.clear };

  return (
    <>
      <PageHeader title="Audit Logging">
        {mayDecide && (
          <Button variant="default" onClick={() => setDeclares(true)}>
            Declare a data breach
          </Button>
        )}
      </PageHeader>
      <div className="sa-tabs">
        <ViewTabs label="List" value={tab} onChange={lists.choose} options={TABS} />
      </div>
      <PageCard flush>
        <Toolbar right={tab === 'audit-logs' && <SaveFileButton of={save} />}>
          {KINDS[tab].length > 0 && (
            <Select
              aria-label={tab === 'audit-logs' ? 'Facility type' : 'Severity'}
              data={KINDS[tab]}
              w={120}
              allowDeselect={false}
              value={filters.kind}
              onChange={kind => kind && set({ kind })}
            />
          )}
          <SearchBox
            placeholder="Location"
            width={170}
            value={filters.location}
            onChange={location => set({ location })}
          />
          {tab === 'audit-logs' && (
            <>
              <DateInput
                aria-label="Date"
                w={150}
                value={filters.date}
                onChange={event => set({ date: event.target.value })}
              />
              <Select
                aria-label="Module"
                data={AUDIT_MODULE_FILTERS}
                w={180}
                allowDeselect={false}
                value={filters.module}
                onChange={module => set({ module: module ?? '' })}
              />
            </>
          )}
        </Toolbar>
        {tab === 'audit-logs' && (
          <Loaded from={lists.logs} failed="The audit log could not be loaded.">
            {({ rows }) => (
              <DataTable
                label="Audit log"
                rows={rows}
                columns={logColumns}
                empty="No entries yet"
                {...empty}
              />
            )}
          </Loaded>
        )}
        {tab === 'conflicts' && (
          <Loaded from={lists.conflicts} failed="The identity conflicts could not be loaded.">
            {({ rows }) => (
              <DataTable
                label="Identity conflicts"
                rows={rows}
                columns={pairColumns}
                empty="No identity conflicts"
                {...empty}
              />
            )}
          </Loaded>
        )}
        {tab === 'breach-declarations' && (
          <Loaded from={lists.breaches} failed="The data breaches could not be loaded.">
            {({ rows }) => (
              <DataTable
                label="Data breaches"
                rows={rows}
                columns={breachColumns}
                onOpen={setBreach}
                empty="No data breach was declared"
                {...empty}
              />
            )}
          </Loaded>
        )}
        <SurveillancePagination page={lists.page} totalPages={lists.totalPages} onPage={lists.setPage} />
      </PageCard>
      {mayDecide && (
        // Each list is as high as it has entries.
        <Below of={[shown]}>
          <LateSync onDone={lists.reload} />
        </Below>
      )}
      <AuditLogDetailModal key={entry?._id} item={entry} onClose={() => setEntry(undefined)} />
      {pair && pair.versions.length > 0 ? (
        <ConflictLogDetailModal item={pair} onClose={() => setPair(undefined)} onResolve={lists.reload} />
      ) : (
        <PmiDuplicateReviewModal item={pair} onClose={() => setPair(undefined)} onResolve={lists.reload} />
      )}
      {breach && <BreachDialog breach={breach} onClose={() => setBreach(undefined)} />}
      {declares && (
        <BreachDeclarationWizard
          onClose={() => setDeclares(false)}
          onDeclared={() => {
            // The declaration may be made from another tab, so the breach list is brought up
            // first. It is then reloaded, since rows fetched earlier do not hold the new breach.
            // The wizard closes itself afterwards.
            lists.choose('breach-declarations');
            void lists.breaches.reload();
          }}
        />
      )}
    </>
  );
}
