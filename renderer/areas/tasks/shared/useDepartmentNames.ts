import { departmentsOf, departmentsService } from '#areas/departments/services/departmentsService';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';

/** The names of the facility's departments, for fields that hold a name. */
export function useDepartmentNames(): string[] {
  const departments = useLoaded({
    load: async signal => departmentsOf(await departmentsService.getAll(undefined, signal)),
    remember: 'task departments',
  });
  return [...new Set((departments.data ?? []).map(({ name }) => asText(name)).filter(Boolean))];
}
