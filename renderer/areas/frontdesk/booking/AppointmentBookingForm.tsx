/*
 * Shows the booking form and decides when a booking may be sent. The draft, its checks and the
 * sending live in useBookingForm; this component draws the fields and puts one step between the
 * button and the sending. If a doctor is chosen without a department, book first looks for the
 * only one that fits, and failing that opens DoctorDepartmentStep, whose answer then sends the
 * booking. Walk-ins use the same form with fewer fields: no type, no date and no times.
 */
import { Alert, Button, SimpleGrid, Stack, Switch, Textarea, TextInput } from '@mantine/core';
import { IconAlertTriangle, IconCalendarX } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { patientOf } from '#areas/patients/services/patient';
import { DoctorAwayNotice } from '#areas/patients/shared/care-team/DoctorAwayNotice';
import { today } from '#core/kit/dates';
import { useInSight } from '#ui/data/useInSight';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { patientName } from '#ui/people/patientFacts';
import { doctorAvailabilityMessage } from '../services/doctorAway';
import { LoadedSelect } from '../shared/LoadedSelect';
import { BookingTimesFields } from './BookingTimesFields';
import { PaymentField, ReminderField, VillageField } from './contactFields';
import { DoctorDepartmentStep } from './DoctorDepartmentStep';
import { RecentPatients } from './RecentPatients';
import { TypePicker } from './TypePicker';
import { type BookingForm, type BookingStart, type SubmitBooking, useBookingForm } from './useBookingForm';

export type { BookingStart } from './useBookingForm';

interface AppointmentBookingFormProps {
  /** Books it; a rejection is shown in the form, which keeps what was entered. */
  onSubmit: SubmitBooking;
  /**
   * Without it there is no Cancel button.
   */
  onCancel?: () => void;
  /** What is settled before the form opens. */
  start?: BookingStart;
}

