import { asText, firstOf, isRecord } from '#core/kit/answers';
import { formatDay, weekdayName } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { CutText } from '#ui/page/CutText';
import { PatientCell } from '#ui/people/PatientCell';
import type { Column } from '#ui/table/tableRules';
import type { SentAppointment } from '../services/appointment';
import { normaliseAppointmentStatus } from '../shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { AppointmentStatus } from './AppointmentStatus';
import { hourText, resolvePatientName, shownDoctor, startOf } from './appointmentNames';
import { words } from './detail/appointmentDetails';

function TwoLines({ first, second }: { first: string; second: string }) {
  return (
    <span className="ap-two">
      <CutText>{first}</CutText>
      <CutText className="ap-second">{second}</CutText>
    </span>
  );
}

function mark(appointment: SentAppointment) {
  if (appointment._syncFailed)
    return (
      <Tag color="critical" title={appointment._syncError}>
        Refused
      </Tag>
    );
  if (appointment._isLocal) return <Tag color="warning">Not sent yet</Tag>;
  return appointment.isProvisional ? <Tag color="critical">Call-In</Tag> : undefined;
}

const time: Column<SentAppointment> = {
  id: 'time',
  title: 'Time',
  value: row => startOf(row),
  cell: row => <b className="ap-time">{hourText(row)}</b>,
};

const when: Column<SentAppointment> = {
  id: 'time',
  title: 'Date',
  value: row => startOf(row),
  cell: row => {
    const start = startOf(row);
    const weekday = start ? weekdayName(start).slice(0, 3) : '';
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

const patient: Column<SentAppointment> = {
  id: 'patient',
  title: 'Patient',
  value: resolvePatientName,
  cell: row => (
    <PatientCell
      patient={{
        veltoId: row.veltoId,
        ...(isRecord(row.patient) && row.patient),
        name: resolvePatientName(row),
      }}
      mark={mark(row)}
    />
  ),
};

const others: Column<SentAppointment>[] = [
  {
    id: 'doctor',
    title: 'Doctor',
    value: shownDoctor,
    cell: row => (
      <TwoLines
        first={shownDoctor(row)}
        second={[
          words(firstOf(row.type, row.appointmentType)),
          asText(firstOf(row.department, row.departmentName)),
        ]
          .filter(Boolean)
          .join(' · ')}
      />
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: row => APPOINTMENT_STATUSES.label(normaliseAppointmentStatus(row)),
    cell: row => <AppointmentStatus of={row} />,
  },
];

/** Of one day the hour is enough. */
export const dayColumns: Column<SentAppointment>[] = [patient, time, ...others];
export const rangeColumns: Column<SentAppointment>[] = [patient, when, ...others];
