import { Button, Group, Select, SimpleGrid, Stack, Switch, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { type PatientRecord, recordIdOf } from '#areas/patients/services/patientRecord';
import { PatientPicture } from '#areas/patients/shared/PatientPicture';
import { asText, firstOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { DateInput } from '#ui/inputs/DateInput';
import { patientName } from '#ui/people/patientFacts';
import { bookingDisplay } from '../booking/bookingRules';
import { appointmentsService } from '../services/appointmentsService';
import { BOOKABLE_TYPES } from '../vocabulary';
import { withDoctorTitle } from './appointmentRules';
import { useDepartmentChoices } from './bookingLists';
import { clockNow } from './doctorDayRules';
import { LoadedSelect } from './LoadedSelect';
import { checkSchedule, loadProviders, type ScheduleDraft, scheduleRequest } from './scheduleRules';

interface ScheduleAppointmentModalProps {
  isOpen: boolean;
  patient: PatientRecord;
  /** The doctor is settled, and not asked for. */
  doctorId?: string;
  doctorName?: string;
  /** Preset of the department, by identifier or name; it may be changed. */
  lockedDepartment?: string;
  /** Whose doctors are offered while no listed department is chosen. */
  departmentId?: string;
  /** Gets what the server, or the queue, answered. */
  onBooked: (result: unknown) => void;
  onSkip?: () => void;
  onClose: () => void;
}

/** Books one appointment for a patient who is chosen already. The caller closes it. */
export function ScheduleAppointmentModal(props: ScheduleAppointmentModalProps) {
  return props.isOpen ? <ScheduleAppointmentDialog {...props} /> : null;
}

const wide = { gridColumn: '1 / -1' };
const now = () => ({ scheduledDate: today(), time: clockNow() });

function ScheduleAppointmentDialog(props: ScheduleAppointmentModalProps) {
  const { patient, doctorId = '', doctorName, onBooked, onClose, onSkip = onClose } = props;
  const [draft, setDraft] = useState<ScheduleDraft>(() => ({
    ...now(),
    type: '',
    department: props.lockedDepartment ?? '',
    reasonForVisit: '',
    isWalkIn: false,
  }));
  const [provider, setProvider] = useState('');
  const change = (fields: Partial<ScheduleDraft>) => setDraft(before => ({ ...before, ...fields }));

  const departments = useDepartmentChoices();
  const department = departments.data?.find(({ value, label }) => [value, label].includes(draft.department));
  const departmentId = department?.value ?? props.departmentId ?? '';
  const providers = useLoaded({
    choice: [departmentId],
    when: !doctorId,
    load: signal => loadProviders(departmentId, signal),
  });
  const choices = providers.data?.choices ?? [];
  const [only, ...others] = choices;
  const chosen = choices.find(({ value }) => value === provider) ?? (others.length === 0 ? only : undefined);
  const providerId = doctorId || chosen?.value || '';

  const book = useAction(
    async () => {
      const problem = checkSchedule(draft, providerId);
      if (problem) throw new Error(problem);
      const patientId = recordIdOf(patient) ?? asText(firstOf(patient._id, patient.id));
      const request = scheduleRequest(
        { ...draft, department: department?.value ?? draft.department },
        { patientId, providerId, facilityId: getFacilityId(), clinic: getFacilityName() },
      );
      const names = { patientName: patientName(patient), doctorName: doctorName ?? chosen?.label };
      return appointmentsService.create(request, { localOnlyFields: bookingDisplay(request, names) });
    },
    { onDone: onBooked, failed: 'Failed to schedule appointment. Please try again.' },
  );

  const switchWalkIn = (isWalkIn: boolean) =>
    // A walk-in is here now, whatever day was chosen before.
    change({ isWalkIn, type: isWalkIn ? 'walk_in' : '', ...(isWalkIn && now()) });

  return (
    <Dialog
      title="Schedule Appointment"
      closeLabel="Back"
      size={640}
      onClose={onClose}
      onSubmit={() => void book.run()}
      busy={book.busy}
      foot={
        <>
          <Button variant="default" disabled={book.busy} onClick={onSkip}>
            Skip
          </Button>
          <Button type="submit" disabled={book.busy}>
            {book.busy ? 'Booking...' : 'Book Appointment'}
          </Button>
        </>
      }
    >
      <Stack gap="md">
        <PatientBanner patient={patient} doctorName={doctorName} />
        <Switch
          label="Walk-in Appointment"
          description="(For patients seeking consultation without a pre-booked appointment)"
          checked={draft.isWalkIn}
          onChange={event => switchWalkIn(event.currentTarget.checked)}
        />
        <SimpleGrid cols={{ base: 1, xs: 2 }}>
          {!draft.isWalkIn && (
            <Select
              label="Appointment Type"
              withAsterisk
              // With the provider there are three fields.
              style={doctorId ? undefined : wide}
              placeholder="Select Type"
              data={BOOKABLE_TYPES}
              value={draft.type || null}
              onChange={type => change({ type: type ?? '' })}
            />
          )}
          <LoadedSelect
            label="Department"
            style={doctorId && draft.isWalkIn ? wide : undefined}
            placeholder={departments.data?.length === 0 ? 'No departments available' : 'Select Department'}
            disabled={departments.data?.length === 0}
            from={departments}
            what="departments"
            value={department?.value ?? ''}
            onChange={value => change({ department: value })}
            clearable
          />
          {!doctorId && (
            <LoadedSelect
              label="Provider"
              withAsterisk
              placeholder="Select Provider"
              from={{ ...providers, data: providers.data?.choices }}
              what="providers"
              value={chosen?.value ?? ''}
              onChange={setProvider}
              description={
                providers.data?.noDoctor &&
                'No doctors are assigned to this department yet — add one on its Staff screen or pick another department.'
              }
              inputWrapperOrder={['label', 'input', 'description', 'error']}
            />
          )}
        </SimpleGrid>
        {!draft.isWalkIn && (
          <SimpleGrid cols={{ base: 1, xs: 2 }}>
            <DateInput
              label="Date"
              withAsterisk
              max={null}
              value={draft.scheduledDate}
              onChange={event => change({ scheduledDate: event.target.value })}
            />
            <TextInput
              label="Time"
              type="time"
              value={draft.time}
              onChange={event => change({ time: event.currentTarget.value })}
            />
          </SimpleGrid>
        )}
        <Textarea
          label="Reason for Visit"
          placeholder="Optional reason for visit"
          autosize
          minRows={2}
          value={draft.reasonForVisit}
          onChange={event => change({ reasonForVisit: event.currentTarget.value })}
        />
        <ActionError of={book} mb={0} />
      </Stack>
    </Dialog>
  );
}

function PatientBanner({ patient, doctorName }: { patient: PatientRecord; doctorName?: string }) {
  const name = asText(patient.name) || 'Patient';
  const number = asText(firstOf(patient.mrn, patient.veltoId));
  return (
    <Group gap="sm" p="sm" className="as-cross">
      <PatientPicture name={name} photo={patient.avatar || patient.profilePhoto} size={40} />
      <div>
        <Text fw={600} size="sm">
          {name}
        </Text>
        <Text size="xs" c="dimmed">
          {[number && `ID: ${number}`, doctorName && withDoctorTitle(doctorName)].filter(Boolean).join(' · ')}
        </Text>
      </div>
    </Group>
  );
}
