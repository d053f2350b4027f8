/*
 * Draws the beds of one active shift as count tiles, a table and a card of shift facts. The column
 * list turns each bed into cells, and a separate list of steps decides from the bed's status which
 * change its row may offer. Those steps run through useStatusActions, whose one result supplies
 * the row actions, the error line and the dialog. Opening a patient, the medicines or the vitals
 * is handed to the parent through callbacks.
 */
import { Text } from '@mantine/core';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { bedStatusLabel, bedStatusOf } from '#areas/inpatient/vocabulary';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { tilesOfRow, urgentTilesOf, vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { gravityOf } from '#core/clinical/conditionWords';
import { scoreHelp, scoreSign, scoreTime } from '#core/clinical/earlyWarning';
import { counted } from '#core/display/counts';
import { asText, firstOf } from '#core/kit/answers';
import { formatTime, momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { PatientCell } from '#ui/people/PatientCell';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { ActiveShift, ShiftBed } from '../services/activeShift';
import { hasLateMedicine } from '../shift/dueWork';
import { handoverReminder, shiftHoursText, shiftName } from '../shift/shiftTexts';
import { TimedVitals, TwoLines } from '../shift/WorklistCells';
import { BED_STATES, bedStateOf, shiftBedStats } from './shiftBeds';
import '../shift/nurse-shift.css';
import './nurse-tasks.css';

interface ShiftBedsPanelProps {
  shift: ActiveShift;
  /**
   * The three callbacks are not reached from a bed whose patientId is an empty string: the row
   * press, the next button and the row actions each check it first.
   */
  onMedicines: (bed: ShiftBed) => void;
  onOpen: (bed: ShiftBed) => void;
  onVitals: (bed: ShiftBed) => void;
  reload: { reload: () => Promise<void> };
}

/**
 * Built once outside the component, so the table gets the same array on each render; a column can
 * therefore depend on nothing but the bed it is given.
 */
const columns: Column<ShiftBed>[] = [
  {
    id: 'bed',
    title: 'Bed',
    value: bed => bed.bedNumber || '—',
    cell: bed => {
      // The room can stand in any of three fields, and without one the second line is left out
      // instead of reading "Room" with nothing behind it.
      const room = asText(firstOf(bed.roomNumber, bed.room, bed.roomName));
      return <TwoLines under={room && `Room ${room}`}>{bed.bedNumber || '—'}</TwoLines>;
    },
  },
  {
    id: 'patient',
    title: 'Patient',
    value: bed => bed.patientName,
    // Three cases: a patient id or a name is enough for the patient cell; an occupied bed with
    // neither says that the patient is not linked, in yellow; what remains is an empty bed. The
    // notes stand under the name in dark grey so that they are not overlooked.
    cell: bed =>
      bed.patientId || bed.patientName ? (
        <PatientCell
          patient={{ ...bed.patient, patientName: bed.patientName }}
          under={
            asText(bed.patient?.patientNotes) && (
              // "Nothing by mouth" is no small print.
              <Text span inherit c="gray.9">
                {asText(bed.patient?.patientNotes)}
              </Text>
            )
          }
        />
      ) : (
        <Text size="sm" c={bedStateOf(bed) === 'occupied' ? 'yellow.8' : 'dimmed'}>
          {bedStateOf(bed) === 'occupied' ? 'Patient not linked' : 'Empty bed'}
        </Text>
      ),
  },
  {
    id: 'state',
    title: 'State',
    value: bed => bedStateOf(bed),
    cell: bed => {
      // BED_STATES is indexed by the state of bedStateOf, so a new state needs an entry there or
      // this destructuring throws.
      const [label, color] = BED_STATES[bedStateOf(bed)];
      // These two statuses keep their own wording, because the label of the broader state would
      // hide them; the colour still comes from the state. A bed in pending_discharge, for example,
      // shows the text of bedStatusLabel in its state's colour.
      const own = ['pending_discharge', 'no_bed'].includes(bedStatusOf(bed.status))
        ? bedStatusLabel(bed.status)
        : label;
      // Critical findings put the condition in place of the state tag. Pending laboratory work is
      // added beside either one, and only for an exact true, so a missing value shows nothing.
      return (
        <>
          {bed.criticalFindings?.length ? <ConditionTag of={bed} /> : <Tag color={color}>{own}</Tag>}{' '}
          {/* "Occupied" says nothing of somebody whom a doctor worries about. */}
          {bedStateOf(bed) === 'occupied' && gravityOf(bed.condition) && <ConditionTag of={bed} />}{' '}
          {bed.labPending === true && <Tag color="info">Labs pending</Tag>}
        </>
      );
    },
  },
  {
    id: 'vitals',
    title: 'Vitals',
    cell: bed => {
      const snapshot = vitalsSnapshotOf(bed.vitals);
      // A bed without a patient falls back to an empty object, so both fields become undefined
      // instead of the destructuring throwing.
      const { dateOfBirth, pregnancy } = bed.patient ?? {};
      const tiles = tilesOfRow(urgentTilesOf(snapshot, { dateOfBirth, pregnancy }), 2);
      // Without tiles the whole cell stays empty, the NEWS2 score included, since the score is
      // drawn only as an addition to the tiles.
      if (tiles.length === 0) return null;
      return (
        <TimedVitals
          tiles={tiles}
          snapshot={snapshot}
          also={
            bed.news2 && (
              <span title={scoreHelp(bed.news2)}>
                NEWS2 {scoreSign(bed.news2)}
                {scoreTime(bed.news2)}
              </span>
            )
          }
        />
      );
    },
  },
  {
    id: 'medicine',
    title: 'Next medicine',
    value: bed => bed.nextDoseAt,
    // React would write a false data attribute out as "false", which a plain [data-late] selector
    // still matches; undefined leaves the attribute off. A late STAT medicine with two doses due
    // reads: STAT tag, time, "· 2 due", ", late".
    cell: bed =>
      bed.nextDoseAt ? (
        <span className="nt-due" data-late={hasLateMedicine(bed) || undefined}>
          {bed.atOnce && <Tag color="critical">STAT</Tag>} {momentText(bed.nextDoseAt)}
          {bed.dosesDue > 0 && ` · ${bed.dosesDue} due`}
          {hasLateMedicine(bed) && ', late'}
        </span>
      ) : (
        '—'
      ),
  },
  {
    id: 'tasks',
    title: 'Tasks',
    value: bed => bed.openTasks,
    align: 'left',
    // Zero open tasks read "None", while the value above stays the number 0.
    cell: bed => (bed.openTasks > 0 ? `${bed.openTasks} pending` : 'None'),
  },
];

const step = statusActionOf<ShiftBed>();
const done = 'Bed status updated';
const failed = 'Failed to update bed status';

/**
 * True while cleaning is still to be confirmed, from the departure of the patient onwards; it does
 * not mean that the bed is clean.
 */
const isCleaned = (bed: ShiftBed) => ['cleaning', 'patient_departed'].includes(bedStatusOf(bed.status));

/**
 * The conditions exclude one another, so a bed is offered at most one of these steps, and none in
 * a status that no condition names. Keep them apart when adding a step, or a row will offer two
 * competing changes.
 */
const steps: readonly StatusAction<ShiftBed>[] = [
  step({
    label: 'Pending discharge',
    warn: false,
    // Asks for the bed's status and not for bedStateOf, which can also answer "critical"; a
    // critical patient in an occupied bed can thus still be marked for discharge.
    when: bed => bedStatusOf(bed.status) === 'occupied',
    send: bed => bedManagementService.markPendingDischarge(bed.bedId, bed),
    done,
    failed,
  }),
  step({
    label: 'Patient has left',
    tone: 'critical',
    when: bed => bedStatusOf(bed.status) === 'pending_discharge',
    // This step asks first, because it empties the bed while the stay itself remains open until
    // the discharge is written.
    warn: bed =>
      `${bed.patientName || 'The patient'} leaves bed ${bed.bedNumber}, and it is cleaned for the next one. The stay goes on until a doctor has written the discharge: ask for it if it is missing.`,
    ask: {
      wasInfectious: { kind: 'check', label: 'The patient was infectious: the bed needs a terminal clean' },
    },
    // Only a ticked box counts as infectious; an answer left undefined is sent as false. The bed
    // goes along as the nurse saw it, so that a change sent late can be compared with what has
    // happened to the bed since.
    send: (bed, { wasInfectious }) =>
      bedManagementService.markPatientDeparted(bed.bedId, wasInfectious === true, bed),
    done,
    failed,
  }),
  step({
    label: 'Cleaning done',
    tone: 'main',
    // The flag splits one stage into two steps, and the second argument of completeCleaning has to
    // agree with it: false here, true in the terminal step below.
    when: bed => isCleaned(bed) && !bed.requiresTerminalCleaning,
    warn: false,
    send: bed => bedManagementService.completeCleaning(bed.bedId, false, bed),
    done,
    failed,
  }),
  step({
    label: 'Terminal clean done',
    tone: 'main',
    when: bed => isCleaned(bed) && bed.requiresTerminalCleaning,
    // Shown before sending, since confirming an ordinary clean here would free a bed that needs
    // more.
    warn: bed => `Bed ${bed.bedNumber} held an infectious patient. It is free only after a terminal clean.`,
    send: bed => bedManagementService.completeCleaning(bed.bedId, true, bed),
    done,
    failed,
  }),
];

/** The beds of a shift, with who lies there and what waits. */
export function ShiftBedsPanel({ shift, onMedicines, onOpen, onVitals, reload }: ShiftBedsPanelProps) {
  const stats = shiftBedStats(shift.beds);
  // Error line, row actions and dialog must come from this one call: a step started in a row asks
  // its question in the dialog rendered at the end of the panel.
  const status = useStatusActions<ShiftBed>({
    // Gives "Bed MW-01 · Ana Kila", or just "Bed MW-01" when no name is known.
    about: bed => `Bed ${bed.bedNumber}${bed.patientName ? ` · ${bed.patientName}` : ''}`,
    reload,
  });
  // Several breaks are joined with commas, and a shift without breaks gives an empty text.
  const breaks = shift.breaks.map(({ start, end }) => `${formatTime(start)} – ${formatTime(end)}`).join(', ');
  return (
    <div className="nt-cards">
      <StatTiles
        flat
        tiles={[
          { label: 'Beds', value: stats.total, detail: counted(stats.patients, 'patient') },
          { label: 'Occupied', value: stats.occupied },
          { label: 'Critical', value: stats.critical, color: stats.critical ? 'critical' : undefined },
          { label: 'Isolation', value: stats.isolation },
          { label: 'Cleaning', value: stats.cleaning },
          { label: 'Available', value: stats.available },
        ]}
      />
      <ActionError of={status} />
      <PageCard title="Beds of your shift" flush>
        <DataTable
          name="nursing.shiftBeds"
          label="Beds of your shift"
          rows={shift.beds}
          columns={columns}
          people
          critical={bed => bedStateOf(bed) === 'critical'}
          first={bed => bedStateOf(bed) === 'critical'}
          onOpen={bed => bed.patientId && onOpen(bed)}
          openLabel=""
          next={bed => (bed.patientId ? { label: 'Open MAR', onClick: () => onMedicines(bed) } : undefined)}
          actions={bed => [
            bed.patientId !== '' && { label: 'Open patient', onClick: () => onOpen(bed) },
            bed.patientId !== '' && { label: 'Record vitals', onClick: () => onVitals(bed) },
            ...status.rowActions(bed, steps),
          ]}
          empty={asText(shift.context.displayText) || 'No beds in this shift'}
        />
      </PageCard>
      <PageCard title="This shift">
        <FactList
          facts={[
            ['Ward', shift.wardName],
            ['Shift', [shiftName(shift.shiftType), shiftHoursText(shift)].filter(Boolean).join(', ')],
            ['Handover', handoverReminder(shift.endsAt)],
            ['Charge nurse', shift.chargeNurse],
            ['Break', breaks],
            ['Colleagues', shift.colleagues.join(', '), true],
          ]}
        />
      </PageCard>
      {status.dialog}
    </div>
  );
}
