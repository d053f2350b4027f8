/*
 * Puts the screen of a nurse's shift together and decides where each click leads. The worklist
 * hook comes first: its roster data feeds the tasks, the medicine round and the handover, and its
 * rows fill the list. Actions on a row go one of three ways: to another page, into a dialog or,
 * for a task, into the panel beside the list. Whatever changes a patient through a dialog here
 * ends in a reload of the worklist, so the rows are never patched by hand.
 */
import { useState } from 'react';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { TriageAssessmentModal } from '#areas/emergency/shared/emergencyDialogs';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { TaskDetailDrawer } from '#areas/tasks/shared/TaskDetailDrawer';
import { idOf } from '#core/kit/answers';
import { useAllAwaited, useAllMixed } from '#ui/data/useAllThere';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { Toast } from '#ui/feedback/Toast';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import type { ScreenProps } from '#ui/shell/screen';
import type { RowAction } from '#ui/table/RowMenu';
import { HandoverInbox } from '../handover/HandoverInbox';
import { useHandover } from '../handover/useHandover';
import { useReadyRound } from '../medicines/useReadyRound';
import { NurseOverviewProvider } from '../overview/NurseOverviewProvider';
import { hasEnded, NURSE_TASK_ACTIONS } from '../tasks/nurseTasks';
import { useNurseTasks } from '../tasks/useNurseTasks';
import { tasksByPatient, type Work } from './dueWork';
import { NurseWorklist } from './NurseWorklist';
import { ShiftHeader } from './ShiftHeader';
import { TodayCards } from './TodayCards';
import { useShiftWorklist } from './useShiftWorklist';
import { keyOfRow, type NurseRow } from './worklistRow';
import { needsTriage } from './worklistRules';
import './nurse-shift.css';

/**
 * The dialogs are passed as functions that import them, so their code is not among the static
 * imports of the dashboard. Each module has a named export, which then() picks out.
 */
const HandoverDialog = lazyDialog(() => import('../handover/HandoverDialog').then(m => m.HandoverDialog));
const FlagForDoctorDialog = lazyDialog(() =>
  import('../shared/FlagForDoctorDialog').then(m => m.FlagForDoctorDialog),
);
const QuickView = lazyDialog(() => import('./QuickView').then(m => m.QuickView));

/** A nurse's shift: who is hers, what each of them waits for, and how far she is. */
export const NurseDashboard = (props: ScreenProps) => (
  <NurseOverviewProvider user={props.user} screen="dashboard">
    <Shift {...props} />
  </NurseOverviewProvider>
);

/**
 * One value says which dialog is open and for whom, so two of these four can never be open
 * together. The row is the one from the moment of the click; a reload of the list behind the
 * dialog does not exchange it.
 */
interface Open {
  dialog: 'vitals' | 'triage' | 'quick' | 'flag';
  row: NurseRow;
  /** What the readings were asked for. */
  task?: ClinicalTask;
}

/** As much of the record as the patient's page needs to begin. */
const patientOf = (row: NurseRow) => ({
  ...row.source,
  ...row.shiftBed?.patient,
  _id: row._id,
  id: row._id,
  patientId: row._id,
  name: row.name,
  mrn: row.mrn,
  type: row.type,
  ward: row.ward,
  bed: row.bedNumber,
});

/**
 * A component of its own, so that its hooks run below NurseOverviewProvider. Called in
 * NurseDashboard itself, they would run above it and could not reach what it provides.
 */
