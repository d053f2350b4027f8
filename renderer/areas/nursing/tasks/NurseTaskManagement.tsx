/*
 * Builds the nurse's task screen with its sections for tasks, beds and handovers. The active shift
 * from `useMyPatients` feeds the bed panel, the progress card and the handover, while
 * `useNurseTasks` supplies the list. A smart action goes from a card or the open task to
 * `TaskList`, which adds what has to follow, and on to `doSmart`, which navigates or opens the
 * vitals dialog. After vitals are saved or a handover is done, the data is loaded again, since
 * beds and scores rest on it.
 */
import { Button, Group, Select } from '@mantine/core';
import { IconArrowsExchange } from '@tabler/icons-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { type ClinicalTask, patientIdOf } from '#areas/tasks/services/clinicalTask';
import { TaskDetailDrawer } from '#areas/tasks/shared/TaskDetailDrawer';
import { taskSeenState } from '#areas/tasks/shared/taskSeenState';
import { TASK_TYPES } from '#areas/tasks/vocabulary';
import { scoreText, scoreTime } from '#core/clinical/earlyWarning';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { BoardChips } from '#ui/board/Board';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useMinute } from '#ui/data/useMinute';
import type { Fact } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Rows } from '#ui/page/Rows';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { HandoverDialog } from '../handover/HandoverDialog';
import { HandoverHistory } from '../handover/HandoverHistory';
import { HandoverInbox } from '../handover/HandoverInbox';
import { useHandover } from '../handover/useHandover';
import type { ShiftBed } from '../services/activeShift';
import { useMyPatients } from '../shared/useMyPatients';
import { shiftLine } from '../shift/shiftTexts';
import { NurseTaskCard } from './NurseTaskCard';
import { NURSE_TASK_ACTIONS, summarizeTasks, taskSmartAction } from './nurseTasks';
import { waitingInRound } from './rounds';
import { ShiftBedsPanel } from './ShiftBedsPanel';
import { ShiftProgressCard } from './ShiftProgressCard';
import {
  categoriesOf,
  EVERYTHING,
  filterTasks,
  PRIORITY_FILTERS,
  STATUS_FILTERS,
  type TaskFilter,
  taskSections,
  wardOfTask,
} from './taskListRules';
import { useAttendingDoctors } from './useAttendingDoctors';
import { useNurseTasks } from './useNurseTasks';
import '#areas/tasks/shared/task-row.css';
import './nurse-tasks.css';

type Section = 'tasks' | 'beds' | 'handovers';

