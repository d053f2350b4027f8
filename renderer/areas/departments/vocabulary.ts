import { vocabulary } from '#ui/badges/vocabulary';
import type { RecordTab } from './services/memberRoles';

export {
  CARE_SETTINGS,
  getDepartmentMeta,
} from './services/departmentMeta';
export { DEPARTMENT_MEMBER_ROLES, type RecordTab } from './services/memberRoles';

/** The parts of an enrolled patient's record, each with a right of its own. */
export const ENROLMENT_RECORD_TABS = vocabulary({
  registration: ['Registration & IDs'],
  risk: ['Details & Risk'],
  treatment: ['Treatment'],
  followup: ['Source & Follow-up'],
  specialty: ['Specialty'],
});

/** What somebody may do with one part; a part that is not named is `none`. */
export const TAB_ACCESS_LEVELS = vocabulary({ none: ['None'], view: ['View'], edit: ['Edit'] });

/** A read-only department goes on caring for its patients and takes no new ones. */
export const DEPARTMENT_MODULE_STATES = vocabulary({
  enabled: ['On', 'good'],
  read_only: ['Read-only'],
  locked_on: ['Locked on', 'info'],
  disabled: ['Off'],
  locked_off: ['Locked off'],
});

export const takesNewPatients = (state: string): boolean => ['enabled', 'locked_on'].includes(state);

export const DEFAULT_ENROLMENT_SOURCE = 'walk_in';
export const ENROLMENT_SOURCES = vocabulary({
  self: ['Self'],
  walk_in: ['Walk-in'],
  internal_department: ['Another department'],
  external_facility: ['Another facility'],
  outreach: ['Outreach'],
  screening_programme: ['Screening programme'],
  emergency: ['Emergency', 'neutral'],
  other: ['Other'],
});

/** What enrolled somebody by itself. */
export const ENROLMENT_SOURCE_RECORD_TYPES = vocabulary({
  inpatient_admission: ['Ward admission'],
  care_assignment: ['Assigned to doctor'],
  appointment: ['Appointment'],
  consultation_request: ['Consultation'],
  referral: ['Referral'],
  pregnancy: ['ANC / pregnancy'],
});

export const ENROLMENT_STATUSES = vocabulary({
  active: ['Active'],
  discharged: ['Discharged'],
  transferred: ['Transferred'],
  deceased: ['Deceased'],
  lost_to_follow_up: ['Lost to follow-up'],
  completed: ['Completed'],
});

export const RISK_LEVELS = vocabulary({
  low: ['Low', 'neutral'],
  moderate: ['Moderate', 'warning'],
  high: ['High', 'urgent'],
  critical: ['Critical'],
});

/** How somebody was called who did not come, and what came of it. */
export const CONTACT_CHANNELS = vocabulary({
  call: ['Call'],
  sms: ['SMS'],
  home_visit: ['Home visit'],
  other: ['Other'],
});

export const CONTACT_OUTCOMES = vocabulary({
  reached: ['Reached'],
  no_answer: ['No answer'],
  wrong_number: ['Wrong number'],
  message_left: ['Message left'],
  visited: ['Visited'],
  not_home: ['Not at home'],
  other: ['Other'],
});

/** Why somebody may see a department. */
export const DEPARTMENT_ACCESS_LABELS = vocabulary({
  super_admin: ['Super Admin'],
  head_of_department: ['Head of department'],
  department_admin: ['Department Admin'],
  member: ['Member'],
  platform_admin: ['Platform Admin (view only)'],
  admin_view: ['Admin (view only)'],
  none: ['No access'],
});

/** The screens that a clinic has of its own; a module that is not listed is called "Specialty". */
export const SPECIALTY_MODULE_LABELS = vocabulary({
  dental: ['Dental chart'],
  general: ['NCD register'],
  oncology: ['Tumour registry'],
  obstetrics: ['Obstetrics'],
  gynecology: ['Gynaecology'],
  pediatrics: ['Paediatrics'],
  ophthalmology: ['Eye care'],
  ent: ['Audiology & ENT'],
  psychiatry: ['Mental health'],
  surgery: ['Surgery'],
  emergency: ['Emergency'],
  icu: ['ICU'],
  neonatal: ['NICU'],
  sti: ['STI clinic'],
  hiv_care: ['ART clinic'],
});

const specialtyLabel = (module: string): string =>
  SPECIALTY_MODULE_LABELS.has(module) ? SPECIALTY_MODULE_LABELS.label(module) : 'Specialty';

/** The "Source" column of lists: what enrolled somebody, else where they came from. */
export function enrolmentSourceLabel(
  enrolment: { sourceType?: unknown; sourceRecordType?: unknown } | undefined,
): string {
  const { sourceRecordType, sourceType } = enrolment ?? {};
  if (sourceRecordType === 'referral' && sourceType === 'external_facility')
    return 'Referral (another facility)';
  if (ENROLMENT_SOURCE_RECORD_TYPES.has(sourceRecordType))
    return ENROLMENT_SOURCE_RECORD_TYPES.label(sourceRecordType);
  return ENROLMENT_SOURCES.label(sourceType) || '—';
}

/** One department of `myDepartments`, as far as its screens depend on it. */
export interface DepartmentEntry {
  specialtyModule?: string;
  access?: { tabs?: Partial<Record<string, string>>; canManageMembers?: boolean };
}

export interface DepartmentScreen {
  key: string;
  label: string;
}

const SCREENS = {
  overview: 'Overview',
  patients: 'Patients',
  queue: 'Appointments & Queue',
  referrals: 'Referrals',
  staff: 'Staff',
  beds: 'Beds & Wards',
  specialty: '',
  forms: 'Forms',
  reports: 'Reports',
  audit: 'Audit Logs',
  settings: 'Department settings',
};

/** The screens of the department page for one person; none where they may see nothing there. */
export function departmentScreensFor({ access, specialtyModule }: DepartmentEntry): DepartmentScreen[] {
  const sees = (tab: RecordTab) => (access?.tabs?.[tab] ?? 'none') !== 'none';
  const manages = access?.canManageMembers === true;
  const seesAny = ENROLMENT_RECORD_TABS.codes.some(sees);
  if (!manages && !seesAny) return [];
  const offered: Record<keyof typeof SCREENS, boolean> = {
    overview: true,
    patients: (['registration', 'risk', 'treatment', 'followup'] as const).some(sees),
    queue: true,
    referrals: sees('followup'),
    staff: false,
    beds: true,
    specialty: sees('specialty'),
    forms: true,
    reports: true,
    audit: false,
    settings: false,
  };
  return (Object.keys(SCREENS) as (keyof typeof SCREENS)[])
    .filter(key => (manages || offered[key]) && (key !== 'specialty' || specialtyModule))
    .map(key => ({ key, label: SCREENS[key] || specialtyLabel(specialtyModule ?? '') }));
}
