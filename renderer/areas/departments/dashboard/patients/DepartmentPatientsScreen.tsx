/*
 * Shows the patients enrolled in a department as a filtered table and, once one is chosen, that
 * patient's record beside a narrower list. usePatientList supplies the rows, filters and
 * reloading; the screen lays its own last-visit period over that and hands the combined list to
 * the figures, the filter bar and the table. Registering, enrolling and assigning staff happen in
 * dialogs that local state opens and closes. A new registration is followed by an enrolment here,
 * and both that and an assignment end with a reload of the list.
 */
import { Button, Select } from '@mantine/core';
import { useEffect, useMemo, useRef, useState } from 'react';
import { AssignStaffModal, type StaffDecision } from '#areas/patients/shared/care-team/AssignStaffModal';
import { assignClinician } from '#areas/patients/shared/care-team/careAssignments';
import { AddPatientModal } from '#areas/patients/shared/patientDialogs';
import { describePolicyError } from '#core/access/policyServices';
import { counted } from '#core/display/counts';
import { asText, idOf } from '#core/kit/answers';
import { eachOnce } from '#core/kit/eachOnce';
import { daysOfPeriod, PERIODS } from '#core/kit/periods';
import { Loaded } from '#ui/data/Loaded';
import { tellOutcome } from '#ui/data/tellDone';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { patientName } from '#ui/people/patientFacts';
import { DataTable } from '#ui/table/DataTable';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import type { Enrolment } from '../../services/enrolment';
import { DepartmentListFilterBar } from '../../shared/DepartmentListFilterBar';
import { DepartmentPatientsTable, dangerOfEnrolled } from '../../shared/DepartmentPatientsTable';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { EnrolPatientPanel } from '../../shared/EnrolPatientPanel';
import { DEPARTMENT_LIST_FILTERS, type DepartmentListFilters } from '../../shared/listFilters';
import { useBackToRow } from '../../shared/useBackToRow';
import { type PatientList, usePatientList } from '../../shared/usePatientList';
import { mayEdit, mayEnrol } from '../../shared/workspaceRules';
import { DepartmentFhirExport } from '../../workspace/DepartmentFhirExport';
import { PatientOfDepartment } from './PatientOfDepartment';
import { patientColumns } from './patientColumns';
import './patients.css';

/**
 * The filters that a caller may preset through `asked`; `enrolmentId` is read from it separately.
 */
const FILTERS = ['risk', 'followUp', 'treatment', 'status'] as const;

/** What somebody pressed to come here, as filters of the list. */
function askedFilters(asked: Readonly<Record<string, unknown>>): Partial<DepartmentListFilters> | undefined {
  // A blank value counts as not given: risk "high" with a blank status leaves only the risk. With
  // nothing left the answer is undefined, not an empty object.
  const given = FILTERS.filter(name => asText(asked[name]) !== '');
  return given.length > 0 ? Object.fromEntries(given.map(name => [name, asText(asked[name])])) : undefined;
}

