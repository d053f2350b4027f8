/*
 * Shows the facts of one appointment from the calendar and lets the nurse move it when isMissed
 * accepts it. A flag turns the facts into a form, and nothing turns it back, so closing the form
 * closes the dialog for its parent too. The form keeps its values in a draft, which checks them,
 * sends the change and then uses the reload and onClose handed down from the parent.
 */
import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService, whileAsShown } from '#areas/frontdesk/services/appointmentsService';
import { APPOINTMENT_STATUSES } from '#areas/frontdesk/vocabulary';
import { isPastDateTime, TASK_PAST_DATE_MESSAGE } from '#areas/tasks/services/taskActions';
import { formatDay, formatTime } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { FactList } from '#ui/page/FactList';
import { type CalendarEntry, isMissed } from './calendarRules';

interface AppointmentDialogProps {
  entry: CalendarEntry & { kind: 'appointment' };
  reload: () => Promise<void>;
  onOpenPatient: (appointment: Appointment) => void;
  onClose: () => void;
}

/** An appointment that a nurse takes part in; a missed one can be moved. */
export function AppointmentDialog({ entry, reload, onOpenPatient, onClose }: AppointmentDialogProps) {
  const { appointment } = entry;
  const [isMoving, setMoving] = useState(false);
  // The form is a component of its own, so its draft starts only once she asks for it, and this
  // early return skips no hook of the dialog itself.
  if (isMoving) return <Reschedule appointment={appointment} reload={reload} onClose={onClose} />;
  // The Day row names only the start. An entry from 22:00 to 02:00 has two different days, so its
  // time gets the "(next day)" mark.
  const endsLater = formatDay(entry.end) !== formatDay(entry.start);
  return (
    <Dialog
      title={entry.title}
      sub={<APPOINTMENT_STATUSES.Badge of={appointment.status} />}
      size={480}
      onClose={onClose}
      foot={
        <>
          {appointment.patientId && (
            <Button variant="default" onClick={() => onOpenPatient(appointment)}>
              Open patient
            </Button>
          )}
          {isMissed(appointment) && <Button onClick={() => setMoving(true)}>Reschedule</Button>}
        </>
      }
    >
      <FactList
        facts={[
          ['Day', formatDay(entry.start)],
          ['Time', `${formatTime(entry.start)} to ${formatTime(entry.end)}${endsLater ? ' (next day)' : ''}`],
          ['Doctor', appointment.doctorName],
          ['Place', entry.detail],
          ['Reason', appointment.reasonForVisit, true],
        ]}
      />
    </Dialog>
  );
}

function Reschedule({
  appointment,
  reload,
  onClose,
}: Pick<AppointmentDialogProps, 'reload' | 'onClose'> & { appointment: Appointment }) {
  const draft = useDraft({
    first: { at: '', reason: '' },
    // Emptiness is asked first, so isPastDateTime gets only a filled value. The reason is not
    // checked and may stay blank.
    check: ({ at }) =>
      !at ? { at: 'Enter the new day and time.' } : isPastDateTime(at) ? { at: TASK_PAST_DATE_MESSAGE } : {},
    save: ({ at, reason }) => {
      // A time without an offset is read in the zone of the device and sent in UTC: 09:00 on a
      // device two hours ahead goes out as 07:00Z. An empty value would make toISOString throw, so
      // the check has to come before.
      const change = { scheduledDate: new Date(at).toISOString(), reason: reason.trim() };
      return appointmentsService.reschedule(appointment._id, change, {}, whileAsShown(appointment));
    },
    done: `The appointment of ${appointment.patientName || 'this patient'} was moved`,
    failed: 'Failed to reschedule appointment',
    reload: { reload },
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Reschedule appointment"
      sub={appointment.patientName}
      size={480}
      draft={draft}
      submit="Reschedule"
      onClose={onClose}
    >
      <DateTimeInput label="New date and time" withAsterisk max="" mb="sm" {...draft.field('at')} />
      <Textarea label="Reason" autosize minRows={2} mb="md" {...draft.field('reason')} />
    </FormDialog>
  );
}
