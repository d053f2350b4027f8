import { Button, Stack } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { CLOSED_APPOINTMENT_STATUSES } from '#areas/frontdesk/services/appointment';
import { type Appointment, appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { isStillHere } from '#areas/frontdesk/services/stillHere';
import { getAppointmentActions, isLeftByDeath } from '#areas/frontdesk/shared/appointmentRules';
import {
  AppointmentStatus,
  dayOf,
  hourText,
  type Operation,
  STEPS,
  useAppointmentActions,
} from '#areas/frontdesk/shared/appointmentSteps';
import { ScheduleAppointmentModal } from '#areas/frontdesk/shared/ScheduleAppointmentModal';
import { patientOf } from '#areas/patients/services/patient';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { addDays, toIsoDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { mayLeave } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { patientColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { QueueFigures, useDepartmentQueue } from '../../shared/DepartmentQueueBoard';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { isSwitchedOff } from '../../shared/workspaceRules';
import { DepartmentBookingCalendar } from '../../workspace/DepartmentBookingCalendar';
import { OpeningHours } from '../../workspace/OpeningHours';
import { QUEUE_STAGES } from '../../workspace/queueRules';
import { BookingPatientPicker } from './BookingPatientPicker';

/** Whoever was given a bed meanwhile is still checked in, but waits no more. */
const columnsOn = (date: string, inBed: readonly string[]): Column<Appointment>[] => [
  {
    id: 'time',
    title: 'Time',
    value: row => row.scheduledDate,
    cell: twoLines(hourText, row => dayOf(row) < date && 'yesterday'),
    width: 90,
  },
  patientColumn(row => ({
    ...row.patient,
    name: row.patientName,
    mrn: row.mrn,
    dateOfBirth: row.dateOfBirth,
  })),
  { id: 'clinician', title: 'Clinician', value: row => row.doctorName || 'Unassigned' },
  {
    id: 'type',
    title: 'Type',
    value: ({ type, isWalkIn }) =>
      type === 'walk_in'
        ? 'Walk-in'
        : [inWords(type) || '--', isWalkIn && 'Walk-in'].filter(Boolean).join(' · '),
  },
  {
    id: 'status',
    title: 'Status',
    value: row => row.status,
    cell: row => (
      <CellLines>
        <span>
          <AppointmentStatus of={row} />
        </span>
        {inBed.includes(row._id) && <small>{QUEUE_STAGES.label('in_bed')}</small>}
      </CellLines>
    ),
  },
];

const isOver = (row: Appointment) => CLOSED_APPOINTMENT_STATUSES.includes(row.status);
const textOf = (row: Appointment) => `${row.patientName} ${row.mrn} ${row.doctorName}`;
const nothing = () => {};
const DONE: Partial<Record<Operation, string>> = {
  checkIn: 'Checked in',
  start: 'Started',
  complete: 'Completed',
  noShow: 'Marked no-show',
};
/** The words of the buttons here. */
const LABELS: Partial<Record<Operation, string>> = { checkIn: 'Check in' };

/** The appointments of one day, each with its next step; above them how the day goes. */
export function DepartmentQueueScreen({ department, screens, onOpenScreen }: DepartmentScreenProps) {
  const { _id: departmentId, name, state, access } = department;
  const [view, setView] = useState<'day' | 'month'>('day');
  const [day, setDay] = useState('');
  const [search, setSearch] = useState('');
  const [booking, setBooking] = useState<'choosing' | FoundPatient>();
  const queue = useDepartmentQueue(departmentId, day);
  const today = useToday();
  const date = day || queue.data?.today || today;
  const columns = useMemo(() => {
    const inBed = (queue.data?.entries ?? []).filter(({ stage }) => stage === 'in_bed');
    return columnsOn(
      date,
      inBed.map(({ _id }) => _id),
    );
  }, [date, queue.data]);
  const list = useLoaded({
    choice: [departmentId, date],
    load: async signal => {
      const on = (wanted: string, isPart?: boolean) =>
        appointmentsService.getShownList(
          { departmentId, startDate: wanted, endDate: wanted, limit: 300 },
          row => row.departmentId === departmentId && dayOf(row) === wanted,
          signal,
          isPart,
        );
      const now = serverNow();
      const isMorning = date === toIsoDay(now) && now.getHours() < 12;
      const { value: own, fromDevice } = await watchDeviceAnswers(() => on(date));
      // Where the device knows nobody of yesterday, it still knows those of today.
      const before = isMorning
        ? await on(addDays(date, -1), true).catch(error => (fromDevice ? undefined : Promise.reject(error)))
        : undefined;
      return { rows: [...(before?.rows ?? []).filter(row => isStillHere(row, now)), ...own.rows] };
    },
    changes: ['appointments'],
  });
  const reload = async () => {
    await Promise.all([list.reload(), queue.reload()]);
  };
  const steps = useAppointmentActions({ list: { applyOptimisticPatch: nothing, remove: nothing }, reload });
  const rows = useMemo(
    () =>
      searchRows(
        (list.data?.rows ?? []).toSorted((a, b) => a.scheduledDate.localeCompare(b.scheduledDate)),
        search,
        textOf,
      ),
    [list.data, search],
  );

  const run = async (operation: Operation, row: Appointment) => {
    if ((await steps.run(operation, row)) === 'done' && DONE[operation])
      Toast.success(`${row.patientName}: ${DONE[operation]}`);
  };
  const nextOf = (row: Appointment) => {
    const may = getAppointmentActions(row, { canCheckIn: true });
    const step = STEPS.find(({ right }) => may[right]);
    return (
      step && {
        label: LABELS[step.operation] ?? step.label,
        onClick: () => void run(step.operation, row),
        disabled: steps.isRunning(step.operation, row),
      }
    );
  };
  const actionsOf = (row: Appointment) => {
    const may = getAppointmentActions(row, { canCheckIn: true });
    const mayMiss = may.noShow || (row.status === 'confirmed' && may.checkIn);
    return [
      mayMiss && !isLeftByDeath(row) && { label: 'No-show', onClick: () => void run('noShow', row) },
      may.cancel && { label: 'Cancel', danger: true, onClick: () => void run('cancel', row) },
    ];
  };
  /** Searching finds others too whose names or numbers hold the same: only this very patient is opened. */
  const openEnrolment = async ({ mrn, patientId, patientName }: Appointment) => {
    if (!mrn && !patientId) return;
    const query = { q: mrn || patientName, status: 'all', limit: 20 };
    const found = await departmentWorkspaceService.listEnrolments(departmentId, query).catch(() => undefined);
    if (!found) return Toast.error('The patient could not be looked up.');
    const own = found.rows.find(each => (patientId ? each.patientId === patientId : each.mrn === mrn));
    if (own) onOpenScreen('patients', { enrolmentId: own._id, status: 'all' });
    else Toast.info('This patient is not enrolled in this department.');
  };
  // Opening hours that somebody is changing must not be lost with the month.
  const show = async (next: typeof view, chosen = day) => {
    if (!(await mayLeave())) return;
    setView(next);
    setDay(chosen);
  };
  const canOpen = screens.some(({ key }) => key === 'patients');
  return (
    <>
      <PageHeader title="Appointments & Queue">
        <ViewTabs
          label="View"
          value={view}
          onChange={next => void show(next)}
          options={[
            { value: 'day', label: 'Day' },
            { value: 'month', label: 'Month & opening hours' },
          ]}
        />
        {/* A read-only department goes on seeing whom it has; the server refuses others with its reason. */}
        {!isSwitchedOff(state) && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => setBooking('choosing')}>
            Book appointment
          </Button>
        )}
      </PageHeader>
      <ActionError of={steps} />
      {view === 'month' ? (
        <Stack gap="sm">
          <OpeningHours departmentId={departmentId} canSetHours={access.canAppointAdmins} />
          <DepartmentBookingCalendar
            departmentId={departmentId}
            onQueue={chosen => void show('day', chosen)}
          />
        </Stack>
      ) : (
        <PageCard flush>
          <QueueFigures of={queue} onDay={setDay} />
          <div style={{ padding: '12px 16px' }}>
            <SearchBox value={search} onChange={setSearch} placeholder="Patient, number or clinician" />
          </div>
          <Loaded from={list} failed="The appointments could not be loaded.">
            {() => (
              <DataTable<Appointment>
                label="Appointments"
                rows={rows}
                columns={columns}
                people
                done={isOver}
                onOpen={canOpen ? row => void openEnrolment(row) : undefined}
                openLabel=""
                next={nextOf}
                actions={actionsOf}
                pageSize={25}
                filtered={search.trim() !== ''}
                onClearFilters={() => setSearch('')}
                empty={`No appointments in ${name} on this day`}
              />
            )}
          </Loaded>
        </PageCard>
      )}
      {booking === 'choosing' && (
        <BookingPatientPicker onPick={setBooking} onCancel={() => setBooking(undefined)} />
      )}
      {booking && booking !== 'choosing' && (
        <ScheduleAppointmentModal
          isOpen
          patient={patientOf({ ...booking })}
          lockedDepartment={departmentId}
          departmentId={departmentId}
          departmentName={name}
          onBooked={() => {
            setBooking(undefined);
            void reload();
          }}
          onClose={() => setBooking(undefined)}
        />
      )}
    </>
  );
}
