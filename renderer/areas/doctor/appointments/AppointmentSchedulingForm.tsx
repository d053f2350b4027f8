/*
 * Books an appointment for a patient with a doctor, or records a walk-in. The form's values live
 * in a draft that `checkBooking` tests; saving turns them into a request and looks for an existing
 * booking before it is sent. A repeat of the same booking stops the save, while another patient at
 * that time leads to a question. Both lookups yield to failure, so a booking doesn't depend on
 * them.
 */
import { Select, Switch, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { COMMON_TYPES } from '#areas/frontdesk/vocabulary';
import { accountOf, worksAt } from '#areas/staff/services/staffMember';
import { inOtherWords } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { formatTime, parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import { doctorsService } from '../services/doctorsService';
import { type BookingForm, bookedThen, bookingRequest, checkBooking, isDuplicate } from './bookingRules';
import './appointments.css';

interface AppointmentSchedulingFormProps {
  /** For whom it is, where that is known. */
  patient?: FoundPatient;
  /** With whom it begins: the doctor who books. */
  doctorId?: string;
  /**
   * Called before `onClose`, and after a booking only; closing the form without one calls just
   * `onClose`.
   */
  onSuccess?: () => void;
  onClose: () => void;
}

const REMINDERS = [
  { value: 'email', label: 'By email' },
  { value: 'sms', label: 'By SMS' },
  { value: 'both', label: 'By email and SMS' },
];

/** Not knowing of a clash stops no booking; the server decides. */
async function isBooked({ patientId, doctor }: BookingForm, scheduledDate: string): Promise<boolean> {
  // A failed lookup becomes undefined and then "not booked", so the save goes on.
  const known = await appointmentsService.getByPatient(patientId).catch(() => undefined);
  return known?.some(each => isDuplicate(each, doctor, scheduledDate)) ?? false;
}

/** Who has this time of the doctor's day already, as far as anybody can tell. */
async function findClash({ doctor, date }: BookingForm, scheduledDate: string) {
  // Undefined means either that the day could not be loaded or, from the search below, that nobody
  // was found; the caller treats both as free.
  const day = await appointmentsService.getProviderSchedule(doctor, { date }).catch(() => undefined);
  return day && bookedThen(day.rows, doctor, scheduledDate);
}

/** A doctor books an appointment, or lets somebody in without one. */
export function AppointmentSchedulingForm(props: AppointmentSchedulingFormProps) {
  const { patient: first = null, doctorId = '', onSuccess, onClose } = props;
  // Kept beside the draft, which holds just the id, because the search field needs the whole
  // patient to show.
  const [patient, setPatient] = useState<FoundPatient | null>(first);
  const doctors = useLoaded({
    load: async signal => {
      const doctors = await doctorsService.getEverybody({}, signal);
      // Offers those who work at the session's facility. The value is what `accountOf` returns, so
      // `doctorId` has to be the same kind of id for the list to show the doctor as chosen.
      return doctors
        .filter(doctor => worksAt(doctor, getFacilityId()))
        .map(doctor => ({ value: accountOf(doctor), label: doctor.name || 'Unknown' }));
    },
  });
  const { confirm } = usePrompt();
  const draft = useDraft({
    first: {
      patientId: idOf(first),
      reasonForVisit: '',
      appointmentType: '',
      doctor: doctorId,
      isWalkIn: false,
      clinic: '',
      reminder: '',
      date: '',
      time: '',
    } satisfies BookingForm as BookingForm,
    check: checkBooking,
    // The order matters: the repeat is ruled out first, as it can't be confirmed away, and the
    // question about a clash comes only after it. Nothing is created until both are settled.
    save: async form => {
      const request = bookingRequest(form, getFacilityId() ?? undefined);
      if (await isBooked(form, request.scheduledDate))
        throw new Error('An appointment for this patient with the same doctor and time already exists.');
      // A walk-in takes no reserved time, so it skips this check, though not the one for a repeat.
      const clash = form.isWalkIn ? undefined : await findClash(form, request.scheduledDate);
      if (clash) {
        // The time of the appointment found, not the one typed into the form.
        const at = formatTime(parseMoment(clash.scheduledDate));
        const isMeant = await confirm({
          title: `Book over the appointment of ${clash.patientName || 'somebody else'}?`,
          message: `The doctor sees ${clash.patientName || 'somebody else'} at ${at}.`,
          confirmLabel: 'Book anyway',
          cancelLabel: 'Choose another time',
        });
        // Thrown rather than returned, so that declining doesn't pass for a finished booking.
        if (!isMeant) throw new Error(`${at} is taken: choose another time.`);
      }
      try {
        return await appointmentsService.create(request);
      } catch (error) {
        // "HTTP" is handed in here and tested for below. A reason that begins with it gets the
        // general sentence; any other, such as "Doctor is away", is added after "Failed to
        // schedule appointment:".
        const reason = apiErrorMessage(error, 'HTTP');
        throw inOtherWords(
          error,
          reason.startsWith('HTTP')
            ? 'Failed to schedule appointment. Please try again.'
            : `Failed to schedule appointment: ${reason}`,
        );
      }
    },
    done: 'Appointment booked',
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  // Two doctors may share a name and a user: the list must hold each value once.
  const options = [...new Map((doctors.data ?? []).map(each => [each.value, each])).values()];
  // The notice about doctors appears only while there is no list at all; the rest of the form
  // stays usable, and what was entered is kept during a retry.
  return (
    <FormDialog title="New appointment" size={640} draft={draft} submit="Book appointment" onClose={onClose}>
      {doctors.error && !doctors.data ? (
        <LoadFailed
          error={doctors.error}
          what="The doctors could not be loaded."
          onRetry={doctors.reload}
          busy={doctors.loading}
        />
      ) : null}
      <div className="da-fields">
        <div data-wide>
          <PatientSearch
            label="Patient"
            required
            value={patient}
            error={draft.field('patientId').error}
            onChange={found => {
              // Both have to change together: the first is what is seen, the second what is
              // checked and sent.
              setPatient(found);
              draft.change({ patientId: idOf(found) });
            }}
          />
        </div>
        <div data-wide>
          <Textarea
            label="Reason for visit"
            withAsterisk
            autosize
            minRows={2}
            {...draft.field('reasonForVisit')}
          />
        </div>
        <Select
          label="Appointment type"
          withAsterisk
          placeholder="Choose"
          data={COMMON_TYPES}
          {...draft.field('appointmentType')}
        />
        <Select
          label="Doctor"
          withAsterisk
          searchable
          placeholder="Choose"
          data={options}
          {...draft.field('doctor')}
        />
        <DateInput label="Date" withAsterisk max="" {...draft.field('date')} />
        <TimeInput label="Time" clock="computer" withAsterisk {...draft.field('time')} />
        <TextInput label="Clinic" {...draft.field('clinic')} />
        <Select
          label="Reminder"
          placeholder="None"
          clearable
          data={REMINDERS}
          {...draft.field('reminder')}
          value={draft.values.reminder || null}
        />
        <Switch label="Walk-in: comes without an appointment" {...draft.tick('isWalkIn')} />
      </div>
    </FormDialog>
  );
}
