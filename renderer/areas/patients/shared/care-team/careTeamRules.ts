import { type StaffMember, staffMemberOf } from '#areas/staff/services/staffMember';
import { paddedDay } from '#core/display/dates';
import { asText, type Fields, inside, listOf, recordOf } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { type CareAssignment, careAssignmentOf } from '../../services/careAssignment';

export const CARE_TEAM_ROLES: Readonly<Record<string, { label: string; color: string }>> = {
  primary: { label: 'Primary', color: '#2563EB' },
  consulting: { label: 'Consulting', color: '#7C3AED' },
  admitting: { label: 'Admitting', color: '#059669' },
  referring: { label: 'Referring', color: '#D97706' },
  covering: { label: 'Covering', color: '#6366F1' },
  nurse: { label: 'Nurse', color: '#0D9488' },
};

/** Who has no role is the primary doctor; a role that nobody knows shows as it came. */
export function careTeamRole(code: string | undefined): { label: string; color: string } {
  const role = code || 'primary';
  return Object.hasOwn(CARE_TEAM_ROLES, role) ? CARE_TEAM_ROLES[role]! : { label: role, color: '#64748B' };
}

export const careMemberName = ({ name }: Pick<CareAssignment, 'name'>): string => name || 'Unknown';

const DAY = 86_400_000;

/** How long somebody has been on the team: "Today", "3d ago", "2w ago", then the date. */
export function assignedSinceText(time: string | undefined, now: number = timeNow().getTime()): string {
  const since = parseMoment(time);
  if (!since) return '';
  // A server whose clock runs ahead assigns people in the future.
  const days = Math.max(0, Math.floor((now - since.getTime()) / DAY));
  if (days < 2) return days === 0 ? 'Today' : 'Yesterday';
  if (days < 7) return `${days}d ago`;
  return days < 30 ? `${Math.floor(days / 7)}w ago` : paddedDay(since);
}

export interface NamedDoctor {
  id: string;
  name: string;
}

const named = (id: string, name: string): NamedDoctor | null => (id && name ? { id, name } : null);

/** The primary doctor of a care team's answer, where it names one. */
export function primaryCareTeamDoctor(answer: unknown): NamedDoctor | null {
  const team = listOf(recordOf(answer)?.active).map(careAssignmentOf);
  const primary = team.find(({ role }) => (role || 'primary') === 'primary');
  return primary ? named(primary.doctorId, primary.name) : null;
}

/** Doctors to choose from, each once, by name. */
export function doctorOptionList(doctors: readonly StaffMember[]): NamedDoctor[] {
  const known = new Map<string, NamedDoctor>();
  for (const { userId, name } of doctors) {
    // Appointments and assignments name accounts.
    const option = named(userId, name);
    if (option && !known.has(option.id)) known.set(option.id, option);
  }
  return [...known.values()].sort((a, b) => a.name.localeCompare(b.name));
}

export interface NewbornServices {
  getDoctors: () => Promise<unknown>;
  searchChildren: (query: { search: string; page: number; limit: number }) => Promise<unknown>;
  getBirth: (birthRegistryId: string) => Promise<unknown>;
}

/** Who attended the births of the newborns among some patients: their record names no doctor yet. */
export async function resolveNewbornAttendingDoctors(
  patients: readonly Fields[],
  isNewborn: (patient: Fields) => boolean,
  { getDoctors, searchChildren, getBirth }: NewbornServices,
): Promise<Map<string, NamedDoctor>> {
  const found = new Map<string, NamedDoctor>();
  const newborns = patients.filter(each => each.id && !each.birthAttendingDoctor && isNewborn(each));
  if (newborns.length === 0) return found;
  const answer = await getDoctors().catch(() => undefined);
  if (answer === undefined) return found;
  const doctors = listOf(answer, 'doctors').map(staffMemberOf);
  const names = new Map(doctorOptionList(doctors).map(({ id, name }) => [id, name]));

  const resolve = async (patientId: string) => {
    const children = listOf(await searchChildren({ search: patientId, page: 1, limit: 5 }));
    // The search also finds children whose records only mention this one.
    const birthId = asText(children.find(child => asText(child.patientId) === patientId)?.birthRegistryId);
    const birth = birthId ? recordOf(await getBirth(birthId)) : undefined;
    if (!birth) return;
    const id = asText(birth.attendingClinicianId);
    const doctor = named(id, names.get(id) ?? staffMemberOf(inside(birth.attendingClinician)).name);
    if (doctor) found.set(patientId, doctor);
  };
  await Promise.allSettled(newborns.map(({ id }) => resolve(asText(id))));
  return found;
}
