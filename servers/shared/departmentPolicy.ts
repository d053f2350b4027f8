/*
 * Works out which departments a facility may run, and puts them to work. An override that grants a
 * department answers first, then the kind of facility, births and modules; after these come the
 * policy rows of its scheme, those of its tier, and last what the template itself says. The
 * catalogue ends exceptions that are over before it reads anything, then joins these answers with
 * the facility's own departments, its limit and its pending requests. All state lives in tables
 * reached through the call, so a change made earlier in a request counts for the steps after it.
 */
import { roleName } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department } from '../sample/places';
import { departmentsHere, openWork, switchDepartment, waitingWork } from './departmentFigures';
import { type Availability, type changeOf, type Facility, featuresOf, MODULES, rungOf } from './levels';

export interface DepartmentTemplate {
  code: string;
  name: string;
  category: string;
  careSetting: string;
  type: string;
  /** Modules of the facility without which it can't work. */
  dependsOnFeatures: readonly string[];
  defaultIntakeForms: readonly string[];
  specialtyModule: string;
  registrationPrefix?: string;
  /** Does not count towards a clinic's limit. */
  isSupport: boolean;
  isActive: boolean;
  /** From which tier it comes, while nobody has said otherwise. */
  tier: number;
  /**
   * A clinic is offered the department only with this set, unless the template has tiers of its
   * own or an override grants it.
   */
  inClinics?: boolean;
  /**
   * Closed to a facility whose hasBirthManagement is exactly false; one that says nothing about it
   * keeps the department.
   */
  births?: boolean;
}

/**
 * What a row may add to its four plain values; needs names a single module and ends up in
 * dependsOnFeatures.
 */
type Rest = Partial<Pick<DepartmentTemplate, 'inClinics' | 'births'>> & { needs?: string };
/**
 * Turns short rows into whole templates. The code doubles as _id, which lets a template be fetched
 * by its code. The needs value is taken out before the rest is spread, so it never becomes a
 * field: 'research' gives dependsOnFeatures ['research'], and a row without it gives an empty
 * list.
 */
const group = (
  category: string,
  careSetting: string,
  rows: [string, string, number, Rest?][],
): (DepartmentTemplate & Row)[] =>
  rows.map(([code, name, tier, { needs, ...rest } = {}]) => ({
    _id: code,
    code,
    name,
    category,
    careSetting,
    tier,
    type: 'Clinical',
    specialtyModule: 'generic',
    dependsOnFeatures: needs ? [needs] : [],
    defaultIntakeForms: [],
    isActive: true,
    isSupport: careSetting === 'Diagnostic & Support',
    ...rest,
  }));

export const sampleTemplates = (): (DepartmentTemplate & Row)[] => [
  ...group('Primary Care', 'Outpatient', [
    ['OPD', 'Outpatients', 1, { inClinics: true }],
    ['DENT', 'Dental', 2, { inClinics: true }],
    ['PSY', 'Mental Health', 3, { inClinics: true }],
  ]),
  ...group('Medical', 'Inpatient', [
    ['ED', 'Emergency', 3],
    ['MED', 'Internal Medicine', 4],
    ['ICU', 'Intensive Care', 5],
    ['NEPH', 'Kidney Unit', 6],
  ]),
  ...group('Clinics', 'Outpatient', [
    ['EYE', 'Eye Clinic', 4, { inClinics: true }],
    ['ENT', 'Ear, Nose & Throat', 4],
    ['ONC', 'Cancer Clinic', 5],
    ['STI', 'Sexual Health Clinic', 2, { inClinics: true }],
    ['ART', 'ART Clinic', 2, { inClinics: true }],
    ['PHYS', 'Physiotherapy', 4],
    ['TRIAL', 'Clinical Trials Unit', 6, { needs: 'research' }],
  ]),
  ...group('Surgical', 'Inpatient', [
    ['SUR', 'Surgery', 4],
    ['CTS', 'Heart Surgery', 7],
    ['TRP', 'Transplant Unit', 7],
  ]),
  ...group('Maternal & Child', 'Inpatient', [
    ['PAED', 'Paediatrics', 3, { inClinics: true }],
    ['OBG', 'Obstetrics & Gynaecology', 3, { births: true }],
    ['NEO', 'Newborn Unit', 5, { births: true }],
    ['GYN', "Women's Clinic", 4],
  ]),
  ...group('Diagnostic & Support', 'Diagnostic & Support', [
    ['RAD', 'Radiology', 4],
    ['NUC', 'Nuclear Medicine', 7],
  ]),
];

