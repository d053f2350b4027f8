/*
 * Renders the pharmacy's dashboard from two separate loads: the figures for the tiles and one page
 * of prescriptions that await review. Period, filter and page steer the requests; the period goes
 * into both loads, filter and page into the list alone. One reading function and one row test
 * serve the table and the CSV export, so both select alike. What an action changes on a
 * prescription reloads the list and the figures together.
 */
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { readAllPages } from '#core/kit/allPages';
import { pageWhere } from '#core/kit/pageWhere';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveCsv } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import { isContraindicated } from '../prescriptions/cdsAlertTier';
import { prescriptionColumns as columns } from '../prescriptions/prescriptionColumns';
import { usePrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { pharmacyService } from '../services/pharmacyService';
import { hasLeft, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { loadHomeFigures } from './homeFigures';
import { DASHBOARD_RX_FILTERS, EXPORTED, fitsFilter, type RxFilter } from './homeList';
import { homeTiles } from './homeTiles';
import '../prescriptions/prescriptions.css';

const SHOWN = [
  columns.rx,
  columns.patient,
  columns.medicines,
  columns.prescriber,
  columns.cds,
  columns.turnaround,
];
/**
 * Page size of the table, given to the loader and to the pager; the two must agree, or the pager
 * would count wrong pages.
 */
const SIZE = 10;

/** Where the pharmacy stands now, and the prescriptions that nobody has looked at yet. */
export function PharmacyHome({ onNavigate }: ScreenProps) {
  const [period, setPeriod] = useKept<PharmacyPeriod>('pharmacy period', 'daily');
  const [filter, setFilter] = useKept<RxFilter>('pharmacy home filter', 'all');
  const [page, setPage] = useState(1);
  // Loaded apart from the list, so a failure of one leaves the other on the screen. The period is
  // named as the choice because the loader closes over it.
  const figures = useLoaded({
    remember: 'pharmacy home figures',
    choice: [period],
    load: signal => loadHomeFigures(period, signal),
    changes: ['orders', 'dispensing', 'stock-inventory'],
  });
  // Shared by the table and the export, which pass their own page and limit. The filter is sent
  // only when one is chosen: "all" sends no filter field.
  const read = (at: number, limit: number, signal?: AbortSignal) => {
    const asked = filter === 'all' ? {} : { filter };
    return pharmacyService.getPendingPrescriptions({ page: at, limit, period, ...asked }, signal);
  };
  // Checks the rows again after the server's answer: a server may ignore the filter, and a row may
  // have left the pending state already.
  const isWanted = (row: PharmacyPrescriptionRow) => fitsFilter(row, filter) && !hasLeft(row, 'pending');
  const list = useLoaded({
    remember: 'pharmacy home list',
    choice: [period],
    view: [filter, page],
    // Rows are dropped after reading, so a page of the server can hold fewer than ten wanted ones.
    // Hence the page is put together from the row test and not taken as it comes.
    load: signal =>
      pageWhere(
        (at, limit) => read(at, limit, signal),
        { page, limit: SIZE },
        row => isWanted(row),
      ),
    changes: ['orders', 'prescriptions'],
  });
  // Both loads are named, since an approved or returned prescription changes the list as well as
  // the counts in the tiles.
  const actions = usePrescriptionActions({ reload: [list, figures], rows: list.data?.rows });
  const { data } = list;
  const save = useAction(
    async () => {
      // Reads through the pages with the period and filter now chosen, not just the ten rows in
      // the table.
      const { rows, complete, total } = await readAllPages<PharmacyPrescriptionRow>(read);
      // The yearly period is called "annually" in the file name:
      // pharmacy-prescriptions-annually.csv. The others keep their value, as in
      // pharmacy-prescriptions-daily.csv.
      const name = `pharmacy-prescriptions-${period === 'yearly' ? 'annually' : period}.csv`;
      const wanted = rows.filter(isWanted);
      // Without a saved file there is no message of success.
      if (!(await saveCsv(name, wanted, EXPORTED))) return;
      if (complete) return Toast.success(`Exported ${counted(wanted.length, 'prescription')}`);
      // Counts the rows that were read, not those written: with 500 read of 730 it says "the first
      // 500 of 730", even if 40 fitted. A total that is missing or 0 is left out.
      Toast.warning(
        `Only the first ${rows.length}${total ? ` of ${total}` : ''} were looked through for the file.`,
      );
    },
    { done: false, failed: 'Could not export data. Please try again.' },
  );
  const openPatient = (patientId: string) =>
    onNavigate('patient-profile', { patientId, returnTo: 'dashboard' });
  return (
    <>
      <PageHeader title="Pharmacy">
        <ViewTabs
          label="Period"
          value={period}
          onChange={chosen => {
            setPeriod(chosen);
            // Another period may have fewer pages; staying on page 4 could show an empty table.
            setPage(1);
          }}
          options={PHARMACY_PERIODS}
        />
      </PageHeader>
      {figures.data && !list.error && <Oldness from={figures} />}
      <StatTiles tiles={homeTiles(figures, onNavigate)} flat />
      {actions.notices}
      <ActionError of={save} />
      <PageCard title="Awaiting review" count={data?.counts.all ?? data?.total} flush>
        <Toolbar
          right={
            <SaveFileButton of={save} disabled={!data?.rows.length}>
              Export
            </SaveFileButton>
          }
        >
          <ViewTabs
            label="Which"
            value={filter}
            onChange={chosen => {
              setFilter(chosen);
              // Back to the first page for the same reason as with the period.
              setPage(1);
            }}
            options={DASHBOARD_RX_FILTERS.map(({ count, ...option }) => ({
              ...option,
              count: data?.counts[count],
            }))}
          />
        </Toolbar>
        <Loaded from={list} failed="The prescriptions could not be loaded.">
          {({ rows, total }) => (
            <DataTable
              label="Prescriptions awaiting review"
              rows={rows}
              columns={SHOWN}
              people
              critical={isContraindicated}
              first={isContraindicated}
              next={row => actions.next(row, 'pending')}
              actions={row => [
                ...actions.more(row, 'pending'),
                row.patientId !== '' && {
                  label: 'Medicines of the patient',
                  onClick: () => openPatient(row.patientId),
                },
              ]}
              pages={{ page, size: SIZE, total: total ?? rows.length, onPage: setPage }}
              empty={filter === 'all' ? 'No prescriptions wait for review' : 'None of them waits for review'}
            />
          )}
        </Loaded>
      </PageCard>
      {actions.dialogs}
    </>
  );
}
