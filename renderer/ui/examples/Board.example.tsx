/*
 * Shows the board parts at work on sample data: one board of tasks with a side panel, and one of
 * patients. In the task board the priority vocabulary, the sample tasks and the status actions
 * stand outside the component, and a single row renderer serves all three sections. A click on a
 * row puts its task into the panel state; that state both marks the row as open and fills the
 * panel beside the board. The patient board keeps only the chosen chip and draws its rows from the
 * shared sample patients.
 */
import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { Board, BoardChips, BoardRow, BoardSection, BoardTiles } from '#ui/board/Board';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { FactList } from '#ui/page/FactList';
import { PageHeader } from '#ui/page/PageHeader';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Timeline } from '#ui/page/Timeline';
import { samplePatients } from './samplePatients';

/**
 * The keys are the words a task carries in its priority field; the row looks up both its badge and
 * its colour here, so a new level needs an entry before a task uses it.
 */
const priority = vocabulary({
  urgent: ['Urgent'],
  high: ['High', 'warning'],
  medium: ['Med', 'violet'],
});

/**
 * Due is finished text such as '3h overdue', not a time, so it can be shown but not sorted or
 * compared. An empty assignee means nobody has the task.
 */
interface Task {
  id: string;
  title: string;
  patient: string;
  assignee: string;
  due: string;
  priority: string;
}

/**
 * All six arguments are strings, so the compiler doesn't notice two that are swapped; the last
 * one, level, ends up as priority.
 */
const task = (id: string, title: string, patient: string, assignee: string, due: string, level: string) => ({
  id,
  title,
  patient,
  assignee,
  due,
  priority: level,
});

/**
 * Ids must differ across both lists, not just within one, because the open row is found by id
 * alone in whichever section it stands.
 */
const LATE: Task[] = [
  task('1', 'Repeat potassium, last 6.8 mmol/L', 'Peter Kaupa', 'Ruth Kapi', '3h overdue', 'urgent'),
  task('2', 'Change chest drain bottle', 'Elizabeth Tuilagi-Namaliu', 'Ruth Kapi', '2h overdue', 'urgent'),
  task('3', 'Identify patient, ask police and family', 'Unknown male', 'Ruth Kapi', '2h overdue', 'high'),
];
/**
 * With its empty assignee this task's row reads 'Rose Kila · Unassigned'.
 */
const OPEN: Task[] = [task('11', 'Collect blood from the bank', 'Rose Kila', '', 'in 1h', 'medium')];

/**
 * The first call carries only the type; the function it returns takes the actions one by one, so
 * Task is written once for both.
 */
const taskAction = statusActionOf<Task>();
const actions = [
  taskAction({ label: 'Start', tone: 'main', warn: false, send: async () => {} }),
  taskAction({
    label: 'Reassign',
    warn: false,
    ask: { to: { kind: 'person', label: 'Reassign to' } },
    // Resolves at once and changes nothing, so the task lists stay as they are after either
    // action.
    send: async () => {},
  }),
];

/** Sections of tasks; the open one stands beside them, and the board stays in use. */
export function BoardExample() {
  // Starts as '', which is none of the tiles' filter words; the tile 'Done today' has no such word
  // at all.
  const [filter, setFilter] = useState('');
  const panel = useSidePanel<Task>();
  // Handed to each section as its child function. It reads panel from the component, so it has to
  // stay inside it: a click stores the whole task, and the id comparison then marks that row as
  // open.
  const row = (each: Task) => (
    <BoardRow
      key={each.id}
      before={<Checkbox size="xs" aria-label={`Select ${each.title}`} />}
      title={each.title}
      detail={`${each.patient} · ${each.assignee || 'Unassigned'}`}
      aside={each.due}
      chips={<priority.Badge of={each.priority} />}
      color={priority.color(each.priority)}
      onOpen={() => panel.show(each)}
      open={panel.open?.id === each.id}
    />
  );
  // The panel is keyed by the task's id, so going from one task to another mounts a new one and
  // nothing typed or half done for the first task carries over. While no task is open the panel
  // prop holds the empty value of panel.open.
  return (
    <div style={{ padding: 20 }}>
      <PageHeader title="Task Management" />
      <BoardTiles
        filter={filter}
        onFilter={setFilter}
        tiles={[
          { label: 'Overdue', value: 23, color: 'critical', filter: 'late' },
          { label: 'Unassigned', value: 1, color: 'warning', filter: 'nobody' },
          { label: 'On hold', value: 0, color: 'warning', filter: 'hold' },
          { label: 'Done today', value: 41 },
        ]}
      />
      <WithSidePanel
        panel={
          panel.open && (
            <SidePanel
              key={panel.open.id}
              title={panel.open.title}
              sub={`${panel.open.patient} · MRN000117`}
              onClose={panel.close}
            >
              <FactList
                facts={[
                  ['Due', panel.open.due],
                  ['Assigned to', panel.open.assignee],
                ]}
              />
              <StatusActions of={panel.open} actions={actions} about={panel.open.patient} />
              <div>
                <h3>History</h3>
                <Timeline
                  events={[
                    { title: 'Created', at: '2026-12-30T06:20' },
                    {
                      title: 'Rescheduled',
                      at: '2026-12-30T06:45',
                      who: 'Dr Henry Vagi',
                      detail: 'new due 07:20',
                      note: 'The first sample was haemolysed.',
                    },
                  ]}
                />
              </div>
            </SidePanel>
          )
        }
      >
        <Board>
          <BoardSection title="Overdue" color="critical" rows={LATE} total={23} empty="Nothing is overdue.">
            {row}
          </BoardSection>
          <BoardSection title="Unassigned" color="warning" rows={OPEN} empty="Everything has somebody.">
            {row}
          </BoardSection>
          <BoardSection title="On hold" rows={[]} empty="Nothing is on hold.">
            {row}
          </BoardSection>
        </Board>
      </WithSidePanel>
    </div>
  );
}

/** A department's board: patients with what matters about them. */
export function PatientBoardExample() {
  // Starts on the value of the last chip, the one with count 9; the word has to match an option's
  // value exactly.
  const [band, setBand] = useState('third');
  return (
    <div style={{ padding: 20 }}>
      <BoardChips
        label="Gestation"
        filter={band}
        onFilter={setBand}
        options={[
          { value: 'first', label: 'First trimester', count: 0 },
          { value: 'second', label: 'Second trimester', count: 12 },
          { value: 'third', label: 'Third trimester', count: 9 },
        ]}
      />
      <Board>
        <BoardSection
          title="High risk"
          color="critical"
          rows={samplePatients(3)}
          empty="Nobody is at high risk."
        >
          {patient => (
            <BoardRow
              key={patient.id}
              patient={patient}
              aside="34 w 2 d"
              chips={<Tag color="critical">Twins</Tag>}
              onOpen={() => {}}
            />
          )}
        </BoardSection>
      </Board>
    </div>
  );
}
