/*
 * Lists the facts of one appointment in a dialog, without any way to change them;
 * DoctorProfilePage opens it from a row of its table and takes it away through onClose.
 */
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { movedText } from '#areas/frontdesk/shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '#areas/frontdesk/vocabulary';
import { inWords } from '#core/kit/words';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import { utcDateTime } from './doctorFacts';

interface DoctorAppointmentDetailProps {
  appointment: Appointment;
  doctorName: string;
  onClose: () => void;
}

/** One appointment of a doctor, to read. */
export function DoctorAppointmentDetail({ appointment, doctorName, onClose }: DoctorAppointmentDetailProps) {
  const { patientName, status, type, bookingType, mode } = appointment;
  // mrn comes first, and veltoId stands in when it is missing. A bookingType other than "timed"
  // reads as the queue, a missing one leaves the fact without text, and a length of 0 minutes is
  // passed on as empty, not as "0 min".
  return (
    <Dialog
      title={patientName || 'Unknown'}
      sub={[appointment.mrn || appointment.veltoId, appointment.number].filter(Boolean).join(' · ')}
      onClose={onClose}
    >
      <APPOINTMENT_STATUSES.Badge of={status} />
      <FactList
        facts={[
          ['Doctor', doctorName || '--'],
          ['Type', type && inWords(type)],
          ['Booking', bookingType && (bookingType === 'timed' ? 'Timed (VIP)' : 'Queue (FCFS)')],
          ['Mode', mode && inWords(mode)],
          ['Date & Time', utcDateTime(appointment.scheduledDate)],
          ['Moved', movedText(appointment), true],
          ['Department', appointment.department],
          ['Room', appointment.room],
          ['Duration', appointment.durationMinutes ? `${appointment.durationMinutes} min` : ''],
          ['Reason for Visit', appointment.reasonForVisit],
          ['Notes', appointment.notes],
        ]}
      />
    </Dialog>
  );
}
