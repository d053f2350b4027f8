/*
 * Shows the samples of a period as a table beside a card for collecting them, and opens the dialog
 * for results. The register loads the rows and filters them; the unfiltered ones feed the card,
 * the scans, the tab counts and the list of tests. Two pieces of state steer the work: the picked
 * row fills the card, and the measured row opens the dialog. Closing the dialog or finishing a
 * step reloads the register, and the card then follows the fresh row.
 */
import { Alert, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { momentColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { toInstrument } from '../results/instruments';
import { ResultEntryDialog } from '../results/ResultEntryDialog';
import { labCatalogService } from '../services/labCatalogService';
import { labEquipmentService } from '../services/labEquipmentService';
import { labRequestsService } from '../services/labRequestsService';
import { labStaffService } from '../services/labStaffService';
import { LabPatientCell, labPatientName } from '../shared/requests/LabPatientCell';
import { MissingParts } from '../shared/requests/MissingParts';
import { MoreFilters } from '../shared/requests/MoreFilters';
import { OrderedTests } from '../shared/requests/OrderedTests';
import { PriorityCell } from '../shared/requests/PriorityCell';
import { turnaroundStatus } from '../shared/requests/turnaround';
import { inWords } from '../shared/samples/specimenChoices';
import { CollectCard } from './CollectCard';
import { loadSamples } from './loadSamples';
import { SampleStatus } from './SampleStatus';
import {
  findSample,
  fitsSamples,
  isCompleted,
  isInSampleTab,
  isWork,
  needsSample,
  type SampleFilters,
  type SampleRow,
  type SampleTab,
  searchedText,
  takesCorrection,
  takesResults,
} from './sampleRules';
import { aboutSample, sampleSteps } from './sampleSteps';
import { useResultsAhead } from './useResultsAhead';
import './samples.css';

const TABS: { value: SampleTab; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'urgent', label: 'Urgent' },
  { value: 'awaiting', label: 'Awaiting' },
  { value: 'collected', label: 'Collected' },
];
const PERIODS = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
];
/**
 * Changes that concern the table and today's figures. The workload list names only the first two,
 * as entering results doesn't alter who collected what.
 */
const CHANGES = ['lab-samples', 'lab-requests', 'lab-results'];

const columns: Column<SampleRow>[] = [
  // The first column's value names the row: "Collect Mary Kila".
  {
    id: 'number',
    title: 'No.',
    width: 52,
    sortable: false,
    value: row => labPatientName(row.whose),
    // The place among the rows shown, not a property of the sample: the first is "001", the
    // hundredth "100". It changes with filters and sorting.
    cell: row => <span className="sc-number">{row.position}</span>,
  },
  {
    id: 'priority',
    title: 'Priority',
    width: 118,
    cell: row => <PriorityCell of={row} turnaround={turnaroundStatus(row.whose)} />,
  },
  {
    id: 'patient',
    title: 'Patient',
    value: row => labPatientName(row.whose),
    cell: row => <LabPatientCell of={row.whose} external={row.isEdpOrder} />,
  },
  {
    id: 'tests',
    title: 'Tests',
    value: row => row.testLabel,
    cell: row => (
      <span className="lab-two">
        <OrderedTests of={row.testLabel} />
        <small>{row.requestNumber}</small>
      </span>
    ),
  },
  { id: 'status', title: 'Status', value: row => row.status, cell: row => <SampleStatus of={row} /> },
];
/**
 * The export has columns of its own: it drops the running number and the priority, adds barcode,
 * collection time and collector, and puts the status into words.
 */
const exported: Column<SampleRow>[] = [
  { id: 'barcode', title: 'Barcode', value: row => row.barcode },
  { id: 'patient', title: 'Patient', value: row => labPatientName(row.whose) },
  { id: 'id', title: 'Patient ID', value: row => row.veltoId },
  { id: 'tests', title: 'Tests', value: row => row.testLabel },
  { id: 'status', title: 'Status', value: row => inWords(row.status) },
  momentColumn('at', 'Collected', row => row.collectionTime),
  { id: 'by', title: 'Collected by', value: row => row.doctor },
];

/**
 * Serves as the starting filters and as the neutral base for the tab counts.
 */
