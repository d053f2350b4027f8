import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { useTableView } from '#ui/table/useTableView';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import {
  DEPARTMENT_LIST_FILTERS,
  type DepartmentListFilters,
  readDepartmentListFilters,
  storeDepartmentListFilters,
  toEnrolmentQuery,
} from './listFilters';

interface PatientListOptions {
  departmentId: string;
  /** Only the patients of this case officer; their list begins without the department's filters. */
  officerId?: string;
  /** False while somebody sees no patients here. */
  when?: boolean;
}

/** A department's patients: searched, filtered and paged by the server. */
export function usePatientList({ departmentId, officerId, when = true }: PatientListOptions) {
  const view = useTableView({ size: 25 });
  const first = () => (officerId ? DEPARTMENT_LIST_FILTERS : readDepartmentListFilters(departmentId));
  const [kept, setKept] = useState(() => ({ departmentId, filters: first() }));
  const { filters } = kept.departmentId === departmentId ? kept : { filters: first() };
  const { search: asked, ...paging } = view.query;
  const query = toEnrolmentQuery(filters, asked, officerId);
  const loaded = useLoaded({
    choice: [departmentId, officerId],
    view: [...view.view, filters],
    when,
    load: signal => departmentWorkspaceService.listEnrolments(departmentId, { ...query, ...paging }, signal),
    changes: ['enrolments'],
  });
  const setFilters = (changes: Partial<DepartmentListFilters>) => {
    const next = { ...filters, ...changes };
    setKept({ departmentId, filters: next });
    if (!officerId) storeDepartmentListFilters(departmentId, next);
    view.toFirstPage();
  };
  const isFiltered = JSON.stringify(filters) !== JSON.stringify(DEPARTMENT_LIST_FILTERS);
  const total = loaded.data?.total ?? loaded.data?.rows.length ?? 0;
  return {
    loaded,
    rows: loaded.data?.rows ?? [],
    total,
    filters,
    setFilters,
    search: view.search,
    setSearch: view.setSearch,
    isNarrowed: isFiltered || view.search.trim() !== '',
    clear: () => {
      setFilters(DEPARTMENT_LIST_FILTERS);
      view.setSearch('');
    },
    table: view.table(total),
  };
}

export type PatientList = ReturnType<typeof usePatientList>;
