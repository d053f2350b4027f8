/*
 * The desk where catering requests are listed, filtered, searched, opened and printed. The loaded
 * rows pass through the desk rules into the table, while the open request is found by its id among
 * all loaded rows and shown in the side panel. One opens by itself: the one named by `requestId`,
 * else the first that waits for an answer, until the user picks another or closes the panel. The
 * detail card reloads the same list, so an answer shows in the table and the panel alike.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { CateringRequest } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { CateringRequestStatusPill } from '../shared/CateringRequestsCard';
import { CATERING_REQUEST_FILTERS, CATERING_REQUEST_STATUSES } from '../vocabulary';
import { CateringRequestDetailCard } from './CateringRequestDetailCard';
import { firstToOpen, requestsShown } from './deskRules';
import '../meals.css';

/**
 * A column's `value` is the plain form of what it holds and `cell` is what is drawn, given only
 * where the two differ.
 */
const COLUMNS: Column<CateringRequest>[] = [
  {
    id: 'department',
    title: 'Department',
    value: row => row.department,
    cell: row => <b>{row.department}</b>,
  },
  { id: 'occasion', title: 'Occasion', value: row => row.occasion },
  {
    id: 'when',
    title: 'When',
    // Day before time, so that the order of the text is the order of the events: "2026-03-04
    // 09:30" comes before "2026-03-04 12:00".
    value: row => `${row.date} ${row.time}`,
    cell: row => `${formatOpsDateShort(row.date)}, ${row.time}`,
  },
  { id: 'people', title: 'People', value: row => row.people },
  {
    id: 'status',
    title: 'Status',
    // The label that people read, not the stored status.
    value: row => CATERING_REQUEST_STATUSES.label(row.status),
    cell: row => <CateringRequestStatusPill status={row.status} />,
  },
];

interface CateringRequestsDeskProps extends ScreenProps {
  /** The one that somebody came for. */
  requestId?: string;
}

/** What departments have asked the kitchen for, to accept, decline and deliver. */
export function CateringRequestsDesk({ onNavigate, requestId }: CateringRequestsDeskProps) {
  const requests = useLoaded({
    load: cateringService.listRequests,
    changes: ['catering', 'catering-requests'],
  });
  // 'all' is a fixed word here: the desk rules let every row through for it, its tab shows no
  // count, and the table does not call itself filtered.
  const [filter, setFilter] = useState('all');
  const [search, setSearch] = useState('');
  // Keeps the request itself and not just its id, so the preview stays with its slip when the
  // panel closes or another request is opened.
  const [printed, setPrinted] = useState<CateringRequest>();
  // Nothing loaded yet counts as an empty list, so no request is open until the rows arrive.
  const all = requests.data?.rows ?? [];
  const rows = requestsShown(all, filter, search);
  const panel = useSidePanel<CateringRequest>();
  // Set when the panel is closed and not taken back while the desk is mounted. It only stops the
  // request that opened by itself; a row that the user picks still opens.
  const [isClosed, setClosed] = useState(false);
  // What opens by itself stays, also once it is answered: the next one would get the second half of a double click.
  const [firstId, setFirstId] = useState(requestId);
  // Taken from the rows as filtered and searched, so the request that opens by itself is one that
  // the table shows at that moment.
  const first = firstToOpen(rows);
  // React allows a component to set its own state while it renders, and starts the render again
  // with the new value. The test for undefined makes this happen once; without it the render would
  // not come to an end. With a `requestId` it does not happen at all.
  if (firstId === undefined && first) setFirstId(first._id);
  // A picked row goes first, then the one that opened by itself, unless the panel has been closed.
  const openId = panel.open?._id ?? (isClosed ? undefined : firstId);
  // Looked up among all rows and not just those shown, so the panel stays when a filter or a
  // search hides its row. Going by id also gives it the fresh record after a reload.
  const open = all.find(({ _id }) => _id === openId);
  // One opens by itself, and would move the search and the table aside.
  const keepsRoom = requests.loading && !isClosed;
  return (
    <>
      <PageHeader title="Requests" detail="Meals and refreshments asked for by departments and staff.">
        {open && (
          <Button variant="default" onClick={() => setPrinted(open)}>
            Print request slip
          </Button>
        )}
      </PageHeader>
      <WithSidePanel
        panel={
          open ? (
            <CateringRequestDetailCard
              key={open._id}
              request={open}
              reload={requests}
              onNavigate={onNavigate}
              onClose={() => {
                // Both steps are needed: without this one, `firstId` would bring the first request
                // back as soon as the picked one is closed.
                setClosed(true);
                panel.close();
              }}
            />
          ) : (
            keepsRoom && <div />
          )
        }
      >
        <PageCard
          title="Catering requests"
          tools={
            <SearchBox value={search} onChange={setSearch} placeholder="Search department..." width={220} />
          }
          flush
        >
          <Toolbar>
            <ViewTabs
              label="Catering requests"
              value={filter}
              onChange={setFilter}
              options={CATERING_REQUEST_FILTERS.map(({ value, label }) => ({
                value,
                label,
                count: value === 'all' ? null : requests.data && (requests.data.counts[value] || null),
              }))}
            />
          </Toolbar>
          <Loaded from={requests} failed="The requests could not be loaded.">
            {() => (
              <DataTable
                label="Catering requests"
                rows={rows}
                rowKey={row => row._id}
                // Beside an open one there is room for what tells them apart.
                columns={open ? COLUMNS.filter(({ id }) => id !== 'people') : COLUMNS}
                pageSize={25}
                empty="No requests."
                filtered={filter !== 'all' || search !== ''}
                onClearFilters={() => {
                  // Either of the two makes the table count as filtered, so both are reset.
                  setFilter('all');
                  setSearch('');
                }}
                onOpen={panel.show}
                openLabel=""
                openKey={open?._id}
              />
            )}
          </Loaded>
        </PageCard>
      </WithSidePanel>
      {printed && (
        <PdfPreviewModal
          title={`Request slip ${printed.number}`}
          fileName={`Request ${printed.number}.pdf`}
          load={() => cateringService.reportPdf('request-slip', { id: printed._id })}
          onClose={() => setPrinted(undefined)}
        />
      )}
    </>
  );
}
