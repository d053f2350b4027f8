/*
 * Draws the screen on which the desk books a caller, as one of two views over one form state.
 * While `form.isComparing` is set, the people the caller may already be take the place of the
 * fields; otherwise the fields are shown, reading the draft and writing back through `change` or
 * `chooseDoctor`. Submitting goes to `form.book`, and messages return through `errorOf`, by field
 * name or under 'form' for the alert on top. The state is held above both views, so going back
 * from the comparison finds the fields as they were.
 */
import { Alert, Button, type OptionsFilter, Select, SimpleGrid, Stack, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type Duplicate, patientOf } from '#areas/patients/services/patient';
import { COUNTRIES, digitsOf } from '#areas/patients/shared/phoneNumbers';
import { gender } from '#areas/patients/vocabulary';
import { useInSight } from '#ui/data/useInSight';
import { DateInput } from '#ui/inputs/DateInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { doctorAvailabilityMessage } from '../services/doctorAway';
import { LoadedSelect } from '../shared/LoadedSelect';
import { BookingTimesFields } from './BookingTimesFields';
import { PaymentField, ReminderField, VillageField } from './contactFields';
import { DuplicatePatients } from './DuplicatePatients';
import type { BookingStart } from './useBookingForm';
import { type CallInForm, type SubmitCall, useCallInForm } from './useCallInForm';

interface CallInBookingFormProps {
  /** Books it; a rejection is shown in the form, which keeps what was entered. */
  onSubmit: SubmitCall;
  onCancel?: () => void;
  /** "YYYY-MM-DD" */
  date?: string;
  /** The caller turned out to be a patient: books for them what was agreed so far. */
  onKnown?: (start: BookingStart) => void;
}

/** Books somebody who telephones and may not be a patient yet, after looking whether they are one. */
export function CallInBookingForm({ onSubmit, onCancel, date, onKnown }: CallInBookingFormProps) {
  const form = useCallInForm(onSubmit, date);
  const { draft, busy, change, errorOf } = form;
  // A message under 'form' belongs to no single field, such as a missing clinic, for which there
  // is no input here.
  const general = errorOf('form');
  const place = useInSight<HTMLDivElement>(general);
  // Must stay below the hook calls: React needs the same hooks in the same order on every render,
  // whichever view is returned.
  if (form.isComparing) {
    const { scheduledDate, providerId, bookingType, time } = draft;
    // Spreading `false` adds no key, so a time is handed on for a timed booking alone. Timed at
    // 10:00 gives the day, the doctor and '10:00'; a queue booking gives the day and the doctor,
    // even if the draft still holds a time.
    const agreed = { date: scheduledDate, providerId, ...(bookingType === 'timed' && { time }) };
    // Stays undefined without `onKnown`, and the comparison then offers no button to book for a
    // known patient.
    const begin = onKnown && ((known: Duplicate) => onKnown({ ...agreed, patient: patientOf({ ...known }) }));
    return <DuplicatePatients form={form} onKnown={begin} />;
  }

  // With `noValidate` the browser's own checks are off, so what is missing is reported through
  // `errorOf`. For the day, the form's own message comes before the one about the doctor's
  // availability, which `??` turns to just when the first is null or undefined.
  return (
    <form
      noValidate
      onSubmit={event => {
        // Otherwise the browser would submit the form itself and load a new page.
        event.preventDefault();
        // `currentTarget` is the form the handler sits on, whichever element set off the event. If
        // it holds a refused entry, `book` isn't called and the draft stays as it is.
        if (!holdsRefusedEntry(event.currentTarget)) void form.book();
      }}
    >
      {/* What is changed while it is booked would not be in the booking. */}
      <Stack gap="md" inert={busy}>
        {general && (
          <Alert
            ref={place}
            className="ui-in-sight"
            role="alert"
            color="red"
            icon={<IconAlertTriangle size={18} />}
          >
            {general}
          </Alert>
        )}
        <CallerFields form={form} />
        <SimpleGrid cols={{ base: 1, xs: 2 }}>
          <LoadedSelect
            label="Doctor"
            withAsterisk
            placeholder="Select Doctor"
            from={form.doctors}
            what="doctors"
            value={draft.providerId}
            onChange={form.chooseDoctor}
            error={errorOf('providerId')}
          />
          <LoadedSelect
            label="Department"
            withAsterisk
            placeholder="Select Department"
            from={{
              ...form.departments,
              // A call-in booking names its department by word.
              data: form.departments.data?.map(({ label }) => ({ value: label, label })),
            }}
            what="departments"
            value={draft.department}
            onChange={department => change({ department })}
            error={errorOf('department')}
          />
        </SimpleGrid>
        <BookingTimesFields
          value={draft}
          onChange={change}
          day={form.day}
          errors={{
            scheduledDate:
              errorOf('scheduledDate') ??
              doctorAvailabilityMessage(form.day, form.doctor?.label, draft.scheduledDate),
            time: errorOf('time'),
            toTime: errorOf('toTime'),
          }}
        />
        <SimpleGrid cols={{ base: 1, xs: 3 }}>
          <VillageField
            label="Village"
            value={draft.callerVillage}
            onChange={callerVillage => change({ callerVillage })}
          />
          <PaymentField value={draft.paymentMethod} onChange={paymentMethod => change({ paymentMethod })} />
          <ReminderField value={draft.reminder} onChange={reminder => change({ reminder })} />
        </SimpleGrid>
        <div className="bk-foot">
          {onCancel && (
            <Button variant="default" disabled={busy} onClick={onCancel}>
              Cancel
            </Button>
          )}
          <Button type="submit" loading={busy}>
            Book Call Appointment
          </Button>
        </div>
      </Stack>
    </form>
  );
}