export const templatesOf = (call: Call) => call.table<DepartmentTemplate>('ehr:department-templates');

/** The same request as if it were made in another facility. */
export const atFacility = (call: Call, facilityId: string): Call => ({
  ...call,
  facilityId,
  hospitals: [facilityId],
});

/**
 * A read-only department still runs: it takes up a place in the limit and can be disabled.
 */
const RUNNING = ['enabled', 'read_only', 'locked_on'];
export const isRunning = (department: Fields | undefined): boolean =>
  RUNNING.includes(String(department?.state));
/**
 * Goes by the beginning of the state, so locked_on is both locked and running. No department at
 * all is neither.
 */
export const isLocked = (department: Fields | undefined): boolean =>
  String(department?.state).startsWith('locked');

export const isFacilitySuperAdmin = ({ user }: Call): boolean =>
  user.roles.some(role => roleName(role) === 'super admin');

const requestsOf = (call: Call) => call.table('ehr:department-requests').by('facilityId', call.facilityId);

// --- policy ---

interface PolicyCell {
  templateCode: string;
  organizationType: string;
  canonicalTier?: number;
  schemeCode?: string;
  levelValue?: number;
  availability: Availability;
}
export const policyOf = (call: Call) => call.table<PolicyCell>('ehr:department-policy');

/** Who changed the defaults of the tiers, or what one scheme has instead, last, in one kind of facility. */
export interface PolicyChange extends ReturnType<typeof changeOf> {
  schemeCode: string;
  organizationType: string;
}
export const policyChangesOf = (call: Call) => call.table<PolicyChange>('ehr:department-policy-changes');

/**
 * One letter for each tier, the first for tier 1. With 'OI' a department is optional at tier 1 and
 * included at tier 2; another letter, a string that is too short or a kind of facility without one
 * means unavailable.
 */
const marks: Record<string, Availability> = { I: 'included', O: 'optional' };

/** What a tier gives of a department, in one kind of facility. */
function departmentAtTier(
  call: Call,
  organizationType: string,
  template: DepartmentTemplate & { tiers?: Readonly<Record<string, string>> },
  tier: number,
): Availability {
  // A stored row for this kind, code and tier goes before anything the template says.
  const own = policyOf(call).get(`${organizationType} ${template.code} ${tier}`);
  if (own) return own.availability;
  const given = template.tiers?.[organizationType]?.[tier - 1];
  if (template.tiers) return marks[given ?? ''] ?? 'unavailable';
  // Without tiers, kinds other than hospital and clinic are offered nothing, and a clinic only
  // what is marked for it.
  const isOffered = organizationType === 'hospital' || (organizationType === 'clinic' && template.inClinics);
  if (!isOffered || template.tier > tier) return 'unavailable';
  // Optional at the tier where it first comes, included above it. Internal Medicine has tier 4:
  // unavailable at 3, optional at 4, included at 5.
  return template.tier === tier ? 'optional' : 'included';
}

/** What the facility's own level gives: of its scheme where that says so, else of its tier. */
export function departmentAtLevel(
  call: Call,
  organizationType: string,
  template: DepartmentTemplate,
  rung: { scheme: string; level: number; tier: number },
): Availability {
  // Rows of a scheme are keyed by scheme, kind, code and level, with the level counted in the
  // scheme's own numbers; the fallback uses the tier instead.
  const own = policyOf(call).get(`${rung.scheme} ${organizationType} ${template.code} ${rung.level}`);
  return own?.availability ?? departmentAtTier(call, organizationType, template, rung.tier);
}

// --- overrides ---

export interface OverrideRow {
  facilityId: string;
  templateCode: string;
  override: string;
  expiresAt?: string;
  reason: string;
}
export const overridesOf = (call: Call) => call.table<OverrideRow>('ehr:department-overrides');

