/*
 * Keeps two booking forms behind tabs, one for a registered patient and one for a caller, and
 * hides the form not in use instead of unmounting it. Each form hands over a request and its
 * display fields, which go to appointmentsService; the answer then passes through finish to
 * onBooked. The caller form can also hand a new start to the patient form, and the view then
 * switches to that tab.
 */
import { Stack } from '@mantine/core';
import { useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AppointmentBookingForm, type BookingStart } from '../booking/AppointmentBookingForm';
import type { BookingDisplay } from '../booking/bookingRules';
import { CallInBookingForm } from '../booking/CallInBookingForm';
import { type Appointment, appointmentsService, type BookingType } from '../services/appointmentsService';
import { isQueued } from './appointmentActions';
import { bookedText } from './appointmentNames';

interface BookingViewProps {
  start: BookingStart;
  /** Gets the sentence that says what was booked, and whether that waits on this device. */
  onBooked: (booked: string, waits: boolean) => void;
  onCancel: () => void;
}

/** Books for a registered patient, or for somebody on the telephone. */
export function BookingView({ start, onBooked, onCancel }: BookingViewProps) {
  const [kind, setKind] = useState<'patient' | 'call'>('patient');
  // Looking at the other form must not empty this one.
  const [hasCaller, setHasCaller] = useState(false);
  // The patient form is keyed by patient id, provider, date and time of this state. A start that
  // differs in one of them mounts the form afresh with the new values and drops what was typed
  // there; equal values keep the form as it is.
  const [begun, setBegun] = useState(start);
  // Reached only once the service call has resolved. When the call rejects, onBooked is not run
  // and the rejection goes back to the form through the promise of onSubmit.
  const finish = (answer: Appointment, bookingType: BookingType | undefined, display: BookingDisplay) => {
    onBooked(`${bookedText(display, bookingType)}.`, isQueued(answer));
  };
  return (
    <div className="ap-form">
      <PageCard>
        <Stack gap="md">
          <div>
            <ViewTabs
              label="For whom"
              value={kind}
              onChange={next => {
                setKind(next);
                // Nothing sets this back to false, so the caller form is mounted on the first
                // visit to its tab and keeps its entries from then on.
                if (next === 'call') setHasCaller(true);
              }}
              options={[
                { value: 'patient', label: 'Registered patient' },
                { value: 'call', label: 'Caller' },
              ]}
            />
          </div>
          <div hidden={kind !== 'patient'}>
            <AppointmentBookingForm
              key={[begun.patient?._id, begun.providerId, begun.date, begun.time].join(' ')}
              start={begun}
              onCancel={onCancel}
              onSubmit={async (request, display) =>
                finish(
                  await appointmentsService.create(request, { localOnlyFields: display }),
                  request.bookingType,
                  display,
                )
              }
            />
          </div>
          {hasCaller && (
            <div hidden={kind !== 'call'}>
              <CallInBookingForm
                date={start.date}
                onCancel={onCancel}
                onKnown={known => {
                  setBegun(known);
                  setKind('patient');
                }}
                onSubmit={async (booking, display) => {
                  // The flag stands after the spread so that it wins over a field of the same name
                  // in display. Lists read isProvisional to tag a row as Call-In.
                  const localOnlyFields = { ...display, isProvisional: true };
                  finish(
                    await appointmentsService.createCall(booking, { localOnlyFields }),
                    booking.bookingType,
                    display,
                  );
                }}
              />
            </div>
          )}
        </Stack>
      </PageCard>
    </div>
  );
}