/** The department's patients: how they are, who looks after them, and what comes next for each. */
export function DepartmentPatientsScreen({ department, user, asked, onNavigate }: DepartmentScreenProps) {
  const { _id: departmentId, name, access, state } = department;
  const rights = { ...access, state };
  // Either right is enough. It decides both the button in the doctor column and the row action of
  // the table.
  const mayAssign = access.canManageMembers || mayEdit(rights, 'registration');
  const [period, setPeriod] = useState('all');
  // Worked out once, on mounting: filters in a later `asked` do not reach the list while this
  // screen stays mounted.
  const [wanted] = useState(() => askedFilters(asked));
  const days = daysOfPeriod(period);
  // The period is not one of the list's own filters, so it travels in `also` as a range of last
  // visits. Where daysOfPeriod gives no days, no range is sent.
  const found = usePatientList({
    departmentId,
    asked: wanted,
    also: days && { lastVisitFrom: days.start, lastVisitTo: days.end },
  });
  // The hook knows the period only as extra conditions, so the two members that depend on it are
  // replaced here. What is passed on below is this list, never `found`, or a list narrowed by
  // period alone would pass for a complete one.
  const list: PatientList = {
    ...found,
    isNarrowed: found.isNarrowed || period !== 'all',
    // Both have to go: with only the filters cleared, the chosen period would still hold patients
    // back.
    clear: () => {
      found.clear();
      setPeriod('all');
    },
  };
  // The period goes in with the filters because it, too, decides which rows there are.
  const panel = useSidePanel<{ _id: string }>({ ...list, filters: [list.filters, period] });
  const { show } = panel;
  const enrolmentId = asText(asked.enrolmentId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for whoever was sent here
  useEffect(() => {
    // The id alone will do, as this screen reads nothing but `_id` from what is open. The patient
    // therefore need not be among the loaded rows.
    if (enrolmentId) show({ _id: enrolmentId });
  }, [enrolmentId]);

  const [isEnrolling, setEnrolling] = useState(false);
  const [isRegistering, setRegistering] = useState(false);
  const [assigned, setAssigned] = useState<Enrolment>();
  // Memoised so that the table gets the same columns on each render; the state setter is stable,
  // so the right alone decides. Without the right no callback is passed, and the doctor column
  // draws no button.
  const columns = useMemo(() => patientColumns(mayAssign ? setAssigned : undefined), [mayAssign]);

  // The second half of registering: the patient just added is enrolled as a walk-in. The dialog is
  // closed first, so a failure is told in a toast, and nothing here takes the registration back.
  const enrolAdded = async (added: Readonly<Record<string, unknown>>) => {
    setRegistering(false);
    const patientId = idOf(added);
    try {
      // Enrolling needs an id that is known beyond this device. A missing id or a local record
      // throws into the same catch as a refused request, so both are told the same way.
      if (!patientId || added._isLocal)
        throw new Error(
          'The patient is registered on this device only, and not enrolled here yet: enrol them once there is a connection.',
        );
      const enrolment = await departmentWorkspaceService.enrol(departmentId, {
        patientId,
        sourceType: 'walk_in',
      });
      Toast.success('Patient registered and enrolled in this department');
      if (enrolment._id) show({ _id: enrolment._id });
    } catch (error) {
      Toast.error(describePolicyError(error), 0);
    }
    // Runs after success and failure alike, and nobody waits for it.
    void list.loaded.reload();
  };
  // Decides the layout: with an id, the figures, the filter bar and the full table give way to the
  // narrow list and the patient's panel.
  const openId = panel.open?._id;
  useBackToRow(openId, list.rows);
  return (
    <>
      <PageHeader
        title="Patients"
        detail={
          !openId &&
          list.loaded.data &&
          `${counted(list.total, 'patient')} of ${name}${list.isNarrowed ? ' match the filters' : ''}`
        }
      >
        {access.export && <DepartmentFhirExport departmentId={departmentId} />}
        {mayEnrol(rights) && (
          <>
            <Button variant="default" onClick={() => setRegistering(true)}>
              Register a new patient
            </Button>
            {/* Beside an open patient the main button is theirs. */}
            <Button variant={openId ? 'default' : 'filled'} onClick={() => setEnrolling(true)}>
              + Enrol a patient
            </Button>
          </>
        )}
      </PageHeader>
      {!openId && <Figures departmentId={departmentId} list={list} onAny={() => setPeriod('all')} />}
      <WithSidePanel
        wide
        panel={
          openId && (
            <PatientOfDepartment
              key={openId}
              department={department}
              enrolmentId={openId}
              user={user}
              onClose={panel.close}
              onOpenPatient={patient => onNavigate('patientDetails', { ...patient })}
            />
          )
        }
      >
        {openId ? (
          <DepartmentPatientsTable of={list} onSelect={row => show(row)} openId={openId} />
        ) : (
          <PageCard flush>
            <DepartmentListFilterBar
              of={list}
              more={{
                isSet: period !== 'all',
                field: (
                  <Select
                    label="Last visit"
                    data={PERIODS.map(({ value, label }) => ({
                      value,
                      label: value === 'all' ? 'Any last visit' : `Seen: ${label.toLowerCase()}`,
                    }))}
                    value={period}
                    onChange={chosen => setPeriod(chosen ?? 'all')}
                    allowDeselect={false}
                    comboboxProps={{ withinPortal: false }}
                  />
                ),
              }}
            />
            <Loaded from={list.loaded} failed="The patients could not be loaded.">
              {() => (
                <DataTable<Enrolment>
                  label="Patients of the department"
                  rows={list.rows}
                  columns={columns}
                  people
                  critical={dangerOfEnrolled}
                  onOpen={row => show(row)}
                  actions={row => [mayAssign && { label: 'Assign Staff', onClick: () => setAssigned(row) }]}
                  {...list.table}
                  filtered={list.isNarrowed}
                  onClearFilters={list.clear}
                  empty="Nobody is enrolled in this department yet"
                />
              )}
            </Loaded>
          </PageCard>
        )}
      </WithSidePanel>
      {isEnrolling && (
        <EnrolPatientPanel
          departmentId={departmentId}
          departmentName={name}
          onEnrolled={({ _id }) => _id && show({ _id })}
          onClose={() => setEnrolling(false)}
        />
      )}
      {isRegistering && (
        <AddPatientModal
          onClose={() => setRegistering(false)}
          onPatientAdded={added => void enrolAdded(added)}
        />
      )}
      {assigned && (
        <AssignStaff
          key={assigned._id}
          enrolment={assigned}
          departmentId={departmentId}
          onClose={() => setAssigned(undefined)}
          onDone={list.loaded.reload}
        />
      )}
    </>
  );
}

interface AssignStaffProps {
  enrolment: Enrolment;
  departmentId: string;
  onClose: () => void;
  /**
   * Called after onClose and awaited by `confirm`.
   */
  onDone: () => Promise<void>;
}

/** Gives the patient a doctor and a nurse in this department. A second try repeats only what failed. */
function AssignStaff({ enrolment, departmentId, onClose, onDone }: AssignStaffProps) {
  const { patientId } = enrolment;
  // Held in a ref so that what has gone through is remembered across renders while the dialog
  // stays open. The screen keys this component by enrolment, so another patient starts with
  // nothing done.
  const steps = useRef(eachOnce());
  const confirm = async ({ doctor, nurse, departmentId: chosen }: StaffDecision) => {
    // Checked before anything is sent, since both assignments need the id.
    if (!patientId) throw new Error('Could not determine patient ID.');
    // A department chosen in the dialog goes before the one whose list this is.
    const where = { departmentId: chosen ?? departmentId };
    const once = steps.current;
    // Without a connection nobody looks after the patient yet.
    await tellOutcome(async () => {
      // The key carries the person's id, so picking another doctor on the second try counts as new
      // work. The steps run in order: if the doctor fails, the nurse is not attempted; if only the
      // nurse fails, the doctor is not sent again.
      if (doctor)
        await once(`doctor ${doctor.userId}`, () =>
          assignClinician(patientId, { doctorId: doctor.userId, role: 'primary', ...where }),
        );
      // The nurse goes through the same call, with the user id in `doctorId`; the role is what
      // tells the two apart.
      if (nurse)
        await once(`nurse ${nurse.userId}`, () =>
          assignClinician(patientId, { doctorId: nurse.userId, role: 'nurse', ...where }),
        );
      return `${patientName(enrolment)}: staff assigned`;
    });
    // A throw from tellOutcome skips both calls, which leaves the dialog and its finished steps in
    // place for another try.
    onClose();
    await onDone();
  };
  return (
    <AssignStaffModal
      isOpen
      patientId={patientId}
      patientName={patientName(enrolment)}
      fixedDepartmentId={departmentId}
      onConfirm={confirm}
      onClose={onClose}
    />
  );
}

/**
 * One tile above the list. Its filters serve twice: they ask for the count, and they are set on
 * the list when the tile is pressed.
 */
interface Figure {
  label: string;
  color?: string;
  filters: Partial<DepartmentListFilters>;
}

/**
 * The counts come back as an array in this order and are matched to the tiles by position.
 */
const FIGURES: readonly Figure[] = [
  { label: 'Critical risk', color: 'critical', filters: { risk: 'critical' } },
  { label: 'High risk', color: 'urgent', filters: { risk: 'high' } },
  { label: 'Overdue follow-ups', color: 'critical', filters: { followUp: 'overdue' } },
  { label: 'Due today', filters: { followUp: 'due' } },
  { label: 'No follow-up scheduled', filters: { followUp: 'none' } },
];

interface FiguresProps {
  departmentId: string;
  list: PatientList;
  /** Takes back what the list is narrowed by besides its filters. */
  onAny: () => void;
}

/** Each figure counts the patients that the list shows when it is pressed. */
function Figures({ departmentId, list, onAny }: FiguresProps) {
  const counts = useLoaded({
    choice: [departmentId],
    // The list comes first: nobody waits for five counts to see a patient.
    when: !list.loaded.loading,
    // Only `total` is read, so one row per request is enough. A request that fails becomes null
    // for its own tile and leaves the other counts standing; without the inner catch, one failure
    // would reject them all. The figure's filters come after `status`, so a figure that named a
    // status of its own would win.
    load: signal =>
      Promise.all(
        FIGURES.map(({ filters }) =>
          departmentWorkspaceService
            .listEnrolments(departmentId, { status: 'active', ...filters, limit: 1 }, signal)
            .then(({ total }) => total ?? null)
            .catch(() => null),
        ),
      ),
    changes: ['enrolments'],
  });
  const tiles = FIGURES.map(({ label, color, filters }, at): StatTile => {
    const value = counts.data?.[at];
    // A tile is pressed when the list holds its filters, whatever else is set: with risk
    // "critical" and a treatment chosen as well, "Critical risk" still shows as pressed.
    const pressed = Object.entries(filters).every(
      ([name, wanted]) => list.filters[name as keyof DepartmentListFilters] === wanted,
    );
    // Blanks for this figure's filters alone, so that lifting the risk leaves a chosen treatment
    // in place.
    const none = Object.fromEntries(Object.keys(filters).map(name => [name, '']));
    // The colour needs a count above zero: 0, a failed count and one still loading leave the tile
    // plain.
    return {
      label,
      value,
      color: value ? color : undefined,
      pressed,
      // Pressing a pressed tile lifts only its own filters. Pressing another first drops the
      // search and the period, because neither went into the count, and the list would otherwise
      // show fewer patients than the tile says.
      onClick: () => {
        if (pressed) return list.setFilters(none);
        list.setSearch('');
        onAny();
        // Starting from the default filters drops whatever was set before; the figure's own come
        // last and win.
        list.setFilters({ ...DEPARTMENT_LIST_FILTERS, ...filters });
      },
    };
  });
  return <StatTiles most={5} tiles={tiles} />;
}