/** Books an appointment for a registered patient: at a fixed time, in a session's queue, or for somebody here now. */
export function AppointmentBookingForm({ onSubmit, onCancel, start = {} }: AppointmentBookingFormProps) {
  const form = useBookingForm(onSubmit, start);
  // True while the question about the department is open; the booking is not sent until it is
  // answered, and cancelling it leaves the draft as it was.
  const [asksDepartment, setAsksDepartment] = useState(false);
  // Keeps a second submit out while the department is looked up and the booking sent. As a ref it
  // holds from the same moment, without waiting for a render.
  const underWay = useRef(false);
  const { draft, problem, busy, change } = form;
  const place = useInSight<HTMLDivElement>(problem);

  // Runs at each submit, and nothing goes out before form.check has passed. There are three ways
  // on: send at once, send with the one department found, or ask for it.
  const book = async () => {
    if (underWay.current || !form.check()) return;
    // No doctor means no department to settle, and a department already named needs no lookup. It
    // is the name that is tested here, not the id, so the two must be set together.
    if (!draft.providerId || draft.department) return form.send();
    // Without a word about it, the patient would join no department at check-in.
    underWay.current = true;
    const only = await form.findOnlyDepartment();
    // Awaited, so that underWay covers the sending as well as the lookup.
    if (only) await form.send(only);
    else setAsksDepartment(true);
    underWay.current = false;
  };

  return (
    <form
      noValidate
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // noValidate switches off the browser's own checks, so what holds a booking back is this
        // test of the entries and then form.check inside book.
        if (!holdsRefusedEntry(event.currentTarget)) void book();
      }}
    >
      {/* What is changed while it is booked would not be in the booking. */}
      <Stack gap="md" inert={busy}>
        {problem && (
          <Alert
            ref={place}
            className="ui-in-sight"
            role="alert"
            color={problem.isClash ? 'warning' : 'red'}
            icon={problem.isClash ? <IconCalendarX size={18} /> : <IconAlertTriangle size={18} />}
          >
            {problem.message}
          </Alert>
        )}
        <Switch
          label="Walk-in"
          description="The patient is here now: no date, clinic or doctor is needed"
          checked={draft.isWalkIn}
          onChange={event => form.switchWalkIn(event.currentTarget.checked)}
        />
        <SimpleGrid cols={{ base: 1, xs: 2 }}>
          <Stack gap={6}>
            <PatientSearch
              label="Patient"
              required
              autoFocus={!start.patient}
              value={form.patient}
              onChange={found => form.choosePatient(found && patientOf({ ...found }))}
            />
            {!form.patient && <RecentPatients onChoose={form.choosePatient} />}
          </Stack>
          {!draft.isWalkIn && <TypePicker value={draft.type} onChange={type => change({ type })} />}
        </SimpleGrid>
        <DoctorFields form={form} />
        {draft.isWalkIn ? (
          <DoctorAwayNotice providerId={draft.providerId} doctorName={form.doctor?.label} />
        ) : (
          <BookingTimesFields
            value={draft}
            onChange={change}
            day={form.day}
            min={today()}
            errors={{
              scheduledDate: doctorAvailabilityMessage(form.day, form.doctor?.label, draft.scheduledDate),
            }}
          />
        )}
        <Textarea
          label="Reason for Visit"
          autosize
          minRows={2}
          value={draft.reasonForVisit}
          onChange={event => change({ reasonForVisit: event.currentTarget.value })}
        />
        <SimpleGrid cols={{ base: 1, xs: 2 }}>
          <VillageField
            label="Village / City"
            value={draft.patientCity}
            onChange={patientCity => change({ patientCity })}
          />
          <PaymentField value={draft.paymentMethod} onChange={paymentMethod => change({ paymentMethod })} />
          <TextInput
            label="Email"
            type="email"
            value={draft.patientEmail}
            onChange={event => change({ patientEmail: event.currentTarget.value })}
          />
          <ReminderField value={draft.reminder} onChange={reminder => change({ reminder })} />
        </SimpleGrid>
        <div className="bk-foot">
          {onCancel && (
            <Button variant="default" disabled={busy} onClick={onCancel}>
              Cancel
            </Button>
          )}
          <Button type="submit" loading={busy}>
            Book Appointment
          </Button>
        </div>
      </Stack>
      {asksDepartment && (
        <DoctorDepartmentStep
          providerId={draft.providerId}
          doctorName={form.doctor?.label}
          own={form.ownDepartments}
          patientName={form.patient ? patientName(form.patient) : undefined}
          onCancel={() => setAsksDepartment(false)}
          onChoose={choice => {
            // The step closes before the sending starts, so a problem that comes back is shown in
            // the form and not behind the question. This way does not pass through book again: the
            // draft was checked before the question opened.
            setAsksDepartment(false);
            void form.send(choice);
          }}
        />
      )}
    </form>
  );
}

/**
 * Doctor and department for both kinds of booking; only the asterisk at the doctor depends on the
 * walk-in switch. The doctor goes through form.chooseDoctor, while the department is written
 * straight into the draft.
 */
function DoctorFields({ form }: { form: BookingForm }) {
  const { draft, change, departments } = form;
  return (
    <SimpleGrid cols={{ base: 1, xs: 2 }}>
      <LoadedSelect
        label="Doctor"
        withAsterisk={!draft.isWalkIn}
        placeholder="Select Doctor"
        clearable
        from={form.doctors}
        what="doctors"
        value={draft.providerId}
        onChange={form.chooseDoctor}
      />
      <LoadedSelect
        label="Department"
        placeholder="Select Department"
        clearable
        from={departments}
        what="departments"
        value={draft.departmentId}
        onChange={departmentId => {
          // The select hands over only the id, but the draft carries the name too. A cleared
          // choice, or an id that is not among the loaded departments, gives an empty name, and
          // with a doctor chosen book then looks for the department again.
          const department = departments.data?.find(({ value }) => value === departmentId)?.label ?? '';
          change({ departmentId, department });
        }}
      />
    </SimpleGrid>
  );
}
