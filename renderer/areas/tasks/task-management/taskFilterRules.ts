import { idOf } from '#core/kit/answers';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import type { TaskQuery } from '../services/taskFilters';
import { accountOf } from '../shared/taskSteps';

/** What the filter dialog narrows a list to, with the people as they were found. */
export interface TaskFilters {
  assignee: FoundStaff | null;
  department: string;
  /** "YYYY-MM-DD". */
  shiftDate: string;
  shiftType: string;
  patient: FoundPatient | null;
  unassignedOnly: boolean;
}

export const NO_TASK_FILTERS: TaskFilters = {
  assignee: null,
  department: '',
  shiftDate: '',
  shiftType: '',
  patient: null,
  unassignedOnly: false,
};

export const countFilters = (filters: TaskFilters): number =>
  (Object.keys(NO_TASK_FILTERS) as (keyof TaskFilters)[]).filter(name => filters[name]).length;

/** The same as the server is asked for it. */
export function taskFilterQuery({ assignee, patient, ...others }: Partial<TaskFilters>): TaskQuery {
  return {
    ...others,
    ...(assignee && { assigneeId: accountOf(assignee) }),
    ...(patient && { patientId: idOf(patient) }),
  };
}
