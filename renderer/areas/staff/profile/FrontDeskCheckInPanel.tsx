/*
 * Shows today's appointments in two lists: those still expected and those already checked in. One
 * load gathers the pages for the day and sorts them, and the panel then splits that single result
 * by status, so both lists and both counts agree with each other. An appointment whose status
 * stands in neither WAITING nor HERE appears in neither list.
 */
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { APPOINTMENT_STATUSES } from '#areas/frontdesk/vocabulary';
import { readAllPages } from '#core/kit/allPages';
import { formatTime, today } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Row, Rows } from '#ui/page/Rows';

/**
 * A status may stand in only one of these two arrays, or its appointments would be listed and
 * counted twice.
 */
const WAITING = ['scheduled', 'confirmed'];
const HERE = ['checked_in', 'in_progress', 'completed'];

async function load(signal: AbortSignal): Promise<Appointment[]> {
  // Taken once and used for both ends of the range, so that pages asked for around midnight still
  // belong to the same day.
  const day = today();
  const { rows } = await readAllPages<Appointment>(
    (page, limit) => appointmentsService.getAllList({ startDate: day, endDate: day, page, limit }, signal),
    { keys: ['appointments'] },
  );
  // Sorting in place changes only the array gathered here. Comparing the dates as text gives the
  // order of time as long as they share one format: 09:00 comes before 10:30 on the same day.
  return rows.sort((a, b) => a.scheduledDate.localeCompare(b.scheduledDate));
}

function CheckIns({ rows, empty }: { rows: readonly Appointment[]; empty: string }) {
  if (rows.length === 0) return <EmptyState type="appointments" size="small" title={empty} />;
  return (
    <Rows label="Appointments" rows={rows} pageSize={8}>
      {row => (
        <Row
          key={row._id}
          title={row.patientName || 'Unknown'}
          detail={[formatTime(row.scheduledDate), row.doctorName].filter(Boolean).join(' · ')}
        >
          <APPOINTMENT_STATUSES.Badge of={row.status} />
        </Row>
      )}
    </Rows>
  );
}

/** Who is still expected at the front desk today, and who has been checked in. */
export function FrontDeskCheckInPanel() {
  const appointments = useLoaded({ load, changes: ['appointments'] });
  // Filtering keeps the order that load gave, so neither list has to be sorted again.
  const having = (rows: readonly Appointment[], statuses: readonly string[]) =>
    rows.filter(({ status }) => statuses.includes(status));
  return (
    <section>
      <h3>Front desk today</h3>
      <Loaded from={appointments} failed="Today’s appointments could not be loaded.">
        {rows => (
          <>
            <h4>{`Waiting to Check In · ${having(rows, WAITING).length} today`}</h4>
            <p>Today's appointments at this facility not yet checked in.</p>
            <CheckIns rows={having(rows, WAITING)} empty="Nobody waiting to check in" />
            <h4>{`Checked In Today · ${having(rows, HERE).length} today`}</h4>
            <p>Patients checked in at the front desk today.</p>
            <CheckIns rows={having(rows, HERE)} empty="No check-ins yet today" />
          </>
        )}
      </Loaded>
    </section>
  );
}
