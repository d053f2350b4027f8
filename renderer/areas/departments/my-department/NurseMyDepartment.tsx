/*
 * Sets up the shared MyDepartment screen for a nurse and supplies what opens behind a card: three
 * figures and a table of the department's active patients. The table is searched, paged and
 * narrowed to the nurse's own patients by the server query, not in the loaded rows. The figures
 * are loaded apart from the table, so neither search nor page changes them. Figures and table all
 * name enrolments as the change that concerns them.
 */
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { useTableView } from '#ui/table/useTableView';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { bedText, type Enrolment } from '../services/enrolment';
import type { MyDepartment as Department } from '../services/workspace/access';
import { dangerOfEnrolled, stateColumns } from '../shared/DepartmentPatientsTable';
import type { EnrolledPatient } from '../shared/EnrolmentPanel';
import { daysLate, dueDay } from '../shared/workspaceRules';
import type { AskedDepartment } from '../views';
import { MyDepartment, openPatientWith } from './MyDepartment';

/** A nurse's departments, each with the patients that it looks after. */
export function NurseMyDepartment({ user, onNavigate, asked }: ScreenProps & { asked?: AskedDepartment }) {
  // Shared by the workspace that MyDepartment opens and by the patient table below. No officerId
  // is passed on here, so the cards count all active patients of a department.
  const openPatient = openPatientWith({ onNavigate });
  return (
    <MyDepartment
      user={user}
      dashboard="nurse"
      asked={asked}
      onOpenPatient={openPatient}
      about={departments => `${departments} you work in. Open one for its patients.`}
      none={[
        "You're not in a department yet",
        'Ask to join one below — once the hospital admin approves, it appears here with its patients.',
      ]}
    >
      {department => (
        <NursePatients
          key={department._id}
          department={department}
          nurseId={user.id}
          onOpenPatient={openPatient}
        />
      )}
    </MyDepartment>
  );
}

/**
 * Kept outside the component because no column depends on props or state; the same array serves
 * every render.
 */
const columns: Column<Enrolment>[] = [
  patientColumn(row => row),
  { id: 'deptRegNo', title: 'Dept. no.', value: row => row.deptRegNo },
  {
    id: 'bed',
    title: 'Bed',
    sortable: false,
    // Undefined for somebody without an admission; the cell then says so in words instead of
    // staying blank.
    value: ({ admission }) => admission?.bed,
    cell: ({ admission }) =>
      admission ? (
        <Tag color="blue" title={`Admitted ${formatDay(admission.since)}`}>
          {bedText(admission)}
        </Tag>
      ) : (
        'Not in a bed'
      ),
  },
  {
    id: 'nextDueAt',
    title: 'Next follow-up',
    // The raw due time is the column's value, while the cell shows it as a day.
    value: row => row.nextDueAt,
    // The late line needs more than zero days: with daysLate at 3 it reads "3 days late", with 0
    // only the day is shown. An enrolment without a next follow-up reads "None".
    cell: row => (
      <CellLines>
        {row.nextDueAt ? dueDay(row.nextDueAt) : 'None'}
        {daysLate(row.nextDueAt) > 0 && (
          <small className="de-late">{counted(daysLate(row.nextDueAt), 'day')} late</small>
        )}
      </CellLines>
    ),
  },
  ...stateColumns,
];

interface NursePatientsProps {
  department: Department;
  nurseId: string;
  onOpenPatient: (patient: EnrolledPatient) => void;
}

/** Whom a department looks after, and who of them is this nurse's. */
function NursePatients({ department, nurseId, onOpenPatient }: NursePatientsProps) {
  // The parent gives this component the department's id as its key, so another department starts
  // with fresh state: all patients, first page, empty search.
  const { _id: departmentId, name } = department;
  const [whose, setWhose] = useState<'all' | 'mine'>('all');
  const view = useTableView({ size: 25 });
  // The table view calls it search and the service expects q; the rest of the query is handed on
  // under its own names.
  const { search: q, ...paging } = view.query;
  // Used for the "Assigned to me" figure and for the narrowed table alike, so both mean the same
  // patients.
  const mine = { careNurseId: nurseId };
  const active = { status: 'active' };
  // Builds a loader for one figure: the extra filter is fixed first, the signal comes when the
  // load starts. Each asks for a single row and reads the total, so count({ admitted: true }) with
  // 12 people in bed fetches one row and gives 12.
  const count = (more: object) => (signal: AbortSignal) =>
    departmentWorkspaceService
      .listEnrolments(departmentId, { ...active, ...more, limit: 1 }, signal)
      .then(({ total, rows }) => total ?? rows.length);
  const changes = ['enrolments'];
  // These totals also stand on the tabs further down, so a tab shows its number before it is
  // chosen.
  const all = useLoaded({ choice: [departmentId], load: count({}), changes });
  const inBed = useLoaded({ choice: [departmentId], load: count({ admitted: true }), changes });
  // The nurse belongs to the choice here, because this figure depends on the person as well as on
  // the department.
  const own = useLoaded({ choice: [departmentId, nurseId], load: count(mine), changes });
  const patients = useLoaded({
    choice: [departmentId, whose],
    view: view.view,
    // With "all" chosen the spread of false adds nothing; with "mine" it adds careNurseId. The
    // status stays active in both cases, which keeps closed enrolments out of the table as well as
    // out of the figures.
    load: signal =>
      departmentWorkspaceService.listEnrolments(
        departmentId,
        { ...active, ...(whose === 'mine' && mine), ...paging, q },
        signal,
      ),
    changes,
  });
  // Keeps three cases apart for the tiles: a number once there is one, even 0 or one that outlived
  // a failed reload, null after a failure without data, and undefined while the first load runs.
  const figure = ({ data, error }: typeof all) => data ?? (error ? null : undefined);
  // Goes back to the first page along with the filter. Somebody on page 4 of all patients may have
  // only one page of their own, and would otherwise look at an empty one.
  const choose = (next: 'all' | 'mine') => {
    setWhose(next);
    view.toFirstPage();
  };
  // A row is an enrolment, whose own _id is not the patient's. The patient's id is therefore put
  // under both _id and id before the record is opened.
  const open = (row: Enrolment) => {
    const { patientId, firstName, lastName, mrn } = row;
    onOpenPatient({ _id: patientId, id: patientId, name: patientName(row), firstName, lastName, mrn });
  };
  return (
    <>
      <PageHeader title={name} detail="The patients this department is looking after." />
      <StatTiles
        most={3}
        tiles={[
          { label: 'Patients in this department', value: figure(all) },
          { label: 'Currently in a bed', value: figure(inBed) },
          { label: 'Assigned to me', value: figure(own) },
        ]}
      />
      <PageCard flush>
        <Toolbar>
          <ViewTabs
            label="Whose patients"
            value={whose}
            onChange={choose}
            options={[
              { value: 'all', label: 'All patients', count: all.data },
              { value: 'mine', label: 'Assigned to me', count: own.data },
            ]}
          />
          <SearchBox value={view.search} onChange={view.setSearch} placeholder="Search by name or MRN…" />
        </Toolbar>
        <Loaded from={patients} failed="The patients could not be loaded.">
          {({ rows, total = rows.length }) => (
            <DataTable
              label={`Patients of ${name}`}
              rows={rows}
              columns={columns}
              people
              critical={dangerOfEnrolled}
              onOpen={open}
              {...view.table(total)}
              empty={
                whose === 'mine'
                  ? `No patients assigned to you here. Patients in ${name} with you on their care team appear here.`
                  : `No patients in this department. Patients enrolled in ${name} appear here.`
              }
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
