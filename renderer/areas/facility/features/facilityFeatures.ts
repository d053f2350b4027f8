import { facilityFeatureAdminService } from '#core/access/policyServices';
import { expectList, expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { code, flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { normalizeUserRoles } from '#core/kit/roles';
import { vocabulary } from '#ui/badges/vocabulary';

export const FEATURE_STATE_LABELS = vocabulary({
  enabled: ['Enabled', 'good'],
  read_only: ['Read-only'],
  disabled: ['Off', 'neutral'],
  /** The Level Authority has decided: nothing can be chosen here. */
  locked_on: ['On (locked)', 'good'],
  locked_off: ['Off (locked)', 'neutral'],
});
/** What a facility itself can choose. */
export const CHOSEN_STATES = ['enabled', 'read_only', 'disabled'] as const;
export type ChosenState = (typeof CHOSEN_STATES)[number];

export const FEATURE_AVAILABILITY_LABELS = vocabulary({
  included: ['Included', 'good'],
  optional: ['Optional', 'info'],
  unavailable: ['Above level', 'neutral'],
});

const designation = recordReader('designation', {
  designationType: text('designationType'),
  label: text('label', 'designationType'),
  levelLabel: text('levelLabel', 'level'),
  validTo: text('validTo'),
});

const levelSummary = recordReader('summary', {
  /** No level is assigned: every module is there as before. */
  legacy: flag('legacy'),
  levelCode: text('levelCode'),
  levelLabel: text('levelLabel'),
  schemeName: text('schemeName'),
  levelScheme: text('levelScheme'),
  serviceLevel: number('serviceLevel'),
  provisional: flag('provisional'),
  designations: many(designation, 'designations'),
});
export type FacilityLevelSummary = RecordBy<typeof levelSummary>;

const setting = recordReader('setting', {
  state: code('state'),
  reason: text('reason'),
  validTo: text('validTo'),
});

const featureRow = recordReader('feature', {
  featureKey: text('featureKey', 'key'),
  label: text('label', 'featureKey'),
  category: text('category'),
  isBuilt: ({ isBuilt }: Fields) => isBuilt !== false,
  availability: code('availability'),
  state: code('state'),
  reason: code('reason'),
  /** What was decided for this module, by the facility or the Level Authority. */
  setting: (row: Fields) => (isRecord(row.setting) ? setting(row.setting) : undefined),
  dependsOn: ({ dependsOn }: Fields) => listOf<unknown>(dependsOn).map(String),
  canChange: flag('canChange'),
  canRequest: flag('canRequest'),
  pendingRequestId: reference('pendingRequestId'),
});
export type FacilityFeatureRow = RecordBy<typeof featureRow>;

const featureRequest = recordReader('request', {
  featureKey: text('featureKey'),
  justification: text('justification'),
  createdAt: text('createdAt'),
  status: code('status'),
  decisionNote: text('decisionNote'),
});
export type FacilityFeatureRequest = RecordBy<typeof featureRequest>;

const levelRequest = recordReader('request', {
  status: code('status'),
  fromScheme: text('fromScheme'),
  fromLevel: number('fromLevel'),
  toScheme: text('toScheme'),
  toLevel: number('toLevel'),
  justification: text('justification'),
  createdAt: text('createdAt'),
  decisionNote: text('decisionNote'),
});
export type FacilityLevelRequest = RecordBy<typeof levelRequest>;

const scheduledChange = recordReader('change', {
  toLabel: text('toLabel'),
  toScheme: text('toScheme'),
  toLevel: number('toLevel'),
  effectiveFrom: text('effectiveFrom'),
});
export type ScheduledLevelChange = RecordBy<typeof scheduledChange>;

export function facilityFeatureDetailsOf(answer: unknown) {
  const details = expectRecord(answer);
  const { summary, scheduledLevelChange } = details;
  return {
    summary: isRecord(summary) ? levelSummary(summary) : undefined,
    features: expectList<Fields>(details.features).map(featureRow),
    requests: listOf<Fields>(details.requests).map(featureRequest),
    levelRequests: listOf<Fields>(details.levelRequests).map(levelRequest),
    scheduled: isRecord(scheduledLevelChange) ? scheduledChange(inside(scheduledLevelChange)) : undefined,
  };
}
export type FacilityFeatureDetails = ReturnType<typeof facilityFeatureDetailsOf>;

export const loadFeatureDetails = async () =>
  facilityFeatureDetailsOf(await facilityFeatureAdminService.getDetails());

/** Others see the same page, and change nothing. */
export const isFacilitySuperAdmin = (user: { role?: unknown; roles?: unknown }): boolean =>
  [...normalizeUserRoles({ role: user.role }), ...normalizeUserRoles({ roles: user.roles })].some(role =>
    ['super admin', 'superadmin'].includes(role.replace(/-+/g, ' ')),
  );

/** Why a module stands as it does; empty where that needs no word. */
export function FEATURE_STATE_REASONS(
  feature: FacilityFeatureRow,
  features: readonly FacilityFeatureRow[],
): string {
  const { setting: decided } = feature;
  if (!feature.isBuilt) return 'Not available yet.';
  switch (feature.reason) {
    case 'dependency': {
      const labels = feature.dependsOn.map(
        key => features.find(({ featureKey }) => featureKey === key)?.label ?? key,
      );
      return labels.length > 0
        ? `Needs ${labels.join(', ')} to be enabled first.`
        : 'Needs another module enabled first.';
    }
    case 'platform_exception':
      return decided?.validTo
        ? `Set by the Level Authority until ${formatDay(decided.validTo)}.`
        : 'Set by the Level Authority.';
    case 'birth_management':
      return 'Enabled by birth management.';
    case 'organization_type':
      return 'Does not apply to this type of facility.';
    case 'facility_setting':
      return decided?.reason ? `Changed by your facility: ${decided.reason}` : 'Changed by your facility.';
    default:
      return '';
  }
}

/** By category, in the order in which each first occurs. */
export function featuresByCategory(
  features: readonly FacilityFeatureRow[],
): [category: string, rows: FacilityFeatureRow[]][] {
  const groups = new Map<string, FacilityFeatureRow[]>();
  for (const feature of features)
    groups.set(feature.category, [...(groups.get(feature.category) ?? []), feature]);
  return [...groups];
}

interface NamedScheme {
  schemeCode: string;
  levels: readonly { levelValue?: number; levelCode: string; label: string }[];
}

/** "L4 · District hospital"; a level that no list knows stands by its number. */
export function levelNamed(
  schemes: readonly NamedScheme[],
  scheme: string,
  level: number | undefined,
): string {
  const known = schemes
    .find(({ schemeCode }) => schemeCode === scheme)
    ?.levels.find(({ levelValue }) => levelValue === level);
  return known ? `${known.levelCode} · ${known.label}` : `${scheme} ${level ?? ''}`.trim();
}

export const MIN_JUSTIFICATION = 10;
