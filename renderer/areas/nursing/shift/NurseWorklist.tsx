/*
 * Shows the nurse's patients as a table, with tabs, search and order above it and the tasks of the
 * ward below. The rows are narrowed step by step: first to the view she has chosen, from which the
 * tabs are counted, then by tab, search and order, and last each row gets its work. Patients, work
 * and hospital-wide facts arrive at different times and can fail separately. The code therefore
 * keeps "none" apart from "not known", and lets late answers fill places already there instead of
 * moving what stands under the pointer.
 */
import { Alert, Button, Group, Select, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { patientIdOf, taskTitle } from '#areas/tasks/services/clinicalTask';
import { hasWards } from '#core/access/features';
import { idOf } from '#core/kit/answers';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import type { Column } from '#ui/table/tableRules';
import { CountingBasisSelect, NurseScopeSwitch } from '../overview/NurseScopeSwitch';
import { myPatientsNotice } from '../services/myPatients';
import { dueAtOf, hasEnded, isLateTask } from '../tasks/nurseTasks';
import { type PatientWork, patientWork, tasksByPatient, type Work, workTimeText } from './dueWork';
import type { useShiftWorklist } from './useShiftWorklist';
import { AllergiesOfRow, DueOfRow, NextOfRow, PatientOfRow, TwoLines, VitalsOfRow } from './WorklistCells';
import { keyOfRow, type NurseRow } from './worklistRow';
import {
  countDashboardPatients,
  hasRecord,
  inView,
  needsTriage,
  visibleWorklist,
  WORKLIST_SORTS,
  type WorklistSort,
  type WorklistTab,
} from './worklistRules';

/**
 * "of" is the result of the hook as the dashboard called it, not a second call. List, dialogs and
 * retry buttons thus share the same rows and the same reload.
 */
interface NurseWorklistProps {
  of: ReturnType<typeof useShiftWorklist>;
  tasks: readonly ClinicalTask[];
  /** Her doses and tasks are there, or have been awaited long enough. */
  isWorkThere: boolean;
  /** A task is open beside it: what is due now keeps its room. */
  isNarrow: boolean;
  onOpen: (row: NurseRow) => void;
  onDo: (work: Work, row: NurseRow) => void;
  onMedicines: (row: NurseRow) => void;
  actions: (row: NurseRow) => readonly (RowAction | false)[];
  onTask: (task: ClinicalTask) => void;
}

/**
 * The work is added when the rows are shown and is not part of the loaded row, since it also
 * depends on the tasks and on the present minute.
 */
interface RowWithWork extends NurseRow {
  work: PatientWork;
}

/**
 * Told when such a row is clicked. It has no patient to open, so it also gets no menu and no "Rx".
 */
const NO_RECORD = 'No record is linked to this bed yet. The ward clerk or the front desk can do that.';

/** For whoever is new, or came without a shift. */
const WHERE_TO_LOOK = 'Beds are given to nurses in “Ward Staffing”. Everybody else is found in “Patients”.';

/**
 * The order here is the order on the screen. The list also gives typeName its words, so an entry
 * taken out would lose its name in the bed column too.
 */
const TABS: readonly [WorklistTab, string][] = [
  ['All', 'All'],
  ['IPD', 'IPD'],
  ['OPD', 'OPD'],
  ['ED', 'ED'],
  ['NO_VISIT', 'No visit'],
  ['discharge', 'Discharge'],
  ['pending-labs', 'Pending labs'],
  ['deceased', 'Deceased'],
];

/** What decides about them comes after the patients: tabs that came with it would push their neighbours under the pointer. */
const KNOWN_LATE: readonly WorklistTab[] = ['discharge', 'pending-labs'];

const typeName = (type: string) => TABS.find(([value]) => value === type)?.[1] ?? '—';

/**
 * Builds the columns from these four values alone, so that the list can keep them until one of the
 * four changes.
 */
const columnsOf = (
  onDo: NurseWorklistProps['onDo'],
  isRosterKnown: boolean,
  isLoading: boolean,
  isMixed: boolean,
): Column<RowWithWork>[] => [
  {
    id: 'bed',
    title: 'Bed',
    value: row => row.bedNumber || row.ward,
    cell: row => {
      // Without a bed the ward moves up to the first line, and without a ward the type does. In a
      // mixed list bed "4" has its ward beneath it, and a patient with a ward but no bed has the
      // type there, such as "IPD". Where only the type is known nothing is repeated below. A text
      // in away goes before all of this, also in a list of one ward.
      const { bedNumber, ward, away, type } = row;
      const place = bedNumber || <span className="ns-quiet">{ward || typeName(type)}</span>;
      // Each ward may have a bed 4.
      const under = away || (isMixed && (bedNumber ? ward : ward && typeName(type)));
      return under ? <TwoLines under={<span className="ns-away">{under}</span>}>{place}</TwoLines> : place;
    },
  },
  { id: 'patient', title: 'Patient', value: row => row.name, cell: row => <PatientOfRow row={row} /> },
  { id: 'vitals', title: 'Vitals', cell: row => <VitalsOfRow row={row} /> },
  { id: 'allergies', title: 'Allergies', cell: row => <AllergiesOfRow row={row} /> },
  {
    id: 'due',
    title: 'Due now',
    align: 'left',
    // Work that is due at once counts as 0, which is before any real time in milliseconds. Without
    // due work the value is undefined, not 0, or patients with nothing to do would rank with the
    // most urgent.
    value: ({ work: { due } }) => (due?.isAtOnce ? 0 : due?.at),
    // isHers has three answers: true with a bed of this shift, false where the roster is known and
    // the row has no such bed, and undefined while the roster is not known.
    cell: row => (
      <DueOfRow
        work={row.work}
        waiting={row.waitingDoses}
        isHers={row.shiftBed !== undefined || (isRosterKnown ? false : undefined)}
        isLoading={isLoading}
        onDo={work => onDo(work, row)}
      />
    ),
  },
  {
    id: 'next',
    title: 'Next',
    cell: row => (
      <div className="ns-next">
        <NextOfRow row={row} work={row.work} />
      </div>
    ),
  },
];

/**
 * workTimeText takes a whole piece of work, so a task of the ward is dressed up as one with an
 * empty "what"; only its time is wanted. The attribute gets undefined instead of false because
 * React would write data-late="false", and a selector for [data-late] would still match.
 */
function WardTaskTime({ task }: { task: ClinicalTask }) {
  const at = dueAtOf(task);
  const isLate = isLateTask(task);
  return (
    <span data-late={isLate || undefined}>
      {at === undefined ? 'No time set' : workTimeText({ kind: 'care', what: '', at, isLate })}
    </span>
  );
}

/** One row a patient, bed first, with what each of them waits for. */
export function NurseWorklist(props: NurseWorklistProps) {
  const { of, tasks, isWorkThere, isNarrow, onOpen, onDo, onMedicines, actions, onTask } = props;
  // Tab and order go through useKept under a key of their own. The search is plain state and
  // starts empty whenever the list is mounted, so a forgotten word cannot hide patients later.
  const [tab, setTab] = useKept<WorklistTab>('nursing.worklist.tab', 'All');
  const [sort, setSort] = useKept<WorklistSort>('nursing.worklist.sort', 'Bed');
  const [search, setSearch] = useState('');
  const { rows, only, mine } = of;
  const inThisView = useMemo(() => inView(rows, only), [rows, only]);
  // Counted before tab and search are applied: typing a name changes the rows but not the numbers
  // on the tabs.
  const counts = useMemo(() => countDashboardPatients(inThisView), [inThisView]);
  const byPatient = useMemo(() => tasksByPatient(tasks), [tasks]);
  // Taken as a number because it stands among the dependencies below. Two Date objects for the
  // same minute would count as different, two equal numbers do not.
  const now = useMinute().getTime();
  // Until the work is there, and for those who have died, a row gets { more: 0 }, which names
  // nothing due. A row without a record looks up no tasks: its key could be the one under which
  // the tasks of the ward are grouped, and they would appear as that bed's own. What its shift bed
  // brings along is still worked out.
  const shown = useMemo(
    () =>
      visibleWorklist(inThisView, { only, tab, search, sort }).map(row => ({
        ...row,
        // Under no patient's key stand the tasks of the ward.
        // A task alone would give way to the doses as these come, under the pointer.
        work:
          row.isDeceased || !isWorkThere
            ? { more: 0 }
            : patientWork(row.shiftBed, (hasRecord(row) && byPatient.get(keyOfRow(row))) || [], now),
      })),
    [inThisView, only, tab, search, sort, byPatient, isWorkThere, now],
  );
  const isRosterKnown = mine.data?.roster != null;
  const isLoading = mine.loading || !isWorkThere;
  // Asks for a set that is there and empty. While the ids are not loaded the size is undefined,
  // which is not 0, so nobody is told too early that she has no patients.
  const hasNobody = hasWards() && mine.data?.ids?.size === 0;
  // Counts the different wards by name and leaves empty names out: "Medical Ward" twice and one
  // row without a ward make 1, so the list is not mixed. It looks at the whole view, so a search
  // does not make the ward names come and go.
  const isMixed = new Set(inThisView.map(row => row.ward).filter(Boolean)).size > 1;
  // The columns are taken out by id, so renaming "allergies" or "next" in columnsOf would leave
  // them in the narrow list.
  const columns = useMemo(
    () =>
      columnsOf(onDo, isRosterKnown, isLoading, isMixed).filter(
        ({ id }) => !isNarrow || !['allergies', 'next'].includes(id),
      ),
    [onDo, isRosterKnown, isLoading, isMixed, isNarrow],
  );
  // An empty type has no tab, with two exceptions. The chosen tab stays even when its last patient
  // leaves, or the list would be filtered by a tab that nobody can see. The two that are known
  // late are there as soon as there are any rows at all, with or without a number.
  const tabs = TABS.filter(
    ([value]) =>
      value === 'All' ||
      value === tab ||
      counts[value] > 0 ||
      (inThisView.length > 0 && KNOWN_LATE.includes(value)),
  );
  // Undefined means that no number is shown. A count of 3 is shown even before counting is
  // complete, but 0 only once isCounted holds. If the hospital's list failed, the two late tabs
  // show no number at all, not even one that was counted from the rows that are there.
  const countOf = (value: WorklistTab) =>
    of.hospitalFailed && KNOWN_LATE.includes(value)
      ? undefined
      : counts[value] || (of.isCounted ? 0 : undefined);
  // The same sentence has two places. As long as there is no data it is a small line beside the
  // scope switch, where it moves nothing; once there is data it becomes the notice above the
  // patients. If there is none, the worklist's own notice takes that place.
  const told = of.isWaiting ? null : myPatientsNotice(mine.data);
  const isResolving = told !== null && !mine.data;
  const notice = (isResolving ? null : told) ?? of.notice;
  // Only who is simply off duty has nothing to see to.
  const isOffDuty =
    hasNobody && isRosterKnown && mine.data?.careTeam != null && !mine.data.shift?.awaitingBeds;
  // Only the two late tabs depend on the hospital's list, so its failure leaves the others alone.
  // With no rows to show, the error takes the place of the table. With some, the table stays and a
  // sentence beneath it says that others may be missing.
  const areSomeMissing = of.hospitalFailed && KNOWN_LATE.includes(tab);
  const isUnknown = areSomeMissing && shown.length === 0;
  // Taken from all the tasks and not from the rows shown, so neither tab nor search hides what the
  // ward as a whole still has to do.
  const ofWard = tasks.filter(task => !patientIdOf(task) && !hasEnded(task));

  return (
    <div className="ns-patients">
      <PageCard flush>
        <Toolbar
          right={
            <>
              <SearchBox value={search} onChange={setSearch} placeholder="Search patients" width={170} />
              <Select
                aria-label="Order"
                w={150}
                allowDeselect={false}
                data={WORKLIST_SORTS}
                value={sort}
                onChange={next => setSort((next as WorklistSort) ?? 'Bed')}
              />
              <CountingBasisSelect />
            </>
          }
        >
          {/* Both come bit by bit: on one line, the types would end up below the views. */}
          <Group gap="sm" mih={36} w="100%" wrap="nowrap">
            <NurseScopeSwitch count={counts.All} />
            {/* Between the tools and the patients it would push them down, and up again as soon as it is known. */}
            {isResolving && (
              <Text role="status" size="xs" c="dimmed" truncate title={told}>
                {told}
              </Text>
            )}
          </Group>
          <ViewTabs
            label="Type"
            value={tab}
            onChange={setTab}
            options={tabs.map(([value, label]) => ({
              value,
              label,
              count: value === 'All' ? null : countOf(value),
            }))}
          />
        </Toolbar>
        <NoticeRoom name="my patients" awaited={mine.loading}>
          {notice && !of.failure && (
            <Alert role="status" color={isOffDuty ? 'info' : 'warning'} m="sm" p="xs">
              {notice}
            </Alert>
          )}
        </NoticeRoom>
        <Oldness from={mine} />
        {of.failure || isUnknown ? (
          <LoadFailed
            error={of.failure ?? of.hospitalError}
            what="The patient list could not be loaded."
            onRetry={of.reload}
          />
        ) : of.isWaiting && shown.length === 0 ? (
          <SkeletonRows rows={6} />
        ) : (
          <DataTable
            label="My patients"
            rows={shown}
            columns={columns}
            rowKey={row => keyOfRow(row) || `bed ${row.shiftBed?.id ?? row.name}`}
            people
            growing={of.isGrowing}
            critical={row => row.acuity === 'Critical' || needsTriage(row)}
            onOpen={row => (hasRecord(row) ? onOpen(row) : Toast.info(NO_RECORD))}
            openLabel=""
            next={row =>
              row.isDeceased || !hasRecord(row)
                ? undefined
                : { label: 'Rx', hint: 'Medicines', onClick: () => onMedicines(row) }
            }
            actions={row => (hasRecord(row) ? actions(row) : [])}
            filtered={search !== '' || tab !== 'All'}
            onClearFilters={() => {
              // Both have to go, since either of them alone makes the list count as filtered. The
              // order stays, as it hides nobody.
              setSearch('');
              setTab('All');
            }}
            empty={
              <EmptyState
                title="No patients in this view"
                description={hasNobody ? WHERE_TO_LOOK : undefined}
                size="small"
              />
            }
          />
        )}
        {areSomeMissing && !isUnknown && !of.failure && (
          <LoadFailed
            error={of.hospitalError}
            what="The list could not be fully loaded, so some may be missing."
            onRetry={of.reload}
          />
        )}
        {/* Below the patients: what stands there before them would be pushed away. */}
        {(!of.isWaiting || shown.length > 0) &&
          ofWard.map(task => (
            <div key={idOf(task)} className="ns-ward">
              <span>Ward</span>
              <TwoLines under={<WardTaskTime task={task} />}>{taskTitle(task)}</TwoLines>
              <Button size="compact-sm" variant="default" onClick={() => onTask(task)}>
                Open
              </Button>
            </div>
          ))}
      </PageCard>
    </div>
  );
}
