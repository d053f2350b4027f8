import {
  DEPARTMENT_MEMBER_ROLES,
  presetOf,
  RECORD_TABS,
  type RecordTab,
  type TabAccess,
} from '#areas/departments/services/memberRoles';
import { accountName, accountsOf, isAdmin, isMember, isPlatformAdmin, roleName } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department, Ward } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import type { DepartmentMemberRow } from './departmentFigures';
import { governs } from './levels';

export interface Member extends DepartmentMemberRow {
  /** "department_admin" or "member". */
  memberRole?: string;
  isPrimaryAdmin?: boolean;
  preset?: string;
  /** Set where single parts were decided by hand. */
  tabAccess?: Readonly<Record<string, TabAccess | boolean>>;
  /** active, suspended, removed */
  status: string;
  expiresAt?: string;
  facilityId?: string;
  [more: string]: unknown;
}

type Tabs = Record<RecordTab, TabAccess>;
const everyTab = (level: TabAccess) => Object.fromEntries(RECORD_TABS.map(tab => [tab, level])) as Tabs;

const rowsOf = (call: Call, departmentId: string) =>
  call.table<Member>('ehr:department-members').by('departmentId', departmentId);

/** Who treats patients is a member where they work, as long as nobody has decided otherwise; the kitchen is not. */
const treats = ({ role }: StaffMember): boolean => ['doctor', 'nurse'].includes(presetOf(role));

const byWork = ({ userId, role, departmentId, facilityId }: StaffMember): Member => ({
  departmentId,
  userId,
  memberRole: 'member',
  preset: presetOf(role),
  status: 'active',
  facilityId,
});

/** Everybody who may use a department's workspace, also whoever is suspended. */
export function membersOf(call: Call, departmentId: string): Member[] {
  const decided = rowsOf(call, departmentId);
  const known = new Set(decided.map(({ userId }) => userId));
  const others = call
    .table<StaffMember>('ehr:staff')
    .by('departmentId', departmentId)
    .filter(person => person.userId && treats(person) && !known.has(person.userId));
  return [...decided.filter(({ status }) => status !== 'removed'), ...others.map(byWork)];
}

function memberIn(call: Call, departmentId: string, userId: string): Member | undefined {
  const row = rowsOf(call, departmentId).find(each => each.userId === userId);
  if (row) return row.status === 'removed' ? undefined : row;
  const person = call.table<StaffMember>('ehr:staff').first('userId', userId);
  return person?.departmentId === departmentId && treats(person) ? byWork(person) : undefined;
}

export const isExpired = ({ expiresAt }: Member): boolean =>
  Boolean(expiresAt && expiresAt < new Date().toISOString());

/** Who runs a department: its head, and those administrators whose access holds. */
export function leadersOf(call: Call, { _id, headOfDepartmentId }: Department): string[] {
  const admins = membersOf(call, _id).filter(
    each => each.memberRole === 'department_admin' && each.status === 'active' && !isExpired(each),
  );
  const leaders = [headOfDepartmentId, ...admins.map(({ userId }) => userId)];
  return [...new Set(leaders.filter(Boolean).map(String))];
}

/** Who answers for a department: its head; where it has none, its administrators. */
export function headsOf(call: Call, department: Department | undefined): string[] {
  if (!department) return [];
  const { headOfDepartmentId } = department;
  return headOfDepartmentId ? [String(headOfDepartmentId)] : leadersOf(call, department);
}

/** What a member sees and changes; an administrator of the department everything. */
export function accessOfMember(member: Member): { tabs: Tabs; export: boolean } {
  if (member.memberRole === 'department_admin') return { tabs: everyTab('edit'), export: true };
  const { export: mayExport, ...tabs } = {
    ...everyTab('none'),
    export: false,
    ...DEPARTMENT_MEMBER_ROLES[member.preset ?? '']?.access,
    ...member.tabAccess,
  };
  return { tabs: tabs as Tabs, export: mayExport === true };
}

export interface Access {
  source: string;
  tabs: Tabs;
  export: boolean;
  canManageMembers: boolean;
  canAppointAdmins: boolean;
}

const isSuperAdmin = ({ user }: Call) => user.roles.some(role => roleName(role) === 'super admin');