const EVERYTHING: SampleFilters = { tab: 'all', urgency: '', test: '', period: 'daily' };
/**
 * Tab, urgency, test and search text are applied to the rows already loaded. Only the period is
 * sent, so only a change of period needs other rows from the server.
 */
const HERE: FilteredHere<SampleRow, SampleFilters> = {
  textOf: searchedText,
  fits: (row, filters) => fitsSamples(row, filters),
  sent: ['period'],
  limit: 5000,
  which: 'newest',
};

/** The bench: what waits for a sample, the samples, and what was found in them. */
export function SampleCollectionsView({ user }: ScreenProps) {
  // Renders the screen anew each minute. The table rows are copied at the same time, so cells that
  // show elapsed time are drawn again even if no data changed.
  const now = useMinute().getTime();
  // The time of picking is stored with the row, to tell later whether the loaded list is older
  // than the choice.
  const [picked, setPicked] = useState<{ row: SampleRow; at: number }>();
  // Set from the row's next step, its correction action or the card; the dialog exists only while
  // this is set.
  const [measured, setMeasured] = useState<SampleRow>();
  // Separate from the measured row, so the notice outlives the dialog. Dots and spaces at the end
  // of the reason are replaced by one full stop, because another sentence follows it: "Controls
  // failed" and "Controls failed. " both end up as "Controls failed."
  const [heldBack, setHeldBack] = useState<{ row: SampleRow; reason: string }>();
  const register = useRegister({
    name: 'samples',
    filters: EVERYTHING,
    load: ({ period }, signal) => loadSamples(period, signal),
    changes: CHANGES,
    here: HERE,
  });
  const stats = useLoaded({
    load: signal => labRequestsService.getSampleStats({}, signal),
    changes: CHANGES,
  });
  const workload = useLoaded({
    load: signal => labRequestsService.getPhlebotomistWorkload({}, signal),
    changes: ['lab-samples', 'lab-requests'],
  });
  // Neither instruments nor staff name any changes to listen for, unlike the lists of samples.
  const instruments = useLoaded({
    load: signal => labEquipmentService.getAll({ limit: 100 }, { noOffline: true, signal }),
  });
  const staff = useLoaded({ load: signal => labStaffService.list({ limit: 200, status: 'active' }, signal) });
  // Until the names have arrived, the result dialog works with an empty map.
  const names = useLoaded({ load: () => labCatalogService.getTestNameMap() });
  const steps = useStatusActions<SampleRow>({ about: aboutSample, reload: register });

  // Everything loaded for the period that counts as work, whatever the table's filters hide, so a
  // scan also finds a row that isn't visible. The memo keeps the array the same between minutes.
  const all = useMemo(() => (register.loaded.data?.rows ?? []).filter(isWork), [register.loaded.data]);
  useResultsAhead(all);
  // Found by asking again, a row may be newer than the list.
  const isNewer = picked !== undefined && picked.at > register.loaded.loadedAt;
  // The list's own copy comes first, since it is fresher after a reload. A row missing from the
  // list stays only if picked after loading: with a list from 1000 and a pick at 1200 it is shown,
  // but once a reload at 1500 still lacks it, the card empties.
  const chosen = all.find(({ id }) => id === picked?.row.id) ?? (isNewer ? picked.row : undefined);
  // Choosing nothing stores undefined, without a time.
  const choose = (row: SampleRow | undefined) => setPicked(row && { row, at: Date.now() });
  // Gives the scan its answer from a direct load of the same period, filtered like the list at
  // hand. The table's reload is started but not awaited, so the scan doesn't wait for a second
  // load.
  const lookAgain = async () => {
    const found = await loadSamples(register.filters.period);
    void register.reload();
    return found.rows.filter(isWork);
  };
  const { period } = register.filters;
  // Counts ignore the chosen urgency, test and search text but respect the period, so they tell
  // what each tab holds in all. Before the first load there is no count instead of a zero.
  const count = (tab: SampleTab) =>
    register.loaded.data &&
    all.filter(row => isInSampleTab(row, tab) && fitsSamples(row, { ...EVERYTHING, period })).length;
  // A label such as "FBC, Malaria" is split into two choices, and a test ordered in many rows is
  // offered once.
  const tests = useMemo(() => [...new Set(all.flatMap(row => row.testLabel.split(', ')))].sort(), [all]);
  // The time that has gone is part of each row.
  const rows = useMemo(
    () =>
      now
        ? register.rows.map((row, index) => ({ ...row, position: String(index + 1).padStart(3, '0') }))
        : [],
    [register.rows, now],
  );
  // The one main step of a row. A missing sample comes first; results are offered only after that,
  // and a row that takes neither has no button.
  const next = (row: SampleRow) => {
    if (needsSample(row)) return { label: 'Collect', onClick: () => choose(row) };
    return takesResults(row) ? { label: 'Enter Results', onClick: () => setMeasured(row) } : undefined;
  };
  // Staff without a name appear by email, and those with neither are dropped.
  const people = (staff.data ?? []).map(({ name, email }) => name || email).filter(Boolean);
  // Instruments without a value can't be selected, so they are left out.
  const tools = useMemo(
    () => (instruments.data ?? []).map(toInstrument).filter(({ value }) => value),
    [instruments.data],
  );
  // Undefined until the figures arrive, in which case the header shows no detail line.
  const today = stats.data;

  return (
    <>
      <PageHeader
        title="Sample collections"
        detail={
          today &&
          `Today: ${today.todaysQueue} in the queue · ${today.awaitingCollection} awaiting collection · ${today.collectedToday} collected · ${today.rejectedSamples} rejected`
        }
      >
        <Select
          aria-label="Period"
          w={120}
          allowDeselect={false}
          data={PERIODS}
          {...register.field('period')}
        />
      </PageHeader>
      <MissingParts of={register.loaded.data?.missing ?? []} />
      {heldBack && (
        <Alert
          role="alert"
          color="warning"
          mb="md"
          title={`Results of ${labPatientName(heldBack.row.whose)} are saved, but not released`}
          withCloseButton
          closeButtonLabel="Close"
          onClose={() => setHeldBack(undefined)}
        >
          {heldBack.reason} Then open its results again and save them.
        </Alert>
      )}
      <ActionError of={steps} />
      <div className="sc-columns">
        <Register
          of={{ ...register, rows }}
          label="Samples"
          columns={columns}
          exportAs="samples"
          tools={<MoreFilters of={register} tests={tests} />}
          exportColumns={exported}
          people
          late={row => !isCompleted(row) && turnaroundStatus(row.whose, now).status === 'breached'}
          openKey={chosen?.id}
          next={next}
          actions={row => [
            takesCorrection(row) && { label: 'Correct results', onClick: () => setMeasured(row) },
            ...steps.rowActions(row, sampleSteps),
          ]}
          empty="No samples and no requests that wait for one"
          failed="The samples could not be loaded."
        >
          <ViewTabs
            label="Samples"
            options={TABS.map(tab => ({ ...tab, count: count(tab.value) }))}
            {...register.field('tab')}
          />
          <SearchBox
            value={register.search}
            onChange={register.setSearch}
            placeholder="Patient or number"
            width={172}
          />
        </Register>
        <div className="sc-side">
          <CollectCard
            rows={all}
            chosen={chosen}
            onChoose={choose}
            lookAgain={lookAgain}
            list={register}
            onEnterResults={setMeasured}
            collectors={people}
            collector={user.name}
          />
          <PageCard title="Phlebotomists today" flush>
            <Loaded
              from={workload}
              failed="The workload could not be loaded."
              empty="Nobody has collected a sample yet today"
            >
              {list => (
                <Rows label="Phlebotomists today" rows={list} pageSize={6}>
                  {each => (
                    <Row key={idOf(each)} title={asText(each.name)}>
                      {asText(firstOf(each.collected, each.count, each.total))} collected
                    </Row>
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
        </div>
      </div>
      {steps.dialog}
      {measured && (
        <ResultEntryDialog
          sample={measured}
          names={names.data ?? {}}
          instruments={tools}
          findTube={code => findSample(all, code).row}
          onHeldBack={reason => setHeldBack({ row: measured, reason: reason.replace(/[.\s]*$/, '.') })}
          onClose={() => {
            // Clearing the row removes the dialog at once; the reload follows on each close,
            // whether or not anything was saved.
            setMeasured(undefined);
            void register.reload();
          }}
        />
      )}
    </>
  );
}
