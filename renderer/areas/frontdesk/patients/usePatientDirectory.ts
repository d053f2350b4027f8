import { useDebouncedValue } from '@mantine/hooks';
import { useNursesAtHand } from '#areas/patients/shared/care-team/findClinicians';
import { daysOfPeriod, PERIODS } from '#core/kit/periods';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { useDepartmentChoices, useDoctorChoices } from '../shared/bookingLists';
import { useHasWards } from '../shared/useHasWards';
import { isPatientTab, loadPatientDirectory, PATIENT_TABS, type PatientTab } from './directory';
import { loadCensusCards, loadDepartmentCounts, loadSummary, loadTabCounts } from './directoryFigures';

const CHANGES = ['patients', 'encounters'];
/** Others change the same lists, and no server tells us of it. */
const OFTEN = 45_000;
const SOMETIMES = 60_000;

/** What the patients page shows: who is chosen, and all that is loaded of them. */
export function usePatientDirectory(initialTab: unknown) {
  const wanted = isPatientTab(initialTab) ? initialTab : undefined;
  const [chosen, setTab] = useKept<PatientTab>('patients.tab', 'all', wanted);
  const [search, setSearch] = useKept('patients.search', '');
  const [asked] = useDebouncedValue(search.trim(), 300);
  const [listPage, setListPage] = useKept('patients.page', { page: 1, size: 20 });
  const [period, setPeriod] = useKept('patients.period', 'all');
  const [doctorId, setDoctorId] = useKept('patients.doctor', '');
  const [departmentId, setDepartmentId] = useKept('patients.department', '');
  const hasWards = useHasWards();
  const tab = chosen === 'ipd' && !hasWards ? 'all' : chosen;
  const { page, size } = listPage;

  const filters = { period, doctorId, departmentId };
  // "Today" and "This Week" are other days after midnight.
  const range = daysOfPeriod(period, PERIODS, useToday());
  const whose = [range?.start, range?.end, doctorId, departmentId];
  const directory = useLoaded({
    choice: [tab, ...whose],
    view: [page, size, asked],
    load: signal => loadPatientDirectory({ ...filters, tab, page, size, search: asked }, signal),
    changes: CHANGES,
    every: OFTEN,
  });
  const counts = useLoaded({
    choice: whose,
    // The counts of the tabs are as fresh as the list below them.
    view: [tab, page, size, asked],
    load: signal => loadTabCounts(filters, signal),
    changes: CHANGES,
    every: OFTEN,
  });
  const summary = useLoaded({
    choice: whose,
    load: async signal => (await loadSummary(filters, signal)) ?? null,
    changes: CHANGES,
    every: SOMETIMES,
  });
  const census = useLoaded({ load: loadCensusCards, changes: CHANGES, every: SOMETIMES });
  const departments = useDepartmentChoices();
  const departmentCounts = useLoaded({ load: loadDepartmentCounts, changes: CHANGES, every: SOMETIMES });

  // The dialog that assigns staff needs them; loaded after the list, they cost nobody any time.
  useNursesAtHand(directory.data !== undefined);

  const fromStart =
    <Value>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value);
      setListPage(before => ({ ...before, page: 1 }));
    };
  return {
    tab,
    setTab: fromStart(setTab),
    tabs: PATIENT_TABS.filter(({ value }) => hasWards || value !== 'ipd'),
    hasWards,
    search,
    /** The rows don't answer what is typed yet. */
    outdated: search.trim() !== asked,
    setSearch: fromStart(setSearch),
    period,
    setPeriod: fromStart(setPeriod),
    doctorId,
    setDoctorId: fromStart(setDoctorId),
    doctors: useDoctorChoices(),
    departmentId,
    setDepartmentId: fromStart(setDepartmentId),
    // Asked who comes to a confidential clinic, the server names nobody, which would read as "nobody is there".
    departments: { ...departments, data: departments.data?.filter(each => !each.isConfidential) },
    listPage,
    setListPage,
    isFiltered: tab !== 'all' || asked !== '' || period !== 'all' || doctorId !== '' || departmentId !== '',
    clearFilters: () => {
      setSearch('');
      setPeriod('all');
      setDoctorId('');
      setDepartmentId('');
      fromStart(setTab)('all');
    },
    directory,
    counts,
    summary,
    census,
    departmentCounts,
    reloadLists: () =>
      Promise.all([directory, counts, summary, census, departmentCounts].map(each => each.reload())),
  };
}

export type PatientDirectory = ReturnType<typeof usePatientDirectory>;
