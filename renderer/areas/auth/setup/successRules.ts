import type { ProvisionedDepartment } from '../setupSteps';

/** The states in which a provisioned department counts as created. */
export const CREATED_DEPARTMENT_STATES: readonly string[] = ['enabled', 'read_only', 'locked_on'];

const LABELS: Record<string, string> = {
  clinic: 'Clinic',
  pharmacy: 'Pharmacy',
  lab: 'Laboratory',
  laboratory: 'Laboratory',
};

export const organizationLabel = (orgType: string): string => LABELS[orgType.toLowerCase()] ?? 'Hospital';

/** What the card says about the departments; nothing when none was created. */
export function departmentLines(departments: readonly ProvisionedDepartment[]): string[] {
  const created = departments.filter(({ state }) => CREATED_DEPARTMENT_STATES.includes(state));
  if (created.length === 0) return [];
  const others = departments.length - created.length;
  const more = `${others} more ${others === 1 ? 'is' : 'are'} ready to switch on in Departments → Catalogue.`;
  return [
    `Departments created: ${created.map(({ name }) => name).join(', ')}`,
    ...(others > 0 ? [more] : []),
  ];
}
