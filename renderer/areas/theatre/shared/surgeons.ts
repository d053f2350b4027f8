import { resolveStaffUserId, type StaffMember, staffService } from '#areas/staff/services/staffService';

interface PersonOption {
  /** The account, under which the surgeon's own list looks for operations. */
  value: string;
  label: string;
}

const optionOf = (person: StaffMember): PersonOption => ({
  value: resolveStaffUserId(person),
  label: person.name ? `Dr. ${person.name.replace(/^dr\.?\s+/i, '')}` : 'Unknown',
});

const options = (people: readonly StaffMember[]) =>
  people
    .map(optionOf)
    .filter(({ value }) => value)
    .sort((a, b) => a.label.localeCompare(b.label));

/** Surgeons, those on shift first; doctors where nobody is registered as a surgeon. */
export async function loadSurgeons(
  signal?: AbortSignal,
): Promise<{ group: string; items: PersonOption[] }[]> {
  const query = { specialization: 'surgery', status: 'active', limit: 100 };
  const [onShift, all] = await Promise.all([
    staffService.getAll({ ...query, onShift: true }, signal),
    staffService.getAll(query, signal),
  ]);
  if (all.length === 0) {
    const doctors = await staffService.getAll({ role: 'Doctor', status: 'active', limit: 100 }, signal);
    return [{ group: 'Doctors (no surgeons set up)', items: options(doctors) }];
  }
  const present = options(onShift);
  const known = new Set(present.map(({ value }) => value));
  return [
    { group: 'On shift now', items: present },
    { group: 'Other surgeons', items: options(all).filter(({ value }) => !known.has(value)) },
  ].filter(({ items }) => items.length > 0);
}