/** The work of a shift: tasks, beds, and passing them on. */
export function NurseTaskManagement({ user, onNavigate }: ScreenProps) {
  const [section, setSection] = useKept<Section>('nursing.tasks.section', 'tasks');
  const mine = useMyPatients(user);
  const shift = mine.data?.active;
  // Undefined until there is a list. The handover below gets it as it is, and so can tell "not
  // loaded yet" from "no tasks"; the rest of the screen works with an empty list instead.
  const { loaded, tasks: known, changed } = useNurseTasks(user, mine.data);
  const tasks = known ?? [];
  // Not in the list of tasks, which begins anew with each shift: what is being typed stays.
  const [measured, setMeasured] = useState<{ patient: Fields; then?: () => void }>();
  const handover = useHandover(user, shift, known);
  // Runs once when the screen appears, not at each change of section.
  useEffect(() => taskSeenState.markTasksScreenOpened(), []);

  // The target gets the same id under both names, `_id` and `id`.
  const openPatient = (patientId: string, name: string) =>
    onNavigate('patientDetails', { _id: patientId, id: patientId, name });
  // Carries out the step that a task leads to. The kinds "complete" and "drawer" do nothing here,
  // and neither the card nor the drawer offers a smart button for them. `then` is kept for vitals
  // alone: the other kinds leave for another screen, and it is never called.
  const doSmart = (task: ClinicalTask, then: () => void) => {
    const patientId = patientIdOf(task);
    const name = asText(task.patientName);
    const { kind } = taskSmartAction(task);
    // A task without a patient opens the medicines with null instead of an empty id.
    if (kind === 'mar') onNavigate('medications', patientId ? { patientId } : null);
    else if (kind === 'vitals')
      setMeasured({ patient: { _id: patientId, name, mrn: task.patientMrn }, then });
    else if (kind === 'patient') openPatient(patientId, name);
    else if (kind === 'schedule') onNavigate('myShifts');
  };
  // Stays undefined without a shift, so that the tab has no count to show rather than a 0.
  const beds = shift?.beds.length;
  // Stands in one of two places. With tasks it goes into the list, beside the tiles; without any,
  // `Loaded` shows its empty text instead of the list, so the card is put above it and is not
  // lost.
  const progress = <ShiftProgressCard tasks={tasks} shift={shift} reload={loaded} />;
  // In the beds section, a shift whose beds failed to load does not count as empty. Otherwise the
  // nurse would read that she has no beds, when in truth nobody knows, and would not be told to
  // ask the charge nurse.
  return (
    <>
      <PageHeader title="Tasks" detail={shift?.isActive && `${shift.wardName} · ${shiftLine(shift)}`}>
        <ViewTabs
          label="Tasks, beds and handovers"
          value={section}
          onChange={setSection}
          options={[
            { value: 'tasks', label: 'Tasks' },
            { value: 'beds', label: 'Beds', count: beds },
            { value: 'handovers', label: 'Handovers' },
          ]}
        />
        <Button
          variant="default"
          leftSection={<IconArrowsExchange size={16} />}
          disabled={!handover.begin}
          onClick={handover.begin}
        >
          {handover.label}
        </Button>
      </PageHeader>
      {section === 'tasks' && (
        <>
          {tasks.length === 0 && progress}
          <Loaded
            from={loaded}
            failed="Your tasks could not be loaded."
            isEmpty={() => tasks.length === 0}
            empty="No tasks in this shift"
          >
            {() => (
              <TaskList
                tasks={tasks}
                progress={progress}
                beds={shift?.beds ?? []}
                onSmart={doSmart}
                onChanged={changed}
                onPatient={openPatient}
              />
            )}
          </Loaded>
        </>
      )}
      {section === 'beds' && (
        <Loaded
          from={mine}
          failed="The beds of your shift could not be loaded."
          isEmpty={({ active }) => !active?.failed && (active?.beds.length ?? 0) === 0}
          empty={shift?.context.displayText || 'No Active Shift'}
        >
          {({ active }) =>
            active?.failed ? (
              <PageCard>
                The beds of your shift could not be loaded. Ask the charge nurse which are yours.
              </PageCard>
            ) : (
              active && (
                <ShiftBedsPanel
                  shift={active}
                  reload={mine}
                  onMedicines={bed => onNavigate('medications', { patientId: bed.patientId })}
                  onOpen={bed => openPatient(bed.patientId, bed.patientName)}
                  onVitals={bed =>
                    setMeasured({ patient: { ...bed.patient, _id: bed.patientId, name: bed.patientName } })
                  }
                />
              )
            )
          }
        </Loaded>
      )}
      {section === 'handovers' && (
        <>
          <HandoverInbox user={user} beds={shift?.beds} />
          <HandoverHistory user={user} />
        </>
      )}
      {measured && (
        <AddVitalsModal
          patient={measured.patient}
          onClose={() => setMeasured(undefined)}
          onSaved={() => {
            // The beds carry the vitals and the score, so they are loaded again. This is not
            // waited for: the follow-up on the next line comes at once.
            void mine.reload();
            // Set only when the dialog was opened from a task; from the bed panel there is nothing
            // to go back to.
            measured.then?.();
          }}
        />
      )}
      {handover.open && (
        <HandoverDialog
          user={user}
          {...handover.open}
          onClose={handover.end}
          onDone={() => {
            // Closes first, then loads beds and tasks in the background, as both may have changed
            // hands.
            handover.end();
            void mine.reload();
            void loaded.reload();
          }}
        />
      )}
    </>
  );
}