function Shift({ user, onNavigate }: ScreenProps) {
  const worklist = useShiftWorklist(user);
  const { mine } = worklist;
  // tasks can be undefined, which is not the same as none. The list and the quick view take it as
  // empty, but the header is given undefined when loading failed and no earlier data is there, so
  // that it does not count a failure as nothing to do.
  const { loaded, tasks, changed } = useNurseTasks(user, mine.data);
  const isWorkThere = useAllMixed(mine, loaded);
  // Needed for the cards at the bottom alone: they are mounted once the list has stopped waiting
  // and both this and isWorkThere hold.
  const areTasksThere = useAllAwaited(loaded);
  // While the list is waiting the hook gets undefined instead of beds, so it does not start on a
  // roster that is not settled yet.
  useReadyRound(worklist.isWaiting ? undefined : mine.data?.rosterBeds);
  // The drawer is keyed by the id of its task. Choosing another task while it is open mounts a new
  // drawer, and nothing entered for the first is carried over to the second.
  const panel = useSidePanel<ClinicalTask>();
  const [open, setOpen] = useState<Open>();
  const close = () => setOpen(undefined);
  // The dialog at the bottom appears as soon as handover.open has a value, and takes that value as
  // its props. It is separate from the open state below the list, so close() does not touch it.
  const handover = useHandover(user, mine.data?.active, tasks);

  // patientOf puts the bed's patient over the row's source, and the row's own id, name and number
  // over both. Whatever those two carry under the same names, the page opens for the person in the
  // row.
  const openPatient = (row: NurseRow) => onNavigate('patientDetails', patientOf(row));
  const openMedicines = (row: NurseRow) => onNavigate('medications', { patientId: row._id });
  // Readings take their task along, so that measured() can come back to it. Work of another kind
  // opens its task in the panel, and without a task nothing happens.
  const doWork = ({ kind, task }: Work, row: NurseRow) => {
    if (kind === 'medicines') openMedicines(row);
    else if (kind === 'vitals') setOpen({ dialog: 'vitals', row, task });
    else if (task) panel.show(task);
  };
  // An entry that does not apply is false and keeps its place, so whoever shows the menu has to
  // skip it. Somebody who has died keeps "View" and "Quick view", but gets neither "Record vitals"
  // nor "Flag for doctor". "Triage" also needs an emergency visit, because the dialog is given its
  // id.
  const actions = (row: NurseRow): (RowAction | false)[] => [
    { label: 'View', onClick: () => openPatient(row) },
    { label: 'Quick view', onClick: () => setOpen({ dialog: 'quick', row }) },
    !row.isDeceased && { label: 'Record vitals', onClick: () => setOpen({ dialog: 'vitals', row }) },
    needsTriage(row) &&
      row.emergencyVisitId !== '' && { label: 'Triage', onClick: () => setOpen({ dialog: 'triage', row }) },
    !row.isDeceased && { label: 'Flag for doctor', onClick: () => setOpen({ dialog: 'flag', row }) },
  ];
  // Runs after the readings are saved, with the row as it was when the dialog opened. needsTriage
  // therefore tells how things stood before the measuring, even if the reload has already changed
  // the list. Readings taken from the menu have no task, and then no panel opens.
  const measured = ({ row, task }: Open) => {
    void worklist.reload();
    // Whoever has been measured has been seen. It concerns the board only, so it may fail.
    if (needsTriage(row) && row.emergencyVisitId)
      void emergencyService.markSeen(row.emergencyVisitId).catch(() => {});
    // The readings are there: what remains of the task is to say so.
    if (task) panel.show(task);
  };
  // Grouped by the same key that the list uses, so both show the same tasks for a row. A patient
  // without tasks, or tasks not loaded yet, give an empty list.
  const openTasks = (row: NurseRow) =>
    (tasksByPatient(tasks ?? []).get(keyOfRow(row)) ?? []).filter(task => !hasEnded(task));

  return (
    <>
      <ShiftHeader
        mine={mine.data}
        tasks={loaded.error && !loaded.data ? undefined : tasks}
        handover={handover}
        onRound={() => onNavigate('medications')}
      />
      <HandoverInbox user={user} beds={mine.data?.active?.beds} />
      <WithSidePanel
        panel={
          panel.open && (
            <TaskDetailDrawer
              key={idOf(panel.open)}
              taskId={idOf(panel.open)}
              known={panel.open}
              actions={NURSE_TASK_ACTIONS}
              targets={['patientDetails']}
              onNavigate={(_, { patientId, patientName }) =>
                onNavigate('patientDetails', { _id: patientId, patientName })
              }
              onChanged={changed}
              onClose={panel.close}
            />
          )
        }
      >
        <NurseWorklist
          of={worklist}
          tasks={tasks ?? []}
          isWorkThere={isWorkThere}
          isNarrow={panel.open !== undefined}
          onOpen={openPatient}
          onDo={doWork}
          onMedicines={openMedicines}
          actions={actions}
          onTask={panel.show}
        />
      </WithSidePanel>
      {/* A browser asks a server only a few things at a time, and the ward's tasks push down what is below: they come first. */}
      {!worklist.isWaiting && isWorkThere && areTasksThere && <TodayCards user={user} />}
      {open?.dialog === 'vitals' && (
        <AddVitalsModal patient={patientOf(open.row)} onClose={close} onSaved={() => measured(open)} />
      )}
      {open?.dialog === 'triage' && (
        <TriageAssessmentModal
          patient={patientOf(open.row)}
          emergencyVisitId={open.row.emergencyVisitId}
          onClose={close}
          onSuccess={() => void worklist.reload()}
        />
      )}
      {open?.dialog === 'quick' && (
        <QuickView
          row={open.row}
          tasks={openTasks(open.row)}
          onClose={close}
          onOpen={() => openPatient(open.row)}
          onVitals={() => setOpen({ dialog: 'vitals', row: open.row })}
        />
      )}
      {open?.dialog === 'flag' && (
        <FlagForDoctorDialog
          patientId={open.row._id}
          patientName={open.row.name}
          patientMrn={open.row.mrn}
          encounterType={open.row.type}
          onSent={({ level, message }) => {
            if (level === 'success') Toast.success(message);
            // What reached nobody stays in the dialog.
            if (level === 'partial') Toast.warning(message, 10_000);
          }}
          onClose={close}
        />
      )}
      {handover.open && (
        <HandoverDialog
          user={user}
          {...handover.open}
          onClose={handover.end}
          onDone={() => {
            // The dialog is ended first and the reload is not waited for, so a slow answer cannot
            // hold it open. The list has to be read again because the beds may have changed hands.
            handover.end();
            void worklist.reload();
          }}
        />
      )}
    </>
  );
}
