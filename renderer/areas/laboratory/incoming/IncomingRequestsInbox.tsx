/*
 * Lists the requests that reach the laboratory and leads each one to its next step. Only the
 * period goes to the loader; tab, urgency, test and search text are applied here to the rows that
 * came back. `requestOffers` decides whether a row can be collected or reviewed, and the answer
 * opens either the sample dialog or the accept dialog. The open panel and the accept dialog look
 * their request up again by its id after each reload, so they follow what others change meanwhile.
 */
import { Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { getLaboratoryScope } from '#core/session/requestScope';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { momentColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { labRequestsService } from '../services/labRequestsService';
import { lisDepartmentsService } from '../services/lisDepartmentsService';
import { labPatientName } from '../shared/requests/LabPatientCell';
import { LAB_PERIODS, timeRangeOf } from '../shared/requests/labPeriods';
import { mayReview } from '../shared/requests/labRoles';
import { MissingParts } from '../shared/requests/MissingParts';
import { MoreFilters } from '../shared/requests/MoreFilters';
import { aboutRequest, approveStep } from '../shared/requests/requestSteps';
import { turnaroundStatus } from '../shared/requests/turnaround';
import { CollectSampleDialog } from '../shared/samples/CollectSampleDialog';
import { IncomingRequestPanel } from './IncomingRequestPanel';
import {
  fitsInbox,
  type InboxFilters,
  type InboxTab,
  type IncomingRequestRow,
  isInTab,
  requestOffers,
  requestStatusPill,
  searchedText,
  testsIn,
} from './inboxRules';
import { loadInbox } from './loadInbox';
import { requestColumns } from './requestColumns';

/**
 * 'rejected' is the value that `isInTab` gets, "Recollect" merely what people read: this tab is
 * about refused samples.
 */
const TABS: { value: InboxTab; label: string }[] = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Recollect' },
  { value: 'all', label: 'All' },
];

/** Who asked, and how it stands, is in the panel then; the next step needs the room. */
const besidePanel = requestColumns.filter(({ id }) => id !== 'from' && id !== 'status');
/**
 * The export keeps these columns whether or not the panel is open, although the table on the
 * screen then loses two of its own.
 */
const exported: Column<IncomingRequestRow>[] = [
  { id: 'number', title: 'Request', value: row => row.rxId },
  { id: 'patient', title: 'Patient', value: labPatientName },
  { id: 'id', title: 'Patient ID', value: row => row.veltoId },
  { id: 'tests', title: 'Tests', value: row => row.testLabel },
  { id: 'doctor', title: 'Requested by', value: row => row.doctor },
  momentColumn('at', 'Requested', row => row.requestedAt),
  { id: 'urgency', title: 'Priority', value: row => row.priority },
  { id: 'status', title: 'Status', value: row => requestStatusPill(row).label },
];

/**
 * The period stands apart from the other filters because it alone decides what is loaded.
 */
type Filters = InboxFilters & { period: string };
const EVERYTHING: Filters = { tab: 'pending', urgency: '', test: '', period: 'month' };
/**
 * `sent` has to name each filter that `load` reads. If `load` came to use another one, it would
 * have to be added here as well.
 */
const HERE: FilteredHere<IncomingRequestRow, Filters> = {
  textOf: searchedText,
  fits: fitsInbox,
  sent: ['period'],
  limit: 5000,
  which: 'newest',
};
/**
 * A row offers accepting only; rejecting and referring are found in the panel.
 */
const accept = approveStep('Accept & Assign');

/** Where requests arrive: they are accepted, rejected or referred, and their samples collected. */
export function IncomingRequestsInbox({ user }: ScreenProps) {
  // A new minute gives every row below a fresh copy, even if nothing was loaded, and decides anew
  // which of them are late.
  const now = useMinute().getTime();
  // Holds the row as it was when the button was pressed. Unlike the open panel, it is not looked
  // up again after a reload.
  const [collecting, setCollecting] = useState<IncomingRequestRow>();
  const register = useRegister({
    name: 'incoming requests',
    filters: EVERYTHING,
    tabs: ['tab'],
    load: ({ period }, signal) => loadInbox(timeRangeOf(period), signal),
    changes: ['lab-requests', 'lab-samples'],
    here: HERE,
  });
  const panel = useSidePanel(register);
  const { period } = register.filters;
  // These figures are asked for separately and cover the period, whereas the counts on the tabs
  // are taken from the loaded rows. A change to samples alone reloads the rows but not these.
  const figures = useLoaded({
    view: [period],
    // The laboratory's scope is read at each load, so it is not frozen at the first rendering.
    load: signal =>
      labRequestsService.getStatistics({ timeRange: timeRangeOf(period), ...getLaboratoryScope() }, signal),
    changes: ['lab-requests'],
  });
  const departments = useLoaded({ load: signal => lisDepartmentsService.getAll({}, signal) });
  // All rows of the period, before tab and search narrow them; undefined until something has
  // loaded. The counts, the choice of tests and both lookups by id rely on this.
  const all = register.loaded.data?.rows;
  const steps = useStatusActions<IncomingRequestRow>({
    about: aboutRequest,
    // Gives the dialog the request as it stands after the latest reload, or undefined if it is no
    // longer among the loaded rows.
    now: ({ id }) => all?.find(row => row.id === id),
    reload: register,
  });
  // What is open beside the list is shown as it stands now.
  const found = all ? all.find(({ id }) => id === panel.open?.id) : panel.open;
  // The lookup goes through all rows, so a request that is accepted under "Pending" stays open
  // although it leaves that tab. One that does not even belong to 'all' closes the panel. Until
  // the rows have loaded, the row that was opened stands in.
  const open = found && isInTab(found, 'all') ? found : undefined;
  // Taken from all the rows, so the choice does not shrink as filters are set. A test that is
  // ordered in three requests appears once, and the sorting works on a new array, not on the
  // loaded data.
  const tests = useMemo(
    () => [...new Set((all ?? []).filter(row => isInTab(row, 'all')).flatMap(testsIn))].sort(),
    [all],
  );
  // The time that has gone is part of each row.
  const rows = useMemo(() => (now ? register.rows.map(row => ({ ...row })) : []), [register.rows, now]);
  const reviews = mayReview(user);
  // The one button at the end of a row, or none. It follows the same `requestOffers` as the foot
  // of the panel, so that both propose the same step.
  const next = (row: IncomingRequestRow) => {
    const offers = requestOffers(row);
    // Collecting is offered to every user of the inbox; only the review depends on the role.
    if (offers === 'collect')
      return {
        label: row.isSampleRejected ? 'Recollect' : 'Collect',
        onClick: () => setCollecting(row),
      };
    // Who may not review gets no button on a pending request; the panel tells them that somebody
    // else will look at it.
    return offers === 'review' && reviews
      ? { label: 'Accept', onClick: () => steps.start(accept, row) }
      : undefined;
  };
  // Undefined until the figures arrive, and the header then shows its title without any numbers.
  const stats = figures.data;

  return (
    <>
      <PageHeader
        title="Test requests"
        detail={
          stats &&
          `${stats.newRequests} new · ${stats.pending} pending · ${stats.approved} approved · ${stats.total} in all${
            departments.data?.length ? ` · ${counted(departments.data.length, 'department')}` : ''
          }`
        }
      >
        <Select
          aria-label="Period"
          w={160}
          allowDeselect={false}
          data={LAB_PERIODS}
          {...register.field('period')}
        />
      </PageHeader>
      <MissingParts of={register.loaded.data?.missing ?? []} />
      <WithSidePanel
        panel={
          open && (
            <IncomingRequestPanel
              key={open.id}
              request={open}
              mayReview={reviews}
              onCollect={() => setCollecting(open)}
              onClose={panel.close}
              reload={register}
            />
          )
        }
      >
        <Register
          of={{ ...register, rows }}
          label="Test requests"
          columns={open ? besidePanel : requestColumns}
          exportAs="test-requests"
          tools={<MoreFilters of={register} tests={tests} />}
          exportColumns={exported}
          people
          late={row => turnaroundStatus(row, now).status === 'breached'}
          openKey={open?.id}
          onOpen={panel.show}
          openLabel=""
          next={next}
          empty="No requests here"
          failed="The test requests could not be loaded."
        >
          <ViewTabs
            label="Requests"
            options={TABS.map(tab => ({ ...tab, count: all?.filter(row => isInTab(row, tab.value)).length }))}
            {...register.field('tab')}
          />
          <SearchBox
            value={register.search}
            onChange={register.setSearch}
            placeholder="Patient, number or doctor"
            width={220}
          />
        </Register>
      </WithSidePanel>
      {steps.dialog}
      {collecting && (
        <CollectSampleDialog
          request={collecting}
          tests={collecting.testLabel}
          onCollected={() => void register.reload()}
          onClose={() => setCollecting(undefined)}
        />
      )}
    </>
  );
}
