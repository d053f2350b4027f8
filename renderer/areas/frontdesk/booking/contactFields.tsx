/*
 * Offers the village, payment and reminder inputs used when booking. Each is controlled from
 * outside through a value and onChange, with an empty string for nothing chosen; only the village
 * suggestions are loaded here.
 */
import { Autocomplete, Select } from '@mantine/core';
import { patientService } from '#areas/patients/services/patientService';
import { listOf, nameIn } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { BOOKING_PAYMENTS } from '../vocabulary';

interface FieldProps {
  value: string;
  onChange: (value: string) => void;
}

/**
 * Entries without a name are dropped and each name is kept once, as Autocomplete does not accept
 * duplicate options.
 */
async function loadVillages(signal: AbortSignal): Promise<string[]> {
  const villages = listOf<unknown>(await patientService.getVillages({}, signal), 'villages');
  return [...new Set(villages.map(each => nameIn(each)).filter(Boolean))];
}

/** Any text; the villages of known patients are offered. */
export function VillageField({ label, value, onChange }: FieldProps & { label: string }) {
  // The suggestions are tied to the facility in session. Until they arrive, or if they fail, the
  // list is empty and typing still works.
  const villages = useLoaded({
    choice: [getFacilityId()],
    load: loadVillages,
    remember: 'front desk villages',
  });
  return (
    <Autocomplete label={label} data={villages.data ?? []} limit={20} value={value} onChange={onChange} />
  );
}

/**
 * Select knows "nothing chosen" as null and the draft as an empty string, so the value is
 * translated both ways.
 */
export const PaymentField = ({ value, onChange }: FieldProps) => (
  <Select
    label="Payment Method"
    placeholder="Not settled yet"
    clearable
    data={BOOKING_PAYMENTS.options}
    value={value || null}
    onChange={next => onChange(next ?? '')}
  />
);

/**
 * "both" has no entry of its own in remindersOf, which answers it with e-mail and SMS together.
 */
const REMINDERS = [
  { value: 'email', label: 'Email' },
  { value: 'sms', label: 'SMS' },
  { value: 'both', label: 'Email and SMS' },
];

export const ReminderField = ({ value, onChange }: FieldProps) => (
  <Select
    label="Reminder"
    placeholder="No reminder"
    clearable
    data={REMINDERS}
    value={value || null}
    onChange={next => onChange(next ?? '')}
  />
);
