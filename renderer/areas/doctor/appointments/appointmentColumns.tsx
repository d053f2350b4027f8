/*
 * Defines the columns of the doctor's appointment table and the small components that draw their
 * cells. Each column pairs a plain value, handed to the table as data, with a cell that draws the
 * same fact more richly; both rest on the same helper functions, so they should be changed
 * together. The status cell is exported as well, because the walk-in queue shows it outside the
 * table.
 */
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { movedText } from '#areas/frontdesk/shared/appointmentRules';
import { APPOINTMENT_TYPES } from '#areas/frontdesk/vocabulary';
import type { Fields } from '#core/kit/answers';
import { formatDay, formatTime, isToday, weekdayName } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PatientCell } from '#ui/people/PatientCell';
import { CellLines } from '#ui/table/CellLines';
import type { Column } from '#ui/table/tableRules';
import {
  APPOINTMENT_STATUS_LABELS,
  doctorNameOf,
  isLeftByDeath,
  momentOf,
  patientNameOf,
  patientOf,
  waitColor,
  waitOf,
  waitText,
} from './doctorAppointments';

/**
 * Death outranks the stored status. A status without a label is shown as it came, and an empty one
 * as "--".
 */
const statusLabel = (row: Appointment): string =>
  isLeftByDeath(row) ? 'Deceased' : (APPOINTMENT_STATUS_LABELS[row.status] ?? (row.status || '--'));

/**
 * The colour is looked up by the label and not by the status code, so rewording a label can also
 * change its colour.
 */
export function AppointmentState({ of: row }: { of: Appointment }) {
  return (
    <>
      <Tag color={usualColor(statusLabel(row))}>{statusLabel(row)}</Tag>
      <SyncPendingBadge item={row} />
    </>
  );
}

/**
 * Has to be a component because it calls a hook, which a plain cell function could not safely do.
 * An empty picture is passed on as undefined.
 */
const Patient = ({ of: row }: { of: Appointment }) => (
  <PatientCell patient={patientOf(row)} picture={useStoredPicture(row.picture || undefined).address} />
);

function Wait({ of: row }: { of: Appointment }) {
  // Only undefined means that there is no wait to show. Zero is a real wait and appears as "0
  // min", so a test for falsy values would hide it.
  const minutes = waitOf(row);
  if (minutes === undefined) return '—';
  return (
    <>
      <Tag color={waitColor(row)}>{waitText(minutes)}</Tag>
      {row.checkedInAt && <small> here since {formatTime(row.checkedInAt)}</small>}
    </>
  );
}

function When({ of: row }: { of: Appointment }) {
  const moment = momentOf(row);
  // Without a usable moment, the row's own time text is shown as it stands.
  if (!moment) return row.appointmentTime || '--';
  return (
    <span className="da-when">
      <b>{formatTime(moment)}</b>
      {!isToday(moment) && (
        <span>
          {weekdayName(moment).slice(0, 3)}, {formatDay(moment)}
        </span>
      )}
    </span>
  );
}

/**
 * The written reason wins; a missing or empty one gives way to the label of the appointment type.
 */
const reasonOf = ({ type, reasonForVisit }: Appointment): string =>
  reasonForVisit || APPOINTMENT_TYPES.label(type);

/**
 * Built per user, because doctorNameOf needs the signed-in doctor to name a row's doctor.
 */
export const appointmentColumns = (user: Fields): Column<Appointment>[] => [
  { id: 'time', title: 'Time', value: momentOf, cell: row => <When of={row} /> },
  { id: 'patient', title: 'Patient', value: patientNameOf, cell: row => <Patient of={row} /> },
  {
    id: 'reason',
    title: 'Reason, doctor',
    value: reasonOf,
    // The line about a move appears only when movedText has something to say.
    cell: row => (
      <CellLines>
        {reasonOf(row)}
        <small>{doctorNameOf(row, user)}</small>
        {movedText(row) && <small>Moved {movedText(row)}</small>}
      </CellLines>
    ),
  },
  { id: 'wait', title: 'Wait', value: waitOf, cell: row => <Wait of={row} />, align: 'left' },
  { id: 'status', title: 'Status', value: statusLabel, cell: row => <AppointmentState of={row} /> },
];
