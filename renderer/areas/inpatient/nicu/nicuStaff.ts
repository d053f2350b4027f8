import { accountOf, type StaffMember } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';

export const fetchActiveStaffByRole = async (role: string, signal?: AbortSignal): Promise<StaffMember[]> =>
  (await staffService.getAll({ role, limit: 100 }, signal)).filter(({ isActive }) => isActive);

/** Each person once, by the name that is shown. */
export function staffChoices(people: readonly StaffMember[]): { value: string; label: string }[] {
  const byId = new Map(people.map(person => [accountOf(person), person.name || 'Unnamed']));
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
