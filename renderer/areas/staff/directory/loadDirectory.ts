/*
 * Fetches the two sources of the directory, both as StaffMember. Staff come by the page, filtered
 * by the server; laboratory accounts come as a whole list, are given the directory's role names,
 * and are filtered afterwards by laboratoryAccountsFor with the same query.
 */
import { facilitySettingsService } from '#areas/facility/services/facilitySettingsService';
import { labStaffService } from '#areas/laboratory/services/labStaffService';
import { getAuthToken } from '#core/http/apiClient';
import type { Page } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { setLisTokenProvider } from '#core/lab/lisClient';
import { getFacilityId } from '#core/session/sessionStore';
import { type StaffMember, staffMemberOf } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { DIRECTORY_ROLE_GROUPS, LIS_ROLE_LABELS, roleQuery } from './directoryRules';

export interface DirectoryQuery {
  page: number;
  limit: number;
  search?: string;
  role: string;
  group: string;
  /**
   * Used only when departmentId is missing.
   */
  department?: string;
  departmentId?: string;
}

/** One page of everybody who works here. */
export async function loadDirectoryPage(
  asked: DirectoryQuery,
  signal?: AbortSignal,
): Promise<Page<StaffMember>> {
  const { page, limit, search, role, group, department, departmentId } = asked;
  const query = roleQuery(role, group);
  // Lab Receptionist stands for no role of this server: an empty page is the answer, without a
  // request. An undefined query goes on and asks without a role.
  if (query === null) return { rows: [], total: 0 };
  return staffService.getPage(
    {
      page,
      limit,
      search,
      role: query,
      ...(departmentId ? { departmentId } : department && { department }),
    },
    signal,
  );
}

/** Accounts that only the laboratory's own server has, for whom they are looked up here and never changed. */
export async function loadLaboratoryAccounts(signal?: AbortSignal): Promise<StaffMember[]> {
  const laboratory = await facilitySettingsService.getDefaultLaboratory(getFacilityId() ?? '', signal);
  if (!laboratory) return [];
  // The laboratory takes the hospital's session.
  setLisTokenProvider(getAuthToken);
  // The token provider has to be set before this request.
  const people = await labStaffService.listByLaboratory(laboratory.id, { status: 'active' });
  return people
    .filter(({ isActive }) => isActive)
    .map(person => ({
      ...staffMemberOf({ ...person, department: person.departmentName, profilePicture: person.avatarUrl }),
      role: LIS_ROLE_LABELS[person.role] ?? 'Lab Technician',
    }));
}

/** Those of them whom the filters of the page leave. */
export const laboratoryAccountsFor = (
  people: readonly StaffMember[],
  { search = '', role, group, department, departmentId }: DirectoryQuery,
): StaffMember[] => {
  // Within one department these accounts are left out altogether.
  if (department || departmentId) return [];
  // A chosen role outweighs its group, as in roleQuery. The comparison works on the names given by
  // LIS_ROLE_LABELS: LAB_TECH has become Lab Technician by now. The tab All has no list and lets
  // all roles through.
  const roles = role ? [role] : DIRECTORY_ROLE_GROUPS[group];
  return people.filter(
    person =>
      (!roles || roles.includes(person.role)) &&
      holdsTyped([person.name, person.email, person.role].join(' '), search),
  );
};
