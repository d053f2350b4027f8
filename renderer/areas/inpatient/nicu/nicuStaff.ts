import { type StaffRecord, staffOf, staffService } from '#areas/staff/services/staffService';
import { asText } from '#core/kit/answers';

export const nicuStaffName = ({ firstName, lastName, name, username, email }: StaffRecord): string =>
  [firstName, lastName].filter(Boolean).join(' ') ||
  asText(name) ||
  asText(username) ||
  asText(email) ||
  'Unnamed';

export const fetchActiveStaffByRole = async (role: string, signal?: AbortSignal): Promise<StaffRecord[]> =>
  staffOf(await staffService.getAll({ role, limit: 100 }, signal)).filter(
    ({ isActive }) => isActive !== false,
  );

/** Each person once, by the name that is shown. */
export function staffChoices(people: readonly StaffRecord[]): { value: string; label: string }[] {
  const byId = new Map(
    people.map(person => [asText(person.userId) || asText(person.id), nicuStaffName(person)]),
  );
  byId.delete('');
  return [...byId].map(([value, label]) => ({ value, label })).sort((a, b) => a.label.localeCompare(b.label));
}

/** With the present one, also where the list does not hold them. */
export const withPresent = (choices: readonly { value: string; label: string }[], value: string) => [
  { value: '', label: 'Not assigned' },
  ...(value && !choices.some(each => each.value === value)
    ? [{ value, label: 'Current (not in the list)' }]
    : []),
  ...choices,
];
