/*
 * Builds the lists of doctors from which a nurse picks whom to flag. The care team's rows are
 * merged into one contact per account with the primary doctors in front, while the directory is
 * made of staff records and marks its people as not on the care team. Both give the same shape, so
 * searchDoctors can filter either.
 */
import type { CareAssignment } from '#areas/patients/services/careAssignment';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { accountOf, hasRole } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';

/** A doctor as pickers list them: one of those who treat the patient, or somebody else of the facility. */
export interface FlagContact {
  /** The account. */
  id: string;
  name: string;
  specialization: string;
  department: string;
  departmentId?: string;
  avatar: string;
  role?: string;
  isImplicit?: boolean;
  onCareTeam: boolean;
}

const isPrimary = ({ role }: FlagContact) => role === 'primary';

/** Two rows of one doctor are one: an assignment beats what an encounter implies. */
function joined(known: FlagContact, next: FlagContact): FlagContact {
  // With the same origin a primary row that is already known stays, else the newer row wins; with
  // different origins the explicit one wins.
  const keepsKnown = known.isImplicit === next.isImplicit ? isPrimary(known) : !known.isImplicit;
  // A known row may itself be the result of a merge, so "Surgery, Medicine" is split again before
  // duplicates are dropped.
  const departments = [known.department, next.department].flatMap(each => each.split(', ')).filter(Boolean);
  return { ...(keepsKnown ? known : next), department: [...new Set(departments)].join(', ') };
}

export function treatingDoctors(team: readonly CareAssignment[]): FlagContact[] {
  const found = new Map<string, FlagContact>();
  for (const { doctorId: id, role, name, specialization, isImplicit, ...member } of team) {
    // Without an account nobody can be written to, and nurses of the team are no doctors to flag.
    if (!id || role === 'nurse') continue;
    const contact = {
      id,
      name,
      specialization,
      isImplicit,
      role: role || 'consulting',
      onCareTeam: true,
      department: member.department || member.ownDepartment,
      departmentId: member.departmentId,
      avatar: member.picture,
    };
    const known = found.get(id);
    found.set(id, known ? joined(known, contact) : contact);
  }
  const all = [...found.values()].sort((a, b) => a.name.localeCompare(b.name));
  // Both filters keep the order by name, so each of the two groups stays alphabetical.
  return [...all.filter(isPrimary), ...all.filter(each => !isPrimary(each))];
}

export const loadTreatingDoctors = async (patientId: string, signal?: AbortSignal): Promise<FlagContact[]> =>
  treatingDoctors((await careTeamService.getCareTeam(patientId, {}, signal)).active);

export async function loadDoctorDirectory(signal?: AbortSignal): Promise<FlagContact[]> {
  const people = await staffService.getAllPaginatedForNurseDashboard({ role: 'Doctor' }, signal);
  const found = new Map<string, FlagContact>();
  for (const person of people) {
    const id = accountOf(person);
    // The first row of an account wins. A row without a role is kept, since the request already
    // asked for doctors.
    if (!id || found.has(id) || (person.role && !hasRole(person, 'doctor'))) continue;
    found.set(id, {
      id,
      name: person.name,
      specialization: person.specialization,
      department: person.department,
      departmentId: person.departmentId,
      avatar: person.profilePicture,
      onCareTeam: false,
    });
  }
  return [...found.values()];
}

/** Everybody in whom each of the words occurs. */
export function searchDoctors(doctors: readonly FlagContact[], search: string): FlagContact[] {
  const words = search.trim().toLowerCase().split(/\s+/).filter(Boolean);
  // A blank search finds nobody; without this line every() on no words would let the whole list
  // through.
  if (words.length === 0) return [];
  return doctors.filter(({ name, specialization, department }) => {
    const text = [name, specialization, department].filter(Boolean).join(' ').toLowerCase();
    return words.every(word => text.includes(word));
  });
}
