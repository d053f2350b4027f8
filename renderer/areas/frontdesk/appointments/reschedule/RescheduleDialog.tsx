import { Button, Stack, Textarea } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { BookingTimesFields } from '../../booking/BookingTimesFields';
import type { Appointment } from '../../services/appointment';
import { resolvePatientName, shownDoctor } from '../appointmentNames';
import type { AppointmentOperations } from '../useAppointmentActions';
import { loadProviderShifts } from './loadProviderShifts';
import { leadTime, presentTimes, rescheduleRequest } from './rescheduleRules';

interface RescheduleDialogProps {
  appointment: Appointment;
  reschedule: AppointmentOperations['reschedule'];
  onDone: () => void;
  onClose: () => void;
}

/** Moves an appointment to another day or hour of the same doctor. */
export function RescheduleDialog({ appointment, reschedule, onDone, onClose }: RescheduleDialogProps) {
  const [first] = useState(() => presentTimes(appointment));
  const [times, setTimes] = useState(first);
  const [reason, setReason] = useState('');
  const date = times.scheduledDate;
  const shifts = useLoaded({
    choice: [idOf(appointment), date],
    when: date !== '',
    load: signal => loadProviderShifts(appointment, date, signal),
  });
  const save = useAction(
    async () => {
      const planned = rescheduleRequest(times, reason);
      if ('problem' in planned) throw new Error(planned.problem);
      try {
        await reschedule(appointment, planned.request);
      } catch (error) {
        const message = error instanceof Error && error.message ? error.message : 'Please try again.';
        throw new Error(`Could not reschedule: ${message}`);
      }
    },
    { onDone },
  );
  return (
    <Dialog
      title="Reschedule"
      sub={`${resolvePatientName(appointment)} · ${shownDoctor(appointment)}`}
      size={640}
      onClose={onClose}
      onSubmit={() => void save.run()}
      busy={save.busy}
      unsaved={reason !== '' || JSON.stringify(times) !== JSON.stringify(first)}
      foot={
        <>
          <Button variant="default" disabled={save.busy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" loading={save.busy}>
            Reschedule
          </Button>
        </>
      }
    >
      <Stack gap="md">
        <ActionError of={save} mb={0} />
        <BookingTimesFields
          value={times}
          min={today()}
          day={{ sessions: shifts.data }}
          onChange={change => {
            save.clearError();
            setTimes(before => ({ ...before, ...leadTime(change, before.scheduledDate) }));
          }}
        />
        <Textarea
          label="Reason"
          autosize
          minRows={2}
          value={reason}
          onChange={event => setReason(event.currentTarget.value)}
        />
      </Stack>
    </Dialog>
  );
}
