import { normalizeRoleName } from '#core/kit/roles';

/** The parts of an enrolled patient's record, in their order. */
export const RECORD_TABS = ['registration', 'risk', 'treatment', 'followup', 'specialty'] as const;
export type RecordTab = (typeof RECORD_TABS)[number];

export type TabAccess = 'none' | 'view' | 'edit';

type Preset = Readonly<Record<RecordTab, TabAccess>> & { export: boolean };

const preset = (
  registration: TabAccess,
  risk: TabAccess,
  treatment: TabAccess,
  followup: TabAccess,
  specialty: TabAccess,
  mayExport = false,
): Preset => ({ registration, risk, treatment, followup, specialty, export: mayExport });

/** What members may do by their work; single parts can be set otherwise. */
export const DEPARTMENT_MEMBER_ROLES: Readonly<Record<string, { label: string; access: Preset }>> = {
  doctor: { label: 'Doctor', access: preset('edit', 'edit', 'edit', 'edit', 'edit', true) },
  nurse: { label: 'Nurse', access: preset('edit', 'edit', 'view', 'edit', 'edit') },
  records_clerk: { label: 'Records clerk', access: preset('edit', 'view', 'view', 'view', 'view') },
  outreach_officer: { label: 'Outreach officer', access: preset('view', 'view', 'view', 'edit', 'view') },
  viewer: { label: 'View only', access: preset('view', 'view', 'view', 'view', 'view') },
};

/** What the work of somebody makes them, as long as nobody has decided otherwise. */
export function presetOf(role: string): string {
  const name = normalizeRoleName(role);
  if (/doctor|physician|surgeon/.test(name)) return 'doctor';
  if (/nurse|midwife/.test(name)) return 'nurse';
  return /reception|clerk/.test(name) ? 'records_clerk' : 'viewer';
}
