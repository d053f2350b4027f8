import { consultationRequestsService } from '#areas/doctor/services/consultationRequestsService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, recordOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { useLoaded } from '#ui/data/useLoaded';
import { type Department, departmentOf, isSwitchedOff } from '../services/department';
import { departmentsService } from '../services/departmentsService';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { PickedPerson } from './editor/PersonPicker';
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

/** Doctors lead by their record, Department Admins by their account. */
async function loadLeaders(signal: AbortSignal) {
  const [doctors, staff] = await Promise.all([
    doctorsService.getEverybody(undefined, signal),
    staffService.getAllPaginated({}, signal),
  ]);
  return {
    doctorsList: doctors.flatMap(doctor => person(idOf(doctor), getUserDisplayName(doctor))),
    deptAdminsList: staff
      .filter(({ roles, title }) =>
        [...roles, title].some(each => normalizeRoleName(each) === 'department admin'),
      )
      .flatMap(({ userId, name }) => person(userId, name)),
  };
}

const statsOf = (answer: unknown): Fields => recordOf(answer) ?? {};

/** Everything that the administrators' page shows; each part loads, and fails, by itself. */
export function useAdminDepartments(isEditing: boolean) {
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
  const leaders = useLoaded({ when: isEditing, load: loadLeaders, changes: ['staff'] });

  const listed = departments.data ?? [];
  const off = new Map(
    [...listed.filter(isSwitchedOff), ...(inactive.data ?? [])].map(each => [each._id, each]),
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
