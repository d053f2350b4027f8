/*
 * Shows administrators one doctor: figures, contact facts, appointments, working hours and weekly
 * slots. The doctor comes in through the options of navigation, and the account id taken from
 * there drives the doctor's loads. What the caller handed over is drawn at once and replaced by
 * the full record when that arrives; the week's hours wait for the record, the patients for the
 * opening of their dialog, and the other parts load on their own. Actions come from useStaffSteps,
 * and a change reloads the record. A picked appointment or slot is held in state and opens its
 * dialog.
 */
import { ActionIcon, Button, Text } from '@mantine/core';
import { IconArrowLeft, IconPencil, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { APPOINTMENT_STATUSES } from '#areas/frontdesk/vocabulary';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { StatTiles } from '#ui/page/StatTiles';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn, personColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { LicenceTag } from '../management/StaffList';
import { licenceOf } from '../management/staffGroups';
import { usePresence } from '../management/useStaff';
import { useStaffRights } from '../management/useStaffRights';
import { QualificationsPanel } from '../profile/QualificationsPanel';
import { isAtWork, presenceOf } from '../services/onShift';
import { accountOf, type StaffMember, staffMemberOf } from '../services/staffMember';
import { classifyShiftBlock, isOnDutyNow } from '../services/weeklyHours';
import { AssignedPatientsDialog } from '../shared/assigned-patients/AssignedPatientsDialog';
import { WorkScheduleCard } from '../shared/work-schedule/WorkScheduleCard';
import { useStaffSteps } from '../steps/useStaffSteps';
import { shiftCode, specializationLabel } from '../vocabulary';
import { DoctorAppointmentDetail } from './DoctorAppointmentDetail';
import { loadAppointments, loadAvailability, loadPatients, loadSlots, utcTime } from './doctorFacts';
import { SlotDialog } from './SlotDialog';
import { SLOT_DAYS, type WeeklySlot } from './slotRules';
import '../profile/staff-panel.css';
import './doctor-profile.css';

/** Which doctor, and the page that leads here. */
export interface DoctorProfileOptions {
  /**
   * The person as the page before had them; typed loosely because it is checked and converted in
   * given.
   */
  staff?: object;
  /**
   * Goes before from when both are set; with neither, Back leads to staff.
   */
  returnTo?: ViewName;
  from?: ViewName;
}

interface DoctorProfilePageProps extends ScreenProps {
  initialOptions?: DoctorProfileOptions | null;
}

/**
 * Stands outside the component, so the table gets the same array at each drawing.
 */
const columns: Column<Appointment>[] = [
  personColumn('patient', 'Patient', row => [
    row.patientName || 'Unknown',
    row.mrn || row.veltoId,
    row.number,
  ]),
  {
    id: 'time',
    title: 'Time',
    // The value stays the whole timestamp. For the cell its first ten characters, the day as it is
    // written there, are cut out before formatting, which keeps the day in step with the time from
    // utcTime.
    value: ({ scheduledDate }) => scheduledDate,
    cell: twoLines(
      ({ scheduledDate }) => formatDay(scheduledDate.slice(0, 10)),
      ({ scheduledDate }) => utcTime(scheduledDate),
    ),
  },
  {
    id: 'condition',
    title: 'Condition, treatment',
    value: ({ reasonForVisit }) => reasonForVisit || '--',
    // Notes that merely repeat the reason are not printed a second time.
    cell: ({ reasonForVisit, notes }) => (
      <CellLines>
        <span>{reasonForVisit || '--'}</span>
        {notes && notes !== reasonForVisit && <small>{notes}</small>}
      </CellLines>
    ),
  },
  badgeColumn('status', 'Status', ({ status }) => status, APPOINTMENT_STATUSES),
];

/**
 * Each label goes with its field in the answer of getStats. The const assertion keeps the field
 * names literal, so that reading them from the answer is checked by type.
 */
const STATS = [
  ['Patients', 'totalPatients'],
  ['In their care now', 'activePatients'],
  ['Consultations, 30 days', 'consultations'],
  ['Rating', 'rating'],
] as const;

/**
 * Navigation can bring no staff, or something that is no record; a member made from no fields
 * comes out then, so the page has a StaffMember to read in either case.
 */
const given = (options: DoctorProfileOptions | null | undefined): StaffMember =>
  staffMemberOf(isRecord(options?.staff) ? (options.staff as Fields) : {});

/** One doctor as administrators see them: at work or not, their patients, and when they can be booked. */
export function DoctorProfilePage({ user, onNavigate, onLogout, initialOptions }: DoctorProfilePageProps) {
  const listed = given(initialOptions);
  const doctorId = accountOf(listed);
  const back = initialOptions?.returnTo ?? initialOptions?.from ?? 'staff';
  // Shared by the doctor's loads, so that they all change together when another doctor is shown.
  const choice = [doctorId];
  // Without an account there is nobody to ask for: none of the doctor's loads starts, and the page
  // says that no doctor was chosen.
  const when = doctorId !== '';
  const rights = useStaffRights(user);
  const [shown, setShown] = useState<Appointment>();
  // undefined means closed, "new" an empty slot dialog, and a slot of the list the one to change.
  const [slot, setSlot] = useState<WeeklySlot | 'new'>();
  // Opening the dialog is also what starts the loading of the patients.
  const [seesPatients, setSeesPatients] = useState(false);

  const record = useLoaded({
    choice,
    when,
    load: signal => doctorsService.getById(doctorId, signal),
    changes: ['staff'],
  });
  const more = record.data;
  // The listed person fills the page until the record is there, and stays if it cannot be loaded.
  // Fields taken from the record alone, such as languages and bio, are read from more.
  const person = more ?? listed;
  // A tile gets null when the figures failed or a field is no number, and undefined while they are
  // still on their way, so the two cases stay apart.
  const stats = useLoaded({ choice, when, load: signal => doctorsService.getStats(doctorId, signal) });
  const appointments = useLoaded({
    choice,
    when,
    load: signal => loadAppointments(doctorId, signal),
    changes: ['appointments'],
  });
  // loadAvailability is given person, so it waits until that is the full record and not the listed
  // one. If the record fails, the week is not asked for, and hours falls back on what the listed
  // person has.
  const week = useLoaded({
    choice,
    when: record.data !== undefined,
    load: signal => loadAvailability(doctorId, person, signal),
    changes: ['staff'],
  });
  const slots = useLoaded({
    choice,
    when,
    load: signal => loadSlots(doctorId, signal),
    changes: ['availability'],
  });
  const patients = useLoaded({
    choice,
    when: when && seesPatients,
    load: signal => loadPatients(doctorId, signal),
  });
  const presence = usePresence(undefined);
  const leave = () => onNavigate(back);
  // This page already shows the person, so opening them leads back to where the user came from. So
  // does their removal, after which nothing is left to show.
  const steps = useStaffSteps({
    rights,
    onNavigate,
    returnTo: back,
    onOpen: leave,
    onChanged: () => void record.reload(),
    onGone: leave,
  });

  // The loaded week replaces the person's own availability; until it comes, or if it fails, the
  // latter is used. Both the schedule card and the duty test read this copy.
  const hours = { ...person, availability: week.data ?? person.availability };
  // After midnight their usual hours speak of another day: who is at work is what the roster says.
  const row = presenceOf(presence.data, person);
  // A roster row decides even when it says that they are not at work; the usual hours count only
  // without a row, and the tag "by usual hours" then says so. A row with on_leave reads "On leave"
  // whatever comes out here.
  const isOnDuty = row ? isAtWork(row) : isOnDutyNow(undefined, hours);
  const licence = licenceOf(person);
  // Missing or 0, it drops out of the heading, as the parts there are filtered by Boolean.
  const years = more?.yearsOfExperience;
  // Goes into the heading, the avatar and the dialogs, so an empty name is replaced.
  const name = person.name || 'Doctor';

  // A form of the steps replaces the body, while the dialogs stand outside and can open over
  // either. A failed reload does not bring up the error notice as long as an earlier record is
  // there. "First 50 of 320" appears when the server has more appointments than it sent. The slot
  // dialog gets readWeek only once the record has come, and it is handed both slots and week to
  // reload, since both are drawn here.
  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={['Staff Management', name]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {steps.form ?? (
        <>
          <PageHeader
            title={name}
            detail={[
              specializationLabel(more?.specializationDisplay || person.specialization),
              years && `${years}+ years experience`,
              more?.hospitalName,
              person.room && `Room ${person.room}`,
            ]
              .filter(Boolean)
              .join(' · ')}
            back={
              <ActionIcon variant="default" size="lg" aria-label="Back" onClick={leave}>
                <IconArrowLeft size={18} />
              </ActionIcon>
            }
          >
            <Button variant="default" onClick={() => setSeesPatients(true)}>
              Assigned Patients
            </Button>
            <Button variant="default" onClick={() => steps.actions.assignTask(person)}>
              Assign Task
            </Button>
            {steps.actions.edit && (
              <Button variant="default" onClick={() => steps.actions.edit?.(person)}>
                Edit
              </Button>
            )}
            <Button onClick={() => steps.actions.message(person)}>Message</Button>
          </PageHeader>
          {!when && <p>No doctor was chosen.</p>}
          {record.error && !record.data ? (
            <LoadFailed
              error={record.error}
              what="The doctor’s record could not be loaded."
              onRetry={record.reload}
              busy={record.refreshing}
            />
          ) : null}
          <StatTiles
            tiles={STATS.map(([label, field]) => ({
              label,
              value: stats.data ? (asNumber(stats.data[field]) ?? null) : stats.error ? null : undefined,
            }))}
          />
          <div className="dpp">
            <div className="dpp-column">
              <PageCard
                title="About"
                tools={
                  <span>
                    {licence && <LicenceTag of={licence} />}{' '}
                    <Tag color={isOnDuty ? 'good' : 'neutral'}>
                      {row?.status === 'on_leave' ? 'On leave' : isOnDuty ? 'On duty now' : 'Off duty'}
                    </Tag>{' '}
                    {!row && <Tag color="neutral">by usual hours</Tag>}
                  </span>
                }
              >
                <div className="dpp-person">
                  <StoredAvatar name={name} src={person.profilePicture} size={56} />
                  <FactList
                    facts={[
                      ['Doctor ID', person.employeeId],
                      ['Department', person.department],
                      ['Phone', person.phone],
                      ['Email', person.email],
                      ['Username', person.username],
                      ['Emergency contact', person.emergencyContactNumber],
                      ['Licence', person.licenseNumber],
                      ['Address', person.address],
                      // The list does not tell the others: they come last, and push none away.
                      ['First joined', more?.hireDate && formatDay(more.hireDate.slice(0, 10))],
                      ['Speaks', more?.languages.join(', ')],
                      ['Bio', more?.bio, true],
                    ]}
                  />
                </div>
              </PageCard>
              <PageCard
                title="Appointments"
                count={appointments.data?.total ?? appointments.data?.rows.length}
                flush
              >
                <Loaded
                  from={appointments}
                  failed="The appointments could not be loaded."
                  empty="No appointments"
                  isEmpty={({ rows }) => rows.length === 0}
                >
                  {({ rows, total = rows.length }) => (
                    <>
                      {total > rows.length && (
                        <Text size="sm" c="dimmed" px="md" pt="xs">
                          {`First ${rows.length} of ${total.toLocaleString('en')}`}
                        </Text>
                      )}
                      <DataTable
                        label="Appointments"
                        rows={rows}
                        columns={columns}
                        people
                        pageSize={8}
                        onOpen={setShown}
                      />
                    </>
                  )}
                </Loaded>
              </PageCard>
            </div>
            <div className="dpp-column">
              <WorkScheduleCard staff={hours} row={row} />
              <Slots slots={slots} onOpen={rights.canChange ? setSlot : undefined} />
              {record.data && (
                <PageCard>
                  <div className="spn">
                    <QualificationsPanel person={record.data} canChange={rights.canChange} />
                  </div>
                </PageCard>
              )}
            </div>
          </div>
        </>
      )}
      {steps.dialogs}
      {shown && (
        <DoctorAppointmentDetail appointment={shown} doctorName={name} onClose={() => setShown(undefined)} />
      )}
      {slot && (
        <SlotDialog
          doctorId={doctorId}
          name={name}
          department={person.department}
          slot={slot === 'new' ? undefined : slot}
          readWeek={record.data && (() => loadAvailability(doctorId, person))}
          reload={[slots, week]}
          onClose={() => setSlot(undefined)}
        />
      )}
      {seesPatients && (
        <AssignedPatientsDialog
          title={`Patients of ${name}`}
          patients={patients.data}
          loading={patients.loading}
          failed={patients.error && !patients.data ? 'The patients could not be loaded.' : undefined}
          onView={({ id }) => onNavigate('patientDetails', { _id: id })}
          onClose={() => setSeesPatients(false)}
        />
      )}
    </AdminDashboardShell>
  );
}

interface SlotsProps {
  slots: LoadedState<WeeklySlot[]>;
  /**
   * Left out for those who may not change staff: neither Add slot nor the pencils are drawn then.
   */
  onOpen?: (slot: WeeklySlot | 'new') => void;
}

/**
 * Keeps nothing itself: a click hands "new" or the row to the page, which opens SlotDialog with
 * it.
 */
function Slots({ slots, onOpen }: SlotsProps) {
  // The day is an index into SLOT_DAYS, and times are cut to hours and minutes: 09:00:00 reads
  // 09:00. A patient limit of 0 and empty fields drop out of the detail line.
  return (
    <PageCard
      title="Bookable each week"
      tools={
        onOpen && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconPlus size={14} />}
            onClick={() => onOpen('new')}
          >
            Add slot
          </Button>
        )
      }
      flush
    >
      <Loaded from={slots} failed="The slots could not be loaded." empty="No weekly slots yet">
        {rows => (
          <Rows label="Slots" rows={rows} pageSize={7}>
            {row => (
              <Row
                key={row._id}
                title={`${capital(SLOT_DAYS[row.dayOfWeek ?? 0]!)} ${row.startTime.slice(0, 5)} – ${row.endTime.slice(0, 5)}`}
                detail={[
                  shiftCode(classifyShiftBlock(row)).label,
                  row.maxPatientsPerSlot && `Max ${row.maxPatientsPerSlot}`,
                  row.department,
                  row.clinic,
                  row.roomNumber && `Room ${row.roomNumber}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              >
                {onOpen && (
                  <ActionIcon variant="subtle" aria-label="Change slot" onClick={() => onOpen(row)}>
                    <IconPencil size={16} />
                  </ActionIcon>
                )}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}
