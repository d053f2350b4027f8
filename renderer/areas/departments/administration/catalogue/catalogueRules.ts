import { counted } from '#core/display/counts';
import { asNumber, asText, expectRecord, type Fields, isRecord, listOf } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { vocabulary } from '#ui/badges/vocabulary';

const madeDepartment = recordReader('department', {
  id: text('id', '_id'),
  name: text('name'),
  state: code('state'),
  stateReason: text('stateReason'),
});
export type CatalogueDepartment = RecordBy<typeof madeDepartment>;

const texts = (value: unknown) => (Array.isArray(value) ? value.map(asText).filter(Boolean) : []);

/** A department that the facility's level knows, what it is here, and what may be done with it. */
const entry = recordReader(
  'entry',
  {
    code: text('code'),
    name: text('name'),
    category: text('category'),
    careSetting: text('careSetting'),
    availability: code('availability'),
    reason: code('reason'),
    department: ({ department }) => (isRecord(department) ? madeDepartment(department) : undefined),
    canEnable: flag('canEnable'),
    canDisable: flag('canDisable'),
    canRequest: flag('canRequest'),
    lock: flag('lock'),
    limitReached: flag('limitReached'),
    pendingRequestId: text('pendingRequestId'),
    blockedBy: record => {
      const labels = texts(record.blockedByLabels);
      return labels.length > 0 ? labels : texts(record.blockedBy);
    },
    futureAppointments: number('liveData.futureAppointments'),
    openAdmissions: number('liveData.openAdmissions'),
  },
  'entries',
);
export type CatalogueEntry = RecordBy<typeof entry>;

export interface DepartmentCatalogue {
  entries: CatalogueEntry[];
  maxDepartments: number | undefined;
  usedDepartments: number;
  legacy: boolean;
  pendingLimitRequestId: string;
  customDepartments: (CatalogueDepartment & { canSwitch: boolean })[];
}

export function catalogueOf(answer: unknown): DepartmentCatalogue {
  const catalogue = expectRecord<Fields>(answer);
  return {
    entries: entry.list(answer),
    maxDepartments: asNumber(catalogue.maxDepartments),
    usedDepartments: asNumber(catalogue.usedDepartments) ?? 0,
    legacy: catalogue.legacy === true,
    pendingLimitRequestId: asText(catalogue.pendingLimitRequestId),
    customDepartments: listOf(catalogue.customDepartments)
      .filter(isRecord)
      .map(each => ({ ...madeDepartment(each), canSwitch: each.canSwitch !== false })),
  };
}

export const LIVE_DEPARTMENT_STATES: readonly string[] = ['enabled', 'read_only', 'locked_on'];

const STATES = vocabulary({
  enabled: ['On', 'good'],
  read_only: ['Read-only'],
  locked_on: ['Locked on', 'info'],
  disabled: ['Off', 'neutral'],
  locked_off: ['Locked off', 'critical'],
});
export const DEPARTMENT_STATE_BADGES = STATES;

const AVAILABILITY = vocabulary({
  included: ['Included', 'good'],
  optional: ['Optional', 'neutral'],
  exception: ['Exception', 'info'],
  blocked: ['Blocked by feature', 'critical'],
  birth_management: ['Needs birth management', 'urgent'],
  organization_type: ['Not for this facility type', 'neutral'],
  platform_override: ['Disabled by Platform Admin', 'critical'],
  unavailable: ['Not at your level', 'urgent'],
});
export const DEPARTMENT_AVAILABILITY_BADGES = AVAILABILITY;

/** The code of `DEPARTMENT_AVAILABILITY_BADGES`; empty where nothing is known. */
export const availabilityOf = ({ availability, reason }: CatalogueEntry): string => {
  if (!AVAILABILITY.has(availability)) return '';
  return availability === 'unavailable' && AVAILABILITY.has(reason) ? reason : availability;
};

export const isRunning = ({ department }: CatalogueEntry): boolean =>
  LIVE_DEPARTMENT_STATES.includes(department?.state ?? '');

export const isAboveLevel = ({ availability, department, pendingRequestId }: CatalogueEntry): boolean =>
  availability === 'unavailable' && !department && !pendingRequestId;

/** What hinders a department, and who depends on it. */
export function detailOf(each: CatalogueEntry): string {
  const { blockedBy, limitReached, availability, futureAppointments, openAdmissions, department } = each;
  return [
    blockedBy.length > 0 && `Needs feature: ${blockedBy.join(', ')}`,
    !isRunning(each) && limitReached && availability !== 'unavailable' && 'Clinic limit reached',
    futureAppointments && counted(futureAppointments, 'upcoming appointment'),
    openAdmissions && `${openAdmissions} admitted`,
    department?.state === 'read_only' && department.stateReason,
  ]
    .filter(Boolean)
    .join(' · ');
}

interface Group {
  category: string;
  entries: CatalogueEntry[];
}

function groupsOf(entries: readonly CatalogueEntry[]): Group[] {
  const categories = [...new Set(entries.map(({ category }) => category))];
  return categories.map(category => ({
    category,
    entries: entries.filter(each => each.category === category),
  }));
}

/** What a search leaves, by category; what the facility's level does not offer stands apart. */
export function sortCatalogue(entries: readonly CatalogueEntry[], typed: string) {
  const query = typed.trim().toLowerCase();
  const kept = entries.filter(({ name, code: own }) =>
    [name, own].some(each => each.toLowerCase().includes(query)),
  );
  const above = kept.filter(isAboveLevel);
  return { groups: groupsOf(kept.filter(each => !isAboveLevel(each))), above, aboveGroups: groupsOf(above) };
}

/** What switching a department off would do, and has done. */
export function impactOf(answer: unknown) {
  const impact = expectRecord<Fields>(answer);
  const count = (name: string) => asNumber(impact[name]);
  return {
    staff: count('staff'),
    futureAppointments: count('futureAppointments'),
    openAdmissions: count('openAdmissions'),
    wards: count('wards'),
    /** Who waits there besides: "34 active patients". */
    waiting: listOf<Fields>(impact.waiting).map(each => `${asText(each.count)} ${asText(each.label)}`),
    staysReadOnly: impact.result === 'read_only',
  };
}
