/*
 * Offers two booking forms under one pair of tabs and sends each to its own call of
 * appointmentsService. Both answers go through finish, which tells the user whether the booking
 * reached the server or waits on this device, and then reports back to the page. If a call
 * rejects, finish is not reached and the rejection returns to the form that submitted.
 */
import { Stack } from '@mantine/core';
import { useState } from 'react';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AppointmentBookingForm, type BookingStart } from '../booking/AppointmentBookingForm';
import { CallInBookingForm } from '../booking/CallInBookingForm';
import { appointmentsService } from '../services/appointmentsService';
import { isQueued } from './appointmentActions';

interface BookingViewProps {
  start: BookingStart;
  onBooked: () => void;
  onCancel: () => void;
}

/** Books for a registered patient, or for somebody on the telephone. */
export function BookingView({ start, onBooked, onCancel }: BookingViewProps) {
  // Only the form of the chosen kind is mounted, so changing the tab discards the state of the
  // other one. The caller's form takes no more than the date from start.
  const [kind, setKind] = useState<'patient' | 'call'>('patient');
  const finish = (answer: unknown) => {
    // A queued booking counts as booked too: only the message differs, and onBooked follows either
    // way.
    if (isQueued(answer))
      Toast.info('Booked on this device. It will be sent once the server can be reached.');
    else Toast.success('Appointment booked');
    onBooked();
  };
  return (
    <div className="ap-form">
      <PageCard>
        <Stack gap="md">
          <div>
            <ViewTabs
              label="For whom"
              value={kind}
              onChange={setKind}
              options={[
                { value: 'patient', label: 'Registered patient' },
                { value: 'call', label: 'Caller' },
              ]}
            />
          </div>
          {kind === 'patient' ? (
            <AppointmentBookingForm
              start={start}
              onCancel={onCancel}
              onSubmit={async (request, display) =>
                finish(await appointmentsService.create(request, { localOnlyFields: { ...display } }))
              }
            />
          ) : (
            <CallInBookingForm
              date={start.date}
              onCancel={onCancel}
              onSubmit={async booking => finish(await appointmentsService.createCall(booking))}
            />
          )}
        </Stack>
      </PageCard>
    </div>
  );
}
