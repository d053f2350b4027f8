/** A department in which the clinician works. */
export interface ServedDepartment {
  id: string;
  name: string;
  /** The clinician's own. */
  isHome?: boolean;
}

/** A department that looks after the patient already. */
export interface ExistingDepartment {
  departmentId: string;
  name: string;
}

export type DepartmentMode = 'coManage' | 'transfer';

export interface DepartmentDecision {
  /** Null: looked after without a department. */
  departmentId: string | null;
  departmentName: string | null;
  mode: DepartmentMode;
  /** The department that the patient leaves in a transfer. */
  transferFromId: string | null;
}

/** Stands for "no department" among the choices. */
export const NO_DEPARTMENT = '__none__';

export interface DepartmentAnswers {
  chosen: string;
  mode: DepartmentMode;
  transferFromId: string;
}

interface DepartmentQuestion {
  departments: readonly ServedDepartment[];
  existingDepartments: readonly ExistingDepartment[];
  preferredDepartmentId?: string;
  allowOffAssignment: boolean;
}

export function firstAnswers(question: DepartmentQuestion): DepartmentAnswers {
  const { departments, existingDepartments, preferredDepartmentId, allowOffAssignment } = question;
  const first =
    departments.find(({ id }) => id === preferredDepartmentId) ??
    departments.find(({ isHome }) => isHome) ??
    departments[0];
  return {
    chosen: first?.id ?? (allowOffAssignment ? NO_DEPARTMENT : ''),
    mode: 'coManage',
    transferFromId: existingDepartments[0]?.departmentId ?? '',
  };
}

/** Another department than those of now: the patient then has two, or moves. */
export const crossesDepartments = (chosen: string, existing: readonly ExistingDepartment[]): boolean =>
  chosen !== '' &&
  chosen !== NO_DEPARTMENT &&
  existing.length > 0 &&
  !existing.some(({ departmentId }) => departmentId === chosen);

export function decisionOf(
  { chosen, mode, transferFromId }: DepartmentAnswers,
  { departments, existingDepartments }: Pick<DepartmentQuestion, 'departments' | 'existingDepartments'>,
): DepartmentDecision {
  if (!chosen || chosen === NO_DEPARTMENT) {
    return { departmentId: null, departmentName: null, mode: 'coManage', transferFromId: null };
  }
  const moves = mode === 'transfer' && crossesDepartments(chosen, existingDepartments);
  const [only, ...others] = existingDepartments;
  const from = others.length > 0 ? transferFromId : only?.departmentId;
  return {
    departmentId: chosen,
    departmentName: departments.find(({ id }) => id === chosen)?.name ?? null,
    mode: moves ? 'transfer' : 'coManage',
    transferFromId: (moves && from) || null,
  };
}