/** How the patient of a task is, as the board of her shift has it. */
function patientFacts(beds: readonly ShiftBed[], task: ClinicalTask, doctor: string | undefined): Fact[] {
  // The check for an empty id matters: a task without a patient would otherwise match the first
  // bed without one, and show its facts.
  const bed = beds.find(each => each.patientId !== '' && each.patientId === patientIdOf(task));
  const measured = asText(bed?.vitals?.recordedAt);
  // A patient who is in none of her beds gets no facts of this kind, and only the doctor remains.
  // A bed without a reading says "None" for the vitals.
  const ofBed: Fact[] = bed
    ? [
        ['Condition', <ConditionTag key="condition" of={bed} />],
        ['Diagnosis', asText(bed.patient?.diagnosis)],
        ['NEWS2 Score', bed.news2 && `${scoreText(bed.news2)}${scoreTime(bed.news2)}`],
        ['Latest Vitals', measured ? formatDateTime(measured) : 'None'],
      ]
    : [];
  return [...ofBed, ['Assigned Doctor', doctor]];
}

interface TaskListProps {
  tasks: readonly ClinicalTask[];
  progress: ReactNode;
  /**
   * Used three times: for the scores on the cards, the facts of the open task, and the doses still
   * waiting in a round.
   */
  beds: readonly ShiftBed[];
  /** `then` is called once what it led to is done. */
  onSmart: (task: ClinicalTask, then: () => void) => void;
  /**
   * Called from the cards as well as from the open task.
   */
  onChanged: (task: ClinicalTask) => void;
  onPatient: (patientId: string, name: string) => void;
}

/**
 * `onSmart` is left in `props` on purpose, because the function of that name below wraps it.
 */