/** What the signed-in person may do in a department, and why. Of a confidential one only its members see patients. */
export function accessIn(call: Call, department: Department): Access {
  const { user } = call;
  const none = {
    tabs: everyTab('none'),
    export: false,
    canManageMembers: false,
    canAppointAdmins: false,
  };
  const member = memberIn(call, department._id, user._id);
  // Who governs a hospital without working there could enter themselves.
  const worksHere = !isPlatformAdmin(user) || isMember(user, department.facilityId);
  const isOpen = worksHere && member?.status === 'active' && !isExpired(member);
  const own = isOpen ? accessOfMember(member) : undefined;
  if (department.headOfDepartmentId === user._id) {
    const rights = { export: true, canManageMembers: true, canAppointAdmins: true };
    return { source: 'head_of_department', tabs: everyTab('edit'), ...rights };
  }
  if (isSuperAdmin(call)) {
    const seen = department.confidential ? own : { tabs: everyTab('edit'), export: true };
    return { ...none, ...seen, source: 'super_admin', canManageMembers: true, canAppointAdmins: true };
  }
  if (own && member?.memberRole === 'department_admin')
    return { ...none, ...own, source: 'department_admin', canManageMembers: true };
  if (own) return { ...none, ...own, source: 'member' };
  const looking = everyTab(department.confidential ? 'none' : 'view');
  if (isPlatformAdmin(user)) return { ...none, source: 'platform_admin', tabs: looking };
  if (isAdmin(user)) return { ...none, source: 'admin_view', tabs: looking };
  return { ...none, source: 'none' };
}

/** Where somebody works, by the names that requests carry: departments, and their wards. */
export function ownPlaces(call: Call): string[] {
  const own = call
    .table<Department>('ehr:departments')
    .by('facilityId', call.facilityId)
    .filter(each => /member|department/.test(accessIn(call, each as Department).source));
  const ids = own.map(({ _id }) => _id);
  const wards = call.table<Ward>('ehr:wards').by('facilityId', call.facilityId);
  return [...own, ...wards.filter(ward => ids.includes(ward.departmentId))].map(({ name }) => name);
}

/** Whose facility it is: a platform administrator may look into another one's departments, and changes nothing there. */
export function facilityAsked(call: Call): string {
  const { supportFacilityId } = call.query;
  if (!supportFacilityId) return call.facilityId;
  const country = call.table<{ countryCode?: string }>('ehr:facilities').get(supportFacilityId)?.countryCode;
  if (!isPlatformAdmin(call.user) || !governs(call, country))
    refuse(403, 'Only platform administrators of its country look into other facilities');
  return supportFacilityId;
}

export function departmentAsked(call: Call): Department & Row {
  const { id } = call.params as { id?: string };
  const department = call.table<Department>('departments').get(id);
  return department?.facilityId === facilityAsked(call) ? department : refuse(404, 'Department not found');
}

const isWrite = (level: TabAccess) => level === 'edit';

/** The department, if the person may see (or change) this part of its patients' records. */
export function needTab(call: Call, tab: RecordTab | 'any', level: 'view' | 'edit' = 'view') {
  const department = departmentAsked(call);
  const access = accessIn(call, department);
  const wanted = tab === 'any' ? RECORD_TABS : [tab];
  const hasIt = wanted.some(
    each => access.tabs[each] === 'edit' || (level === 'view' && access.tabs[each] === 'view'),
  );
  if (!hasIt)
    refuse(403, `You may not ${isWrite(level) ? 'change' : 'see'} this in ${department.name}`, {
      code: 'DEPARTMENT_ACCESS',
    });
  if (isWrite(level)) needWritable(call, department);
  return { department, access };
}

export function needWritable(call: Call, department: Department): void {
  if (call.query.supportFacilityId) refuse(403, 'Nothing can be changed in the support view');
  if (['disabled', 'locked_off'].includes(String(department.state)))
    refuse(422, `${department.name} is switched off: its records can only be read`, {
      code: 'DEPARTMENT_DISABLED',
    });
}

/** For what only those who run the department do; administrators of the facility too. */
export function needManager(call: Call, right: 'canManageMembers' | 'canAppointAdmins' = 'canManageMembers') {
  const department = departmentAsked(call);
  const access = accessIn(call, department);
  if (call.query.supportFacilityId && call.query.supportFacilityId !== call.facilityId)
    return { department, access };
  if (!access[right] && !isAdmin(call.user))
    refuse(403, `Only those who run ${department.name} may do that`, { code: 'DEPARTMENT_ACCESS' });
  return { department, access };
}

/** Whether somebody answers for a department what is asked of it, such as a referral. */
export function decidesIn(call: Call, departmentId: unknown): boolean {
  const department = call.table<Department>('ehr:departments').get(departmentId);
  return Boolean(department && accessIn(call, department).tabs.followup === 'edit');
}

/** Who has an account: as the directory of staff knows them, else as they sign in. */
export function personOf(call: Call, userId: unknown): Fields {
  const found = call.table<StaffMember & Fields>('ehr:staff').first('userId', userId);
  const account = found ? undefined : accountsOf(call.world).get(userId);
  const { firstName, lastName, email } = found ?? account ?? {};
  const name = found?.name ?? (account && accountName(account));
  const role = found?.role ?? account?.roles[0];
  return { userId, name, displayName: name, firstName, lastName, email, role, roles: role };
}

/** Whoever heads a department sees its patients in any case: "removed" would not be true. */
export function needNoHead(call: Call, department: Department, userId: unknown): void {
  if (department.headOfDepartmentId === userId)
    refuse(422, `${String(personOf(call, userId).name)} heads ${department.name}: name another head first`, {
      code: 'HEADS_DEPARTMENT',
    });
}
