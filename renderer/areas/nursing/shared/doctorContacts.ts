import { careTeamService } from '#areas/patients/services/careTeamService';
import { accountOf, hasRole } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** A doctor as pickers list them. */
export interface DoctorContact extends Fields {
  id: string;
  name: string;
  specialization: string | null;
  department: string | null;
  avatar: string | null;
}

/** One of those who treat the patient, or somebody else of the facility. */
export interface FlagContact extends DoctorContact {
  role?: string;
  isImplicit?: boolean;
  onCareTeam: boolean;
}

const nameIn = (value: unknown) => (isRecord(value) ? value.name : undefined);

/** From a row of the care team or of the staff directory; nothing for one that names nobody. */
export function toDoctorContact<More extends object = object>(
  row: unknown,
  more?: More,
): (DoctorContact & More) | null {
  if (!isRecord(row)) return null;
  const nested = [row.doctor, row.user].find(isRecord);
  const person = nested ?? row;
  const id = asText(firstOf(row.doctorId, row.userId, idOf(nested), nested ? undefined : idOf(row)));
  if (!id) return null;
  const doctor: Fields = isRecord(person.doctor) ? person.doctor : {};
  const nurse: Fields = isRecord(person.nurse) ? person.nurse : {};
  const text = (...values: unknown[]) => asText(firstOf(...values)) || null;
  return {
    id,
    // What is nested may hold no more than a specialty and a picture.
    name: getUserDisplayName(person as NamedPerson) || getUserDisplayName(row, asText(row.doctorName)),
    specialization: text(doctor.specialization, person.specialization, row.specialization),
    department: text(
      nameIn(row.department),
      row.departmentName,
      nameIn(person.department),
      // The directory names it in a word.
      asText(person.department),
    ),
    avatar: text(
      person.profilePicture,
      person.profilePhoto,
      person.avatar,
      person.photo,
      doctor.profilePicture,
      nurse.profilePicture,
    ),
    ...(more as More),
  };
}

const isPrimary = ({ role }: FlagContact) => role === 'primary';

/** Two rows of one doctor are one: an assignment beats what an encounter implies. */
function joined(known: FlagContact, next: FlagContact): FlagContact {
  const keepsKnown = known.isImplicit === next.isImplicit ? isPrimary(known) : !known.isImplicit;
  const departments = [known.department, next.department].flatMap(each => each?.split(', ') ?? []);
  return {
    ...(keepsKnown ? known : next),
    department: [...new Set(departments)].join(', ') || null,
  };
}

export function treatingDoctors(rows: readonly unknown[]): FlagContact[] {
  const found = new Map<string, FlagContact>();
  for (const row of rows) {
    const fields: Fields = isRecord(row) ? row : {};
    const role = asText(fields.role).toLowerCase();
    if (role === 'nurse') continue;
    const more = { role: role || 'consulting', isImplicit: Boolean(fields.isImplicit), onCareTeam: true };
    const contact = toDoctorContact(row, more);
    if (!contact) continue;
    const known = found.get(contact.id);
    found.set(contact.id, known ? joined(known, contact) : contact);
  }
  const all = [...found.values()].sort((a, b) => a.name.localeCompare(b.name));
  return [...all.filter(isPrimary), ...all.filter(each => !isPrimary(each))];
}

export const loadTreatingDoctors = async (patientId: string, signal?: AbortSignal): Promise<FlagContact[]> =>
  treatingDoctors((await careTeamService.getCareTeam(patientId, {}, signal)).active);

export async function loadDoctorDirectory(signal?: AbortSignal): Promise<FlagContact[]> {
  const people = await staffService.getAllPaginatedForNurseDashboard({ role: 'Doctor' }, signal);
  const found = new Map<string, FlagContact>();
  for (const person of people) {
    const id = accountOf(person);
    if (!id || found.has(id) || (person.role && !hasRole(person, 'doctor'))) continue;
    found.set(id, {
      id,
      name: person.name,
      specialization: person.specialization || null,
      department: person.department || null,
      avatar: person.profilePicture || null,
      onCareTeam: false,
    });
  }
  return [...found.values()];
}

/** Everybody in whom each of the words occurs. */
export function searchDoctors(doctors: readonly FlagContact[], search: string): FlagContact[] {
  const words = search.trim().toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return [];
  return doctors.filter(({ name, specialization, department }) => {
    const text = [name, specialization, department].filter(Boolean).join(' ').toLowerCase();
    return words.every(word => text.includes(word));
  });
}
