import { resolveStaffUserId, type StaffMember, staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName, withDoctorTitle } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import type { Surgeon } from '../bookings/bookingFormRules';

interface PersonOption {
  /** The account, under which the surgeon's own list looks for operations. */
  value: string;
  label: string;
}

const labelOf = (name?: string) => withDoctorTitle(name) || 'Unknown';

const optionOf = (person: StaffMember): PersonOption => ({
  value: resolveStaffUserId(person),
  label: labelOf(person.name),
});

const options = (people: readonly StaffMember[]) =>
  [...new Map(people.map(optionOf).map(each => [each.value, each])).values()]
    .filter(({ value }) => value)
    .sort((a, b) => a.label.localeCompare(b.label));

/** Whoever operates: a caesarean is done by an obstetrician. */
const OPERATING = ['surgery', 'obstetrics'];

interface Surgeons {
  group: string;
  items: PersonOption[];
}

/** Surgeons, those on shift first; doctors where nobody is registered as a surgeon. */
export async function loadSurgeons(signal?: AbortSignal): Promise<Surgeons[]> {
  const find = async (more = {}) => {
    const found = OPERATING.map(specialization =>
      staffService.getAll({ specialization, status: 'active', limit: 100, ...more }, signal),
    );
    return options((await Promise.all(found)).flat());
  };
  const [present, all] = await Promise.all([find({ onShift: true }), find()]);
  if (all.length === 0) {
    const doctors = await staffService.getAll({ role: 'Doctor', status: 'active', limit: 100 }, signal);
    return [{ group: 'Doctors (no surgeons set up)', items: options(doctors) }];
  }
  const known = new Set(present.map(({ value }) => value));
  return [
    { group: 'On shift now', items: present },
    { group: 'Other surgeons', items: all.filter(({ value }) => !known.has(value)) },
  ].filter(({ items }) => items.length > 0);
}

/** Whoever asks for a theatre often operates, whatever they are registered as. */
export const withYou = (groups: readonly Surgeons[], you: Surgeon): Surgeons[] => {
  const value = idOf(you);
  const others = groups.map(({ group, items }) => ({
    group,
    items: items.filter(each => each.value !== value),
  }));
  return [
    { group: 'You', items: [{ value, label: labelOf(getUserDisplayName(you)) }] },
    ...others.filter(({ items }) => items.length > 0),
  ];
};
