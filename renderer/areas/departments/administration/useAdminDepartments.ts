import { useMemo } from 'react';
import { consultationRequestsService } from '#areas/doctor/services/consultationRequestsService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { hasRole, isWaiting, type StaffMember } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, recordOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { useLoaded } from '#ui/data/useLoaded';
import { type Department, departmentOf, isSwitchedOff } from '../services/department';
import { departmentsService } from '../services/departmentsService';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { PickedPerson } from './editor/PersonPicker';
import { isHeadUnnamed, leadersById, withHead } from './headRules';
import { pendingByDepartment } from './requests/consultationRules';

const EVERY = { includeDisabled: true, limit: 100 };

/** Where the list with figures fails, the plain one still says which departments there are. */
async function loadDepartments(signal: AbortSignal): Promise<Department[]> {
  try {
    return await departmentsService.getAllV2(EVERY, signal);
  } catch (error) {
    const plain = await departmentsService.getAll({ includeDisabled: true }, signal).catch(() => undefined);
    if (!plain) throw error;
    return plain.map(each => departmentOf(each));
  }
}

const person = (id: unknown, name: string): PickedPerson[] => {
  const known = asText(id);
  return known && name ? [{ id: known, name }] : [];
};

/** Everybody, and before them whoever was added on this device and is not sent yet: only the first page has those. */
async function loadStaff(signal: AbortSignal): Promise<StaffMember[]> {
  const [first, known] = await Promise.all([
    staffService.getPage({ page: 1, limit: 100 }, signal),
    staffService.getAllPaginated({}, signal),
  ]);
  return [...first.rows.filter(isWaiting), ...known];
}

/** Doctors lead by their record, Department Admins by their account. */
function useLeaders(when: boolean) {
  const doctors = useLoaded({
    when,
    load: signal => doctorsService.getEverybody(undefined, signal),
    changes: ['staff'],
  });
  const staff = useLoaded({
    when,
    load: loadStaff,
    changes: ['staff'],
  });
  const known = useMemo(() => {
    const [listed, everybody] = [doctors.data ?? [], staff.data ?? []];
    // The doctors' list lacks whoever was added on this device and is not sent yet.
    const added = everybody.filter(each => isWaiting(each) && hasRole(each, 'doctor'));
    const isAdmin = ({ roles, title }: StaffMember) =>
      [...roles, title].some(each => normalizeRoleName(each) === 'department admin');
    return {
      doctorsList: [
        ...listed.flatMap(doctor => person(idOf(doctor), getUserDisplayName(doctor))),
        ...added.flatMap(({ _id, name }) => person(_id, name)),
      ],
      deptAdminsList: everybody.filter(isAdmin).flatMap(({ userId, name }) => person(userId, name)),
      byId: leadersById(listed, everybody),
    };
  }, [doctors.data, staff.data]);
  return { ...known, doctorsFrom: doctors, adminsFrom: staff };
}

const statsOf = (answer: unknown): Fields => recordOf(answer) ?? {};

/** Everything that the administrators' page shows; each part loads, and fails, by itself. */
export function useAdminDepartments(needsLeaders: boolean) {
  const changes = ['departments', 'staff'];
  const departments = useLoaded({ load: loadDepartments, changes, remember: 'admin departments' });
  const inactive = useLoaded({ load: signal => departmentsService.getInactive(undefined, signal), changes });
  const stats = useLoaded({
    load: async signal => statsOf(await departmentsService.getTopStats(undefined, signal)),
    changes,
  });
  const performance = useLoaded({
    load: async signal => statsOf(await departmentsService.getPerformanceOverview(undefined, signal)),
    changes,
  });
  const consultations = useLoaded({
    load: async signal =>
      pendingByDepartment(await consultationRequestsService.getEverything({ status: 'pending' }, signal)),
    changes: ['consultation-requests'],
  });
  const requests = useLoaded({
    load: signal => departmentWorkspaceService.facilityAccessRequests(signal),
    changes: ['enrolments'],
  });
  const told = departments.data ?? [];
  const leaders = useLeaders(needsLeaders || told.some(isHeadUnnamed));
  const withHeads = (rows: readonly Department[]) => rows.map(each => withHead(each, leaders.byId));

  const listed = withHeads(told);
  const off = new Map(
    [...listed.filter(isSwitchedOff), ...withHeads(inactive.data ?? [])].map(each => [each._id, each]),
  );
  return {
    departments,
    running: listed.filter(each => !isSwitchedOff(each)),
    inactive,
    off: [...off.values()],
    stats,
    performance,
    consultations,
    accessRequests: requests.data?.counts.pending,
    leaders,
    reload: async () => {
      await Promise.all([departments.reload(), inactive.reload(), stats.reload(), performance.reload()]);
    },
  };
}
export type AdminDepartments = ReturnType<typeof useAdminDepartments>;