/** Whoever depends on a department keeps it: it is read-only then, and off only once nobody does. */
export function stateLeft(call: Call, departmentId: string): 'read_only' | 'disabled' {
  // Open stays, appointments and waiting work weigh the same: a single one of them is enough for
  // read-only.
  const { stays, appointments } = openWork(call, departmentId);
  const isNeeded = stays.length + appointments.length + waitingWork(call, departmentId).length > 0;
  return isNeeded ? 'read_only' : 'disabled';
}

/** An exception ends with its last day. */
function endExceptions(call: Call): void {
  const now = new Date().toISOString();
  for (const each of overridesOf(call).by('facilityId', call.facilityId)) {
    // An override without an end stays until something else removes it.
    if (!each.expiresAt || each.expiresAt > now) continue;
    // Has to go before availabilityOf is asked below, which would otherwise still find it and
    // answer 'exception'.
    overridesOf(call).remove(each._id);
    const department = departmentsHere(call).find(own => own.templateCode === each.templateCode);
    const template = templatesOf(call).get(each.templateCode);
    if (!department || !template || !isRunning(department)) continue;
    // Whatever the level gives anyway keeps running without the exception.
    if (['unavailable', 'blocked'].includes(availabilityOf(call, template).availability))
      switchDepartment(
        call,
        department,
        stateLeft(call, department._id),
        'The exception has ended',
        'System',
      );
  }
}

export function availabilityOf(
  call: Call,
  template: DepartmentTemplate,
): { availability: string; reason?: string } {
  const facility = call.table<Facility & Fields>('ehr:facilities').get(call.facilityId);
  const { features = {}, levelScheme, serviceLevel } = featuresOf(call).get(call.facilityId) ?? {};
  const own = overridesOf(call).get(`${call.facilityId} ${template.code}`);
  // Granting overrides skip all checks below, missing modules and births included. Other values of
  // override change nothing here.
  if (own?.override === 'force_enable' || own?.override === 'lock_on') return { availability: 'exception' };
  const type = String(facility?.organizationType ?? 'hospital');
  // The reason matters to the catalogue: what is unavailable with a reason can't be requested,
  // what merely lies above the level can.
  if (type === 'clinic' && !template.inClinics && !('tiers' in template))
    return { availability: 'unavailable', reason: 'organization_type' };
  if (template.births && facility?.hasBirthManagement === false)
    return { availability: 'unavailable', reason: 'birth_management' };
  if (missingFeatures(features, template).length > 0) return { availability: 'blocked' };
  // A facility that can't be placed on a level is not held back by one: what passed the checks
  // above is optional.
  const rung = rungOf(call, levelScheme, serviceLevel);
  return { availability: rung ? departmentAtLevel(call, type, template, rung) : 'optional' };
}

/**
 * A module that the facility has no entry for does not count as missing. With { research:
 * 'disabled' } the Clinical Trials Unit is blocked, with {} it is not.
 */
export const missingFeatures = (
  features: Readonly<Record<string, string>>,
  { dependsOnFeatures }: Pick<DepartmentTemplate, 'dependsOnFeatures'>,
): string[] => dependsOnFeatures.filter(key => features[key] !== undefined && features[key] !== 'enabled');

export const labelsOf = (features: readonly string[]): string[] =>
  features.map(key => MODULES.find(({ featureKey }) => featureKey === key)?.label ?? key);

// --- the catalogue of one facility ---

export const limitsOf = (call: Call) => call.table<{ maxDepartments: number }>('ehr:department-limits');
const USUAL_OF_CLINICS = 6;

/** How many clinical departments it may run: as the platform has said, or what is usual for a clinic. */
export function limitOf(call: Call): number | undefined {
  const own = limitsOf(call).get(call.facilityId)?.maxDepartments;
  const type = call.table<Facility>('ehr:facilities').get(call.facilityId)?.organizationType;
  // Undefined means no limit, while a stored 0 is kept and lets no clinical department be added.
  return own ?? (type === 'clinic' ? USUAL_OF_CLINICS : undefined);
}

/**
 * Support departments take up no place in the limit.
 */
const isClinical = ({ careSetting }: Department) => careSetting !== 'Diagnostic & Support';

