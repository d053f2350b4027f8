/*
 * Draws the front desk's patient directory: header, census tiles, tabs, filters, the table and two
 * side cards. One state object from usePatientDirectory feeds the header text, tiles, tabs,
 * filters, table and departments card, and its setters are how the tabs and filters change what is
 * listed. Buttons, table rows and the watchlist draw no dialog themselves. They call actions.open
 * with a dialog name and, where one is needed, a row, and PatientDialogs shows what that selects
 * and asks the state to reload its lists afterwards.
 */
import { Button } from '@mantine/core';
import { IconAmbulance, IconPlus } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { periodLabel } from '#core/kit/periods';
import { ActionError } from '#ui/data/ActionError';
import { PATIENT_HINT } from '#ui/inputs/PatientSearch';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { ScanCardButton } from '#ui/inputs/ScanCardButton';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { LoadedSelect } from '../shared/LoadedSelect';
import { censusCards } from './directoryFigures';
import { PatientDialogs } from './PatientDialogs';
import { PatientsTable } from './PatientsTable';
import { DepartmentsCard, WatchlistCard } from './SideCards';
import { usePatientActions } from './usePatientActions';
import { type PatientDirectory, usePatientDirectory } from './usePatientDirectory';
import './patients.css';

interface AdminPatientsPageProps extends ScreenProps {
  /** The tab to open on. */
  initialTab?: unknown;
}

/** Everybody who is or was a patient here, and what the front desk does for them. */
export function AdminPatientsPage({ user, onNavigate, onLogout, initialTab }: AdminPatientsPageProps) {
  // The directory state must come first, because usePatientActions is built on it. Both live as
  // long as the page, so an open dialog and the chosen filters belong to the same mounted page.
  const state = usePatientDirectory(initialTab);
  const actions = usePatientActions(state);
  // A tab carries the name of its count, not the count itself. The number is looked up in
  // counts.data under that name and stays undefined until the counts have arrived, so the tabs can
  // be used before then.
  return (
    <AdminDashboardShell
      user={user}
      activePage="patients"
      breadcrumbItems={['Patients']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Patients" detail={summaryText(state)}>
        <Button
          variant="default"
          leftSection={<IconAmbulance size={16} />}
          onClick={() => actions.open({ name: 'emergency' })}
        >
          Register emergency
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => actions.open({ name: 'add' })}>
          Register patient
        </Button>
      </PageHeader>
      <ActionError of={{ error: actions.pageError, clearError: actions.clearPageError }} />
      <StatTiles flat tiles={censusTiles(state)} />
      <div className="pt-page">
        <PageCard flush>
          <div className="pt-tabs">
            <ViewTabs
              label="Patients"
              value={state.tab}
              onChange={state.setTab}
              options={state.tabs.map(({ value, label, count }) => ({
                value,
                label,
                count: state.counts.data?.[count],
              }))}
            />
          </div>
          <Filters state={state} onNavigate={onNavigate} />
          <PatientsTable state={state} open={actions.open} />
        </PageCard>
        <aside className="pt-side" aria-label="In the hospital now">
          <WatchlistCard onOpen={row => actions.open({ name: 'view', row })} />
          <DepartmentsCard from={state.departmentCounts} />
        </aside>
      </div>
      <PatientDialogs actions={actions} onReload={state.reloadLists} onNavigate={onNavigate} />
    </AdminDashboardShell>
  );
}

function summaryText({ summary, period }: PatientDirectory): string | undefined {
  // Without loaded figures the header gets no detail at all, rather than a line with zeros.
  if (!summary.data) return;
  const { patients, present } = summary.data;
  // The period stands in brackets after the patient count, and is left out for 'all'. With 1200
  // present, the line ends in "1,200 of them in care now".
  const when = period === 'all' ? '' : ` (${periodLabel(period)})`;
  return `${counted(patients, 'patient')}${when}, ${present.toLocaleString('en')} of them in care now`;
}

function censusTiles({ census, hasWards }: PatientDirectory): StatTile[] {
  // Null means that the census failed and no earlier figures are held; undefined means that there
  // is nothing to show yet. A failed refresh with older data still on hand keeps showing that
  // data.
  const unknown = census.error && !census.data ? null : undefined;
  // Called without an answer, censusCards still gives the labels, so the tiles keep their places
  // while loading. Its zeros don't reach the screen, as value and detail look at census.data
  // first. A hospital without wards gets no IPD tile.
  return (census.data ?? censusCards())
    .filter(({ key }) => hasWards || key !== 'ipd')
    .map(({ label, count, change }) => ({
      label,
      value: census.data ? count : unknown,
      detail: census.data && changeText(change),
    }));
}

/**
 * The sign is written by hand and the number is made absolute, so that it isn't signed twice: 3
 * gives "+3 on yesterday" and -2 gives "−2 on yesterday".
 */
const changeText = (change: number) =>
  change === 0 ? 'As many as yesterday' : `${change > 0 ? '+' : '−'}${Math.abs(change)} on yesterday`;

/**
 * Search, period, doctor and department write straight into the shared state and so narrow the
 * list. A scanned card does not filter: it leaves the page for that patient's details, with a copy
 * of the patient as parameters.
 */
function Filters({ state, onNavigate }: { state: PatientDirectory } & Pick<ScreenProps, 'onNavigate'>) {
  return (
    <Toolbar>
      <SearchBox value={state.search} onChange={state.setSearch} placeholder={PATIENT_HINT} width={280} />
      <ScanCardButton onUse={patient => onNavigate('patientDetails', { ...patient })} />
      <PeriodPicker value={state.period} onChange={state.setPeriod} />
      <LoadedSelect
        aria-label="Doctor"
        placeholder="All doctors"
        w={190}
        clearable
        from={state.doctors}
        what="doctors"
        value={state.doctorId}
        onChange={state.setDoctorId}
      />
      <LoadedSelect
        aria-label="Department"
        placeholder="All departments"
        w={190}
        clearable
        from={state.departments}
        what="departments"
        value={state.departmentId}
        onChange={state.setDepartmentId}
      />
    </Toolbar>
  );
}