/**
 * `value` is what the draft keeps in `callerPhoneDialCode`, such as '675' for '+675'. It has to
 * differ between countries: Mantine's Select refuses two options of one value, and `countryOf`
 * would find the first for both.
 */
const dialCodes = COUNTRIES.map(({ dialCode, iso }) => ({
  value: digitsOf(dialCode),
  label: `${dialCode} ${iso}`,
}));
const countryOf = (code: string) => COUNTRIES.find(({ dialCode }) => digitsOf(dialCode) === code);

/** By code or by the country's whole name, which the narrow field has no room for. */
const findCountry: OptionsFilter = ({ options, search }) =>
  options.filter(option => {
    // Mantine's type allows groups among the options; they have no `value` and are left out.
    if (!('value' in option)) return false;
    // With a label such as '+675 PG', both '675' and a part of the country's name find the entry.
    const text = `${option.label} ${countryOf(option.value)?.name}`.toLowerCase();
    return text.includes(search.trim().toLowerCase());
  });

/**
 * Mantine's Select means nothing chosen by null, the draft by an empty string, so the gender is
 * turned from one to the other both ways. The country can't be emptied: a null is ignored and the
 * last code stays, so a phone number keeps its dial code.
 */
function CallerFields({ form }: { form: CallInForm }) {
  const { draft, change, errorOf } = form;
  return (
    <SimpleGrid cols={{ base: 1, xs: 2 }}>
      <TextInput
        label="First Name"
        withAsterisk
        value={draft.callerFirstName}
        error={errorOf('callerFirstName')}
        onChange={event => change({ callerFirstName: event.currentTarget.value })}
      />
      <TextInput
        label="Last Name"
        withAsterisk
        value={draft.callerLastName}
        error={errorOf('callerLastName')}
        onChange={event => change({ callerLastName: event.currentTarget.value })}
      />
      <Select
        label="Gender"
        withAsterisk
        placeholder="Select Gender"
        data={gender.options}
        value={draft.callerGender || null}
        error={errorOf('callerGender')}
        onChange={callerGender => change({ callerGender: callerGender ?? '' })}
      />
      <DateInput
        label="Date of Birth"
        withAsterisk
        value={draft.callerDob}
        error={errorOf('callerDob')}
        onChange={event => change({ callerDob: event.target.value })}
      />
      <div className="bk-phone">
        <Select
          label="Country"
          searchable
          allowDeselect={false}
          data={dialCodes}
          filter={findCountry}
          renderOption={({ option }) =>
            `${countryOf(option.value)?.dialCode} ${countryOf(option.value)?.name}`
          }
          comboboxProps={{ width: 240, position: 'bottom-start' }}
          value={draft.callerPhoneDialCode}
          onChange={code => code && change({ callerPhoneDialCode: code })}
        />
        <TextInput
          label="Phone"
          withAsterisk
          type="tel"
          value={draft.callerPhone}
          error={errorOf('callerPhone')}
          onChange={event => change({ callerPhone: event.currentTarget.value })}
        />
      </div>
      <TextInput
        label="Email"
        type="email"
        value={draft.callerEmail}
        onChange={event => change({ callerEmail: event.currentTarget.value })}
      />
    </SimpleGrid>
  );
}