/** Which departments a facility runs or could run, as its level and the authority have it. */
export function departmentCatalogue(call: Call) {
  // Comes first because it may switch departments, and the states and counts below have to show
  // that. Reading the catalogue can therefore write.
  endExceptions(call);
  const own = departmentsHere(call);
  const requests = requestsOf(call).filter(({ status }) => status === 'pending');
  const features = featuresOf(call).get(call.facilityId)?.features ?? {};
  const [maxDepartments, usedDepartments] = [
    limitOf(call),
    own.filter(each => isRunning(each) && isClinical(each)).length,
  ];
  // A clinic with the usual limit reaches it with its sixth running clinical department.
  const limitReached = maxDepartments !== undefined && usedDepartments >= maxDepartments;
  const maySwitch = isFacilitySuperAdmin(call);
  // A template that is no longer active stays listed where the facility has its department, but is
  // not offered.
  const entries = templatesOf(call)
    .all()
    .filter(template => template.isActive || own.some(({ templateCode }) => templateCode === template.code))
    .map(template => {
      const { code, name, category, careSetting } = template;
      const department = own.find(({ templateCode }) => templateCode === code);
      const offer = availabilityOf(call, template);
      const pendingRequestId = requests.find(({ templateCode }) => templateCode === code)?._id;
      const isOffered =
        template.isActive && ['included', 'optional', 'exception'].includes(offer.availability);
      const runs = isRunning(department);
      const lock = isLocked(department);
      const live = department && openWork(call, department._id);
      const blockedBy = missingFeatures(features, template);
      // Reopening a read-only department ignores the limit, since it is already counted; a new one
      // needs a free place. A lock rules out both switches, and only a facility super admin gets
      // any of the three permissions.
      return {
        code,
        name,
        category,
        careSetting,
        ...offer,
        lock,
        limitReached,
        pendingRequestId,
        department: department && {
          id: department._id,
          name: department.name,
          state: department.state,
          stateReason: department.stateReason,
        },
        // One that takes nobody new counts as running, and is opened again all the same.
        canEnable:
          maySwitch && isOffered && !lock && (department?.state === 'read_only' || (!runs && !limitReached)),
        canDisable: maySwitch && runs && !lock,
        canRequest:
          maySwitch && !runs && !offer.reason && offer.availability === 'unavailable' && !pendingRequestId,
        ...(blockedBy.length > 0 && { blockedBy, blockedByLabels: labelsOf(blockedBy) }),
        liveData: live && {
          futureAppointments: live.appointments.length,
          openAdmissions: live.stays.length,
        },
      };
    });
  // Departments without a template code are in no entry, so they are listed apart.
  return {
    entries,
    maxDepartments,
    usedDepartments,
    legacy: featuresOf(call).get(call.facilityId)?.serviceLevel === undefined,
    pendingLimitRequestId: requests.find(({ kind }) => kind === 'limit')?._id,
    customDepartments: own
      .filter(({ templateCode }) => !templateCode)
      .map(({ _id, name, state }) => ({ id: _id, name, state, canSwitch: maySwitch })),
  };
}

/** Puts a department of the catalogue to work, and makes it where the facility has none yet. */
export function enableDepartment(
  call: Call,
  template: DepartmentTemplate,
  reason: string,
  state = 'enabled',
) {
  const { code, name, careSetting, specialtyModule, defaultIntakeForms } = template;
  // An existing department is used again, so enabling twice makes no second one. A new one starts
  // with an empty state, which counts as not running until the switch below sets the real one.
  const department =
    departmentsHere(call).find(({ templateCode }) => templateCode === code) ??
    call.table<Department>('ehr:departments').add({
      name,
      careSetting,
      code,
      specialtyModule,
      // Whoever asks it for a consultation fills these in.
      defaultIntakeForms,
      templateCode: code,
      status: 'active',
      state: '',
      facilityId: call.facilityId,
      acceptsConsultations: true,
    });
  return switchDepartment(call, department, state, reason);
}

/**
 * An unknown code ends in a 404, so callers need not check for undefined.
 */
export const templateNamed = (call: Call, code: unknown): DepartmentTemplate & Row =>
  templatesOf(call).get(code) ?? refuse(404, 'There is no such department');