function TaskList({ tasks, progress, beds, onChanged, onPatient, ...props }: TaskListProps) {
  const [filter, setFilter] = useKept<TaskFilter>('nursing.tasks.filter', EVERYTHING);
  const doctors = useAttendingDoctors(tasks);
  // Scores by patient id. A patient outside her beds yields undefined, and the card leaves the
  // score out.
  const news2 = Object.fromEntries(beds.map(bed => [bed.patientId, bed.news2]));
  // What is due becomes late while she looks at it.
  const now = useMinute().getTime();
  // Counted over all tasks, not over the shown ones: the numbers on the tiles stay put while a
  // filter narrows the list.
  const sums = summarizeTasks(tasks, now);
  // `now` is a number and compares by value, so the work is done again only when the tasks, the
  // filter or the time change.
  const shown = useMemo(() => filterTasks(tasks, filter, now), [tasks, filter, now]);
  // Built from what passed the filter. If no section is left, the text at the end of the list says
  // that nothing matches.
  const sections = useMemo(() => taskSections(shown, now), [shown, now]);
  const panel = useSidePanel({ rows: shown, filters: filter });
  // The readings are there: what remains of the task is to say so.
  const onSmart = (task: ClinicalTask) => props.onSmart(task, () => panel.show(task));
  // Changes one part and leaves the others, as the search box and the selects need it. The tiles
  // below replace the whole filter instead.
  const change = (part: Partial<TaskFilter>) => setFilter(before => ({ ...before, ...part }));
  // Taken from all tasks, so that choosing one ward does not remove the others from the select.
  // With fewer than two there is no select, and the cards do not name the ward.
  const wards = [...new Set(tasks.map(wardOfTask).filter(Boolean))];
  // Compared by content, because each change makes a new object. The spreads keep the order of the
  // keys as in `EVERYTHING`; in another order, equal filters would differ as text and "Clear"
  // would stay visible.
  const isFiltered = JSON.stringify(filter) !== JSON.stringify(EVERYTHING);
  /** A tile that is pressed again gives its filter up. */
  const tile = (label: string, value: number, own: Partial<TaskFilter>, color?: string) => {
    // Looks only at the tile's own fields. With the status "overdue" and a name in the search box,
    // "Overdue" still counts as pressed, and pressing it again clears the search too.
    const pressed = Object.entries(own).every(([name, each]) => filter[name as keyof TaskFilter] === each);
    return {
      label,
      value,
      color: value > 0 ? color : undefined,
      pressed,
      // Starts from `EVERYTHING`, not from the present filter. The tile counts all tasks, so a
      // ward or a search left over would make the list shorter than the number just pressed.
      onClick: () => setFilter(pressed ? EVERYTHING : { ...EVERYTHING, ...own }),
    };
  };
  // "Assigned Today" clears the filter and "Upcoming" is only a number; the other tiles filter.
  // The open task is keyed by its id, so that moving to another one starts a new drawer and
  // nothing entered for the first is carried over.
  return (
    <>
      <div className="nt-top">
        <StatTiles
          flat
          tiles={[
            { label: 'Assigned Today', value: sums.assigned, onClick: () => setFilter(EVERYTHING) },
            {
              ...tile('Critical', sums.critical, { priority: 'high' }),
              // As their badges call them.
              value: (
                <>
                  {sums.critical} <small className="nt-of">high or urgent</small>
                </>
              ),
            },
            tile('Overdue', sums.overdue, { status: 'overdue' }, 'critical'),
            { label: 'Upcoming', value: sums.upcoming },
            tile('Medication', sums.medication, { category: 'medication' }),
            tile('Completed', sums.completed, { status: 'completed' }),
          ]}
        />
        {progress}
      </div>
      {/* Above both: a task that opens moves none of the rows. */}
      <div className="nt-filters">
        <BoardChips
          label="Kind of task"
          filter={filter.category}
          onFilter={category => change({ category: category || 'All' })}
          options={[
            { value: 'All', label: 'All' },
            ...[...categoriesOf(tasks)].map(([value, count]) => ({
              value,
              label: TASK_TYPES.label(value),
              count,
            })),
          ]}
        />
        <Group gap="xs" wrap="nowrap">
          <SearchBox
            value={filter.search}
            onChange={search => change({ search })}
            placeholder="Search by Patient..."
            width={180}
          />
          {wards.length > 1 && (
            <Select
              aria-label="Ward"
              w={150}
              allowDeselect={false}
              data={[{ value: 'All', label: 'All Wards' }, ...wards]}
              value={filter.ward}
              onChange={ward => change({ ward: ward ?? 'All' })}
            />
          )}
          <Select
            aria-label="Status"
            w={170}
            allowDeselect={false}
            data={STATUS_FILTERS}
            value={filter.status}
            onChange={status => change({ status: status ?? 'All' })}
          />
          <Select
            aria-label="Priority"
            w={135}
            allowDeselect={false}
            data={PRIORITY_FILTERS}
            value={filter.priority}
            onChange={priority => change({ priority: priority ?? 'All' })}
          />
          {/* Its place is kept: the fields beside it stay under the pointer. */}
          <Button
            variant="subtle"
            onClick={() => setFilter(EVERYTHING)}
            style={{ visibility: isFiltered ? 'visible' : 'hidden' }}
          >
            Clear
          </Button>
        </Group>
      </div>
      <WithSidePanel
        panel={
          panel.open && (
            <TaskDetailDrawer
              key={idOf(panel.open)}
              taskId={idOf(panel.open)}
              known={panel.open}
              actions={NURSE_TASK_ACTIONS}
              targets={['patientDetails']}
              about={task => patientFacts(beds, task, doctors[patientIdOf(task)])}
              extraActions={task => {
                // The open task already has its own steps, so the kinds "complete" and "drawer"
                // add no button. For any other kind the smart step stands there as the primary
                // one, and runs through the same `onSmart` as on the card.
                const { kind, label } = taskSmartAction(task);
                return kind === 'complete' || kind === 'drawer'
                  ? []
                  : [{ key: kind, label, variant: 'primary', onClick: onSmart }];
              }}
              onNavigate={(_, { patientId, patientName }) => onPatient(patientId, patientName)}
              onChanged={onChanged}
              onClose={panel.close}
            />
          )
        }
      >
        <PageCard flush>
          {sections.map(({ id, title, tasks: own }) => (
            <section key={id} className="tk-group" aria-label={title}>
              <h3>
                {title} <span>{own.length}</span>
              </h3>
              <Rows label={title} rows={own} pageSize={20}>
                {task => (
                  <NurseTaskCard
                    key={idOf(task)}
                    task={task}
                    news2={news2[patientIdOf(task)]}
                    doctor={doctors[patientIdOf(task)]}
                    hideWard={wards.length < 2}
                    waiting={waitingInRound(task, beds)}
                    open={idOf(task) === idOf(panel.open)}
                    onOpen={panel.show}
                    onSmart={onSmart}
                    onChanged={onChanged}
                  />
                )}
              </Rows>
            </section>
          ))}
          {sections.length === 0 && <p className="tk-none">No task matches these filters.</p>}
        </PageCard>
      </WithSidePanel>
    </>
  );
}
