import { Select, SimpleGrid, Switch, Textarea } from '@mantine/core';
import { COMMON_TYPES } from '#areas/frontdesk/vocabulary';
import { today } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { AppointmentForm } from './appointmentRules';

interface AppointmentStepProps {
  form: AppointmentForm;
  onForm: (changes: Partial<AppointmentForm>) => void;
  departments: readonly { label: string }[];
}

/** The first appointment; a walk-in needs no date. */
export function AppointmentStep({ form, onForm, departments }: AppointmentStepProps) {
  return (
    <>
      <Switch
        label="Walk-in: the patient is waiting now"
        checked={form.isWalkIn}
        mb="md"
        onChange={({ currentTarget: { checked } }) =>
          // Here now, whatever was chosen before.
          onForm({
            isWalkIn: checked,
            type: checked ? 'walk_in' : '',
            date: checked ? '' : today(),
            time: '',
          })
        }
      />
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        {!form.isWalkIn && (
          <Select
            label="Appointment type"
            placeholder="Select"
            required
            data={COMMON_TYPES}
            value={form.type || null}
            onChange={type => onForm({ type: type ?? '' })}
          />
        )}
        <Select
          label="Department"
          placeholder="Any"
          clearable
          searchable
          data={[...new Set(departments.map(({ label }) => label))]}
          value={form.department || null}
          onChange={department => onForm({ department: department ?? '' })}
        />
        {!form.isWalkIn && (
          <>
            <DateInput
              label="Date"
              required
              value={form.date}
              min={today()}
              max=""
              onChange={event => onForm({ date: event.target.value })}
            />
            <TimeInput
              label="Time"
              clock="computer"
              value={form.time}
              onChange={event => onForm({ time: event.target.value })}
            />
          </>
        )}
      </SimpleGrid>
      <Textarea
        label="Reason for the visit"
        rows={2}
        value={form.reason}
        onChange={event => onForm({ reason: event.currentTarget.value })}
      />
    </>
  );
}
