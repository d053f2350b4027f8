import { Group, Select, SimpleGrid, Stack, Switch, Text, Textarea } from '@mantine/core';
import { useRef, useState } from 'react';
import type { Patient } from '#areas/patients/services/patient';
import { DoctorAwayNotice } from '#areas/patients/shared/care-team/DoctorAwayNotice';
import { PatientPicture } from '#areas/patients/shared/PatientPicture';
import { withDoctorTitle } from '#core/display/names';
import { today } from '#core/kit/dates';
import { getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import { patientName } from '#ui/people/patientFacts';
import { bookedText } from '../appointments/appointmentNames';
import { bookingDisplay } from '../booking/bookingRules';
import { appointmentsService } from '../services/appointmentsService';
import { BOOKABLE_TYPES } from '../vocabulary';
import { useDepartmentChoices } from './bookingLists';
import { clockNow } from './doctorDayRules';
import { LoadedSelect } from './LoadedSelect';
import { checkSchedule, loadProviders, type ScheduleDraft, scheduleRequest } from './scheduleRules';

interface ScheduleAppointmentModalProps {
  isOpen: boolean;
  patient: Patient;
  /** The doctor is settled, and not asked for. */
  doctorId?: string;
  doctorName?: string;
  /** Preset of the department, by identifier or name; it may be changed. */
  lockedDepartment?: string;
  /** Whose doctors are offered while no listed department is chosen. */
  departmentId?: string;
  /** What that one is called: it may take nobody new, and is then on no list. */
  departmentName?: string;
  /** Gets what the server, or the queue, answered; that it is booked, or waits, is said already. */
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
  const { patient, doctorId = '', doctorName, onBooked, onClose, onSkip } = props;
  const [first] = useState<ScheduleDraft>(() => ({
    ...now(),
    type: '',
    department: props.lockedDepartment ?? '',
    reasonForVisit: '',
    isWalkIn: false,
    provider: '',
  }));
  const booked = useRef('');
  const draft = useDraft<ScheduleDraft, unknown>({
    first,
    check: form => checkSchedule(form, providerId),
    save: (form): Promise<unknown> => {
      const request = scheduleRequest(
        { ...form, department: department?.value ?? form.department },
        { patientId: patient._id, providerId, facilityId: getFacilityId(), clinic: getFacilityName() },
      );
      const names = { patientName: patientName(patient), doctorName: doctorName ?? chosen?.label };
      // Lists show the department's name and look for its identifier, which the request holds as the department.
      const display = {
        ...bookingDisplay(request, names),
        ...(request.department && { departmentId: request.department }),
        ...(department && { department: department.label }),
      };
      booked.current = bookedText(display, request.bookingType);
      return appointmentsService.create(request, { localOnlyFields: display });
    },
    done: () => booked.current,
    onDone: onBooked,
    failed: 'Failed to schedule appointment. Please try again.',
  });
  const { values, change, field } = draft;

  const listed = useDepartmentChoices();
  const own = { value: props.departmentId ?? '', label: props.departmentName ?? '' };
  const isMissing = own.label !== '' && listed.data?.every(({ value }) => value !== own.value);
  const departments = isMissing ? { ...listed, data: [own, ...(listed.data ?? [])] } : listed;
  const department = departments.data?.find(({ value, label }) => [value, label].includes(values.department));
  const departmentId = department?.value ?? props.departmentId ?? '';
  const providers = useLoaded({
    choice: [departmentId],
    when: !doctorId,
    load: signal => loadProviders(departmentId, signal),
  });
  const choices = providers.data?.choices ?? [];
  const [only, ...others] = choices;
  const chosen =
    choices.find(({ value }) => value === values.provider) ?? (others.length === 0 ? only : undefined);
  const providerId: string = doctorId || chosen?.value || '';

  const switchWalkIn = (isWalkIn: boolean) =>
    // A walk-in is here now, whatever day was chosen before.
    change({ isWalkIn, type: isWalkIn ? 'walk_in' : '', ...(isWalkIn && now()) });

  return (
    <FormDialog
      title="Schedule Appointment"
      closeLabel="Back"
      size={640}
      draft={draft}
      submit="Book Appointment"
      cancel="Skip"
      onCancel={onSkip}
      onClose={onClose}
    >
      <Stack gap="md">
        <PatientBanner patient={patient} doctorName={doctorName} />
        <Switch
          label="Walk-in Appointment"
          description="(For patients seeking consultation without a pre-booked appointment)"
          checked={values.isWalkIn}
          onChange={event => switchWalkIn(event.currentTarget.checked)}
        />
        <SimpleGrid cols={{ base: 1, xs: 2 }}>
          {!values.isWalkIn && (
            <Select
              label="Appointment Type"
              withAsterisk
              // With the provider there are three fields.
              style={doctorId ? undefined : wide}
              placeholder="Select Type"
              data={BOOKABLE_TYPES}
              {...field('type')}
              value={values.type || null}
            />
          )}
          <LoadedSelect
            label="Department"
            style={doctorId && values.isWalkIn ? wide : undefined}
            placeholder={departments.data?.length === 0 ? 'No departments available' : 'Select Department'}
            disabled={departments.data?.length === 0}
            from={departments}
            what="departments"
            {...field('department')}
            value={department?.value ?? ''}
            clearable
          />
          {!doctorId && (
            <LoadedSelect
              label="Provider"
              withAsterisk
              placeholder="Select Provider"
              from={{ ...providers, data: providers.data?.choices }}
              what="providers"
              {...field('provider')}
              value={chosen?.value ?? ''}
              description={
                providers.data?.noDoctor &&
                'No doctors are assigned to this department yet — add one on its Staff screen or pick another department.'
              }
              inputWrapperOrder={['label', 'input', 'description', 'error']}
            />
          )}
        </SimpleGrid>
        {!values.isWalkIn && (
          <SimpleGrid cols={{ base: 1, xs: 2 }}>
            <DateInput label="Date" withAsterisk max={null} {...field('scheduledDate')} />
            <TimeInput label="Time" clock="computer" {...field('time')} />
          </SimpleGrid>
        )}
        <DoctorAwayNotice
          providerId={providerId}
          doctorName={doctorName ?? chosen?.label}
          date={values.scheduledDate}
        />
        <Textarea
          label="Reason for Visit"
          placeholder="Optional reason for visit"
          autosize
          minRows={2}
          mb="md"
          {...field('reasonForVisit')}
        />
      </Stack>
    </FormDialog>
  );
}

function PatientBanner({ patient, doctorName }: { patient: Patient; doctorName?: string }) {
  const name = patient.name || 'Patient';
  const number = patient.mrn || patient.veltoId;
  return (
    <Group gap="sm" p="sm" className="as-cross">
      <PatientPicture name={name} photo={patient.profilePhoto} size={40} />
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
