import { Autocomplete, Select } from '@mantine/core';
import { patientService } from '#areas/patients/services/patientService';
import { listOf, nameIn } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';

interface FieldProps {
  value: string;
  onChange: (value: string) => void;
}

async function loadVillages(signal: AbortSignal): Promise<string[]> {
  const villages = listOf<unknown>(await patientService.getVillages({}, signal), 'villages');
  return [...new Set(villages.map(each => nameIn(each)).filter(Boolean))];
}

/** Any text; the villages of known patients are offered. */
export function VillageField({ label, value, onChange }: FieldProps & { label: string }) {
  const villages = useLoaded({
    choice: [getFacilityId()],
    load: loadVillages,
    remember: 'front desk villages',
  });
  return (
    <Autocomplete label={label} data={villages.data ?? []} limit={20} value={value} onChange={onChange} />
  );
}

const PAYMENT_METHODS = [
  { value: 'cash', label: 'Cash' },
  { value: 'credit_card', label: 'Credit card' },
  { value: 'debit_card', label: 'Debit card' },
  { value: 'bank_transfer', label: 'Bank transfer' },
  { value: 'mobile_money', label: 'Mobile money' },
  { value: 'insurance', label: 'Insurance' },
];

export const PaymentField = ({ value, onChange }: FieldProps) => (
  <Select
    label="Payment Method"
    placeholder="Not settled yet"
    clearable
    data={PAYMENT_METHODS}
    value={value || null}
    onChange={next => onChange(next ?? '')}
  />
);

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
