import { paddedDay } from '#core/display/dates';
import { asText, type Fields, firstOf, idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { CareAssignment } from '../../services/careTeamService';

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

/** The professional record where the user's record holds one, else the user. */
const personOf = (user: Fields): Fields => [user.doctor, user.nurse].find(isRecord) ?? user;

const fullNameOf = ({ firstName, lastName }: Fields) => [firstName, lastName].map(asText).join(' ').trim();

export function careMemberName({ doctor, doctorName }: CareAssignment): string {
  if (!isRecord(doctor)) return doctorName || 'Unknown';
  return fullNameOf(personOf(doctor)) || asText(doctor.email) || 'Unknown';
}

export function careMemberSpecialty({ doctor, specialization }: CareAssignment): string {
  const user = isRecord(doctor) ? doctor : {};
  const own = isRecord(user.doctor)
    ? user.doctor.specialization
    : isRecord(user.nurse)
      ? user.nurse.nursingLevel
      : user.specialization;
  return asText(firstOf(own, specialization));
}

export const careMemberPicture = ({ doctor }: CareAssignment): string =>
  asText(firstOf(doctor?.profilePicture, doctor?.profilePhoto, doctor?.avatar));

const DAY = 86_400_000;

/** How long somebody has been on the team: "Today", "3d ago", "2w ago", then the date. */
export function assignedSinceText(time: string | undefined, now: number = Date.now()): string {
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
  const primary = listOf<CareAssignment>(recordOf(answer)?.active).find(
    member => (member.role || 'primary') === 'primary',
  );
  if (!primary) return null;
  const user = isRecord(primary.doctor) ? primary.doctor : {};
  return named(asText(firstOf(primary.doctorId, user.id)), fullNameOf(personOf(user)) || asText(user.email));
}

/** The user behind a doctor's record: appointments and assignments name users. */
const userIdOf = ({ user, userId }: Fields): string => idOf(user) || asText(userId);

const doctorNameOf = (doctor: Fields): string =>
  asText(firstOf(doctor.fullName, doctor.name)) || fullNameOf(doctor);

/** Doctors to choose from, each once, by name. */
export function doctorOptionList(doctors: readonly Fields[]): NamedDoctor[] {
  const known = new Map<string, NamedDoctor>();
  for (const doctor of doctors) {
    const option = named(userIdOf(doctor), doctorNameOf(doctor));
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
  const names = new Map(doctorOptionList(listOf(answer, 'doctors')).map(({ id, name }) => [id, name]));

  const resolve = async (patientId: string) => {
    const children = listOf(await searchChildren({ search: patientId, page: 1, limit: 5 }));
    // The search also finds children whose records only mention this one.
    const birthId = asText(children.find(child => asText(child.patientId) === patientId)?.birthRegistryId);
    const birth = birthId ? recordOf(await getBirth(birthId)) : undefined;
    if (!birth) return;
    const id = asText(birth.attendingClinicianId);
    const clinician = isRecord(birth.attendingClinician) ? birth.attendingClinician : {};
    const doctor = named(id, names.get(id) ?? doctorNameOf(clinician));
    if (doctor) found.set(patientId, doctor);
  };
  await Promise.allSettled(newborns.map(({ id }) => resolve(asText(id))));
  return found;
}
