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
  /** What a link wants to see; the department's own filters stay as they were. */
  asked?: Partial<DepartmentListFilters>;
  /** What the server is asked for besides. */
  also?: Readonly<Record<string, string | undefined>>;
}

/** A department's patients: searched, filtered and paged by the server. */
export function usePatientList(options: PatientListOptions) {
  const { departmentId, officerId, when = true, asked: wanted, also } = options;
  const isPassing = Boolean(officerId || wanted);
  const view = useTableView({ size: 25 });
  const first = () =>
    isPassing ? { ...DEPARTMENT_LIST_FILTERS, ...wanted } : readDepartmentListFilters(departmentId);
  const [kept, setKept] = useState(() => ({ departmentId, filters: first() }));
  const { filters } = kept.departmentId === departmentId ? kept : { filters: first() };
  const { search: asked, ...paging } = view.query;
  const query = toEnrolmentQuery(filters, asked, officerId);
  const loaded = useLoaded({
    choice: [departmentId, officerId],
    view: [...view.view, filters, also],
    when,
    load: signal =>
      departmentWorkspaceService.listEnrolments(departmentId, { ...query, ...also, ...paging }, signal),
    changes: ['enrolments'],
  });
  const setFilters = (changes: Partial<DepartmentListFilters>) => {
    const next = { ...filters, ...changes };
    setKept({ departmentId, filters: next });
    if (!isPassing) storeDepartmentListFilters(departmentId, next);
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
