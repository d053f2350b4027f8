/*
 * Shows the form that moves an appointment, starting from the times it has now. Each change of the
 * date looks up the doctor's day and shifts anew, which feed the warning and the sessions offered
 * by the fields. On saving, the draft is checked and turned into a request, a day on which the
 * doctor is away must be confirmed, and only then is the reschedule operation called.
 */
import { Stack, Textarea } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { BookingTimesFields } from '../../booking/BookingTimesFields';
import type { Appointment } from '../../services/appointment';
import { doctorAvailabilityMessage } from '../../services/doctorAway';
import { useDoctorDay } from '../../services/useDoctorDay';
import { resolvePatientName, shownDoctor, whoseAppointment } from '../appointmentNames';
import type { AppointmentOperations } from '../useAppointmentActions';
import { loadProviderShifts } from './loadProviderShifts';
import { leadTime, presentTimes, rescheduleRequest } from './rescheduleRules';

const anyway = (message: string) => ({
  title: 'Move it there anyway?',
  message,
  confirmLabel: 'Move anyway',
  cancelLabel: 'Choose another day',
});

interface RescheduleDialogProps {
  appointment: Appointment;
  reschedule: AppointmentOperations['reschedule'];
  onDone: () => void;
  onClose: () => void;
}

/** Moves an appointment to another day or hour of the same doctor. */
export function RescheduleDialog({ appointment, reschedule, onDone, onClose }: RescheduleDialogProps) {
  const name = resolvePatientName(appointment);
  // Worked out once, on opening, so the starting values stay the same object through later
  // renders.
  const [first] = useState(() => ({ ...presentTimes(appointment), reason: '' }));
  const draft = useDraft({
    first,
    // Runs after rendering, so it can read the warning that is declared further down. Each throw
    // ends the save before the appointment is touched.
    save: async ({ reason, ...times }) => {
      const planned = rescheduleRequest(times, reason);
      if ('problem' in planned) throw new Error(planned.problem);
      if (away && !(await askPerson(anyway(away)))) throw new Error('Choose another day.');
      await reschedule(appointment, planned.request);
    },
    failed: reason => `Could not reschedule: ${reason || 'Please try again.'}`,
    done: `The appointment of ${name} was moved`,
    onDone,
  });
  const { scheduledDate } = draft.values;
  const { day } = useDoctorDay(appointment.doctorId, scheduledDate);
  // A warning and not a bar: it stands at the date field, and saving asks about it once more.
  const away = doctorAvailabilityMessage(day, appointment.doctorName, scheduledDate);
  // Keyed by appointment and date, so another date loads other shifts. An emptied date loads
  // nothing.
  const shifts = useLoaded({
    choice: [idOf(appointment), scheduledDate],
    when: scheduledDate !== '',
    load: signal => loadProviderShifts(appointment, scheduledDate, signal),
  });
  return (
    <FormDialog
      title="Reschedule"
      sub={`${whoseAppointment(appointment)} · ${shownDoctor(appointment)}`}
      size={640}
      draft={draft}
      submit="Reschedule"
      onClose={onClose}
    >
      <Stack gap="md">
        <BookingTimesFields
          value={draft.values}
          min={today()}
          day={shifts.data && { sessions: shifts.data }}
          errors={{ scheduledDate: away }}
          onChange={change => {
            draft.clearError();
            // The change is compared with the date chosen before it, and a session already under
            // way gets its few minutes here.
            draft.change(leadTime(change, scheduledDate));
          }}
        />
        <Textarea label="Reason" autosize minRows={2} {...draft.field('reason')} />
      </Stack>
    </FormDialog>
  );
}
