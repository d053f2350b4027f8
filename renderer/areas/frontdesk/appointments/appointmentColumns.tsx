/*
 * Defines the table columns for appointments in two sets, one for a single day and one for a
 * longer range. Both share the patient, doctor and status columns and differ only in how the start
 * is shown. In each column, value yields the plain value of a row and cell draws it; names, hours
 * and beds are worded by appointmentNames.
 */
import { serverNow } from '#core/http/serverTime';
import { formatDay, today, weekdayName } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { CutText } from '#ui/page/CutText';
import { patientColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { Appointment } from '../services/appointment';
import { isStillHere } from '../services/stillHere';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { AppointmentStatus } from './AppointmentStatus';
import { bedName, dayOf, hourText, resolvePatientName, shownDoctor, startOf } from './appointmentNames';

function TwoLines({ first, second }: { first: string; second: string }) {
  return (
    <span className="ap-two">
      <CutText>{first}</CutText>
      <span className="ap-second ap-whole">{second}</span>
    </span>
  );
}

/**
 * The first match wins, so a refused row that is also local and provisional shows only "Refused".
 * A row with none of the flags gives a falsy value, which React draws as nothing.
 */
function mark(appointment: Appointment) {
  if (appointment._syncFailed)
    return (
      <Tag color="critical" title={appointment._syncError}>
        Refused
      </Tag>
    );
  if (appointment._isLocal) return <Tag color="warning">Not sent yet</Tag>;
  return appointment.isProvisional && <Tag color="critical">Call-In</Tag>;
}

const time: Column<Appointment> = {
  id: 'time',
  title: 'Time',
  value: row => startOf(row),
  // Days are compared as ISO text, which sorts like the dates themselves: "2026-12-31" is less
  // than "2027-01-01".
  cell: row => {
    // Whoever came before midnight stands among those of today.
    const isOfYesterday = isStillHere(row, serverNow()) && dayOf(row) < today();
    return (
      <span className="ap-two ap-time">
        <b>{hourText(row)}</b>
        {isOfYesterday && <span className="ap-second">yesterday</span>}
      </span>
    );
  },
};

/**
 * Has the same id as the column for one day, so code that goes by column id treats the two alike.
 * They must not stand in one set together.
 */
const when: Column<Appointment> = {
  id: 'time',
  title: 'Date',
  value: row => startOf(row),
  cell: row => {
    const start = startOf(row);
    // A date that cannot be read gives no weekday; otherwise "Wednesday" is cut to "Wed".
    const weekday = start ? weekdayName(start).slice(0, 3) : '';
    // The pattern removes a closing space and four digits, so "5 Mar 2026" is shown as "5 Mar".
    return (
      <span className="ap-two ap-time">
        <b>{formatDay(start, 'short').replace(/ \d{4}$/, '')}</b>
        <span className="ap-second">
          {weekday} {hourText(row)}
        </span>
      </span>
    );
  },
};

/**
 * Later spreads win: fields of the patient record replace the row's veltoId, and the resolved name
 * replaces the record's own.
 */
const patient: Column<Appointment> = patientColumn(
  row => ({ veltoId: row.veltoId, ...row.patient, name: resolvePatientName(row) }),
  { mark },
);

const others: Column<Appointment>[] = [
  {
    id: 'doctor',
    title: 'Doctor',
    // Whoever did not come leaves the page when it opens: the lines of the others stay as they are.
    width: 200,
    value: shownDoctor,
    // The dot stands only between two parts, so a row without a department shows its type alone.
    cell: row => (
      <TwoLines
        first={shownDoctor(row)}
        second={[inCapitals(row.type), row.department].filter(Boolean).join(' · ')}
      />
    ),
  },
  {
    id: 'status',
    title: 'Status',
    width: 100,
    // Gives the label people read instead of the stored code, such as checked_in.
    value: row => APPOINTMENT_STATUSES.label(row.status),
    // Beside the name the bed would take a line of its own, and give it back under the pointer when the visit ends.
    cell: row => (
      <span className="ap-two ap-state">
        <AppointmentStatus of={row} />
        {bedName(row) && (
          <span className="ap-second" title={row.assignedBed?.wardName}>
            {bedName(row)}
          </span>
        )}
      </span>
    ),
  },
];

/** Of one day the hour is enough. */
export const dayColumns: Column<Appointment>[] = [patient, time, ...others];
export const rangeColumns: Column<Appointment>[] = [patient, when, ...others];
