import { formatDay } from '#core/kit/dates';
import { accountsOf, isPlatformAdmin } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { dayThere } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import { noteActivity } from './activity';
import { notify, peopleWith } from './notifications';

export type State = 'enabled' | 'read_only' | 'disabled';
export type Availability = 'included' | 'optional' | 'unavailable';

export interface Module {
  featureKey: string;
  label: string;
  category: string;
  /** Tiers from which a facility may switch it on, and from which it comes by itself. */
  optionalFrom: number;
  includedFrom: number;
  dependsOn: readonly string[];
}

const module = (
  featureKey: string,
  label: string,
  category: string,
  optionalFrom: number,
  includedFrom: number,
  ...dependsOn: string[]
): Module => ({ featureKey, label, category, optionalFrom, includedFrom, dependsOn });

export const MODULES: Module[] = [
  module('ipd', 'Inpatient care', 'Clinical', 3, 4),
  module('beds', 'Beds and wards', 'Clinical', 3, 4, 'ipd'),
  module('operating_theatres', 'Operating theatres', 'Clinical', 4, 5, 'ipd'),
  module('registry', 'Births and deaths', 'Public health', 2, 3),
  module('immunization', 'Immunisation', 'Public health', 1, 1),
  module('maintenance', 'Maintenance', 'Support', 3, 4),
  module('catering', 'Catering', 'Support', 4, 5, 'ipd'),
  module('research', 'Research', 'Support', 5, 6),
  module('forms.custom', 'Own clinical forms', 'Clinical', 2, 3),
];

export interface SchemeLevel {
  levelValue: number;
  levelCode: string;
  label: string;
  canonicalTier: number;
}
export interface Scheme extends Partial<ReturnType<typeof changeOf>> {
  schemeCode: string;
  name: string;
  countryCode?: string;
  isActive: boolean;
  levels: readonly SchemeLevel[];
}

const levelsOf = (letter: string, labels: readonly string[], tiers?: readonly number[]) =>
  labels.map((label, index) => ({
    levelValue: index + 1,
    levelCode: `${letter}${index + 1}`,
    label,
    canonicalTier: tiers?.[index] ?? index + 1,
  }));

const PNG_LEVELS = [
  'Aid post',
  'Community health post',
  'Health centre',
  'District hospital',
  'Provincial hospital',
  'Regional hospital',
  'National referral hospital',
];

export const sampleSchemes = (): (Scheme & { _id: string })[] => [
  {
    _id: 'PNG_NHSS',
    schemeCode: 'PNG_NHSS',
    name: 'Papua New Guinea service levels',
    countryCode: 'PG',
    isActive: true,
    levels: levelsOf('L', PNG_LEVELS),
  },
  {
    _id: 'UNIVERSAL',
    schemeCode: 'UNIVERSAL',
    name: 'Universal levels',
    isActive: true,
    levels: levelsOf('U', [
      'Aid post',
      'Health post',
      'Health centre',
      'First-referral hospital',
      'Regional hospital',
      'Specialist hospital',
      'National hospital',
    ]),
  },
  {
    // The highest comes first there.
    _id: 'WS_MOH',
    schemeCode: 'WS_MOH',
    name: 'Samoa facility levels',
    countryCode: 'WS',
    isActive: true,
    levels: levelsOf(
      'N',
      [
        'National hospital',
        'Regional hospital',
        'District hospital',
        'Health centre',
        'Women’s committee post',
      ],
      [6, 5, 4, 3, 1],
    ),
  },
];

/** What one facility may use; its identifier is the facility's. Every answer carries the version. */
export interface FacilityFeaturesRow {
  version: number;
  features: Readonly<Record<string, string>>;
  levelScheme?: string;
  serviceLevel?: number;
  levelCode: string;
  levelLabel: string;
  schemeName: string;
  provisional: boolean;
  /** Modules that the authority allows above the level, with the end of each. */
  exceptions?: Readonly<Record<string, string | null>>;
  settings?: Readonly<Record<string, { state: State; reason?: string }>>;
  designations?: readonly { designationType: string; level: number; validTo?: string }[];
}

export interface Facility {
  name: string;
  organizationType: string;
  countryCode?: string;
  organizationLicenseNumber?: string;
  hasBirthManagement?: boolean;
}

export const featuresOf = (call: Call) => call.table<FacilityFeaturesRow>('ehr:facility-features');
export const schemesOf = (call: Call) => call.table<Scheme>('ehr:level-schemes');

export const findLevel = (call: Call, scheme: unknown, level: unknown): SchemeLevel | undefined =>
  schemesOf(call)
    .get(scheme)
    ?.levels.find(each => each.levelValue === Number(level) || each.levelCode === level);

/** Which countries a platform administrator governs; "*" stands for all. */
export function scopeOf({ user }: Call): { global: boolean; countries: string[] } {
  const governs = (user.governs as readonly string[] | undefined) ?? ['*'];
  const global = governs.includes('*');
  return { global, countries: global ? [] : [...governs] };
}

/** A facility without a country belongs to nobody but those who govern all. */
export function governs(call: Call, countryCode: unknown): boolean {
  const { global, countries } = scopeOf(call);
  return global || countries.includes(String(countryCode));
}

export const needGlobal = (call: Call, what: string): void => {
  if (!scopeOf(call).global)
    refuse(403, `${what} applies to every country: only a global Platform Admin changes it.`);
};

/** The national authority is for its own people alone, and each for their own countries. */
export function needAuthority(call: Call): void {
  if (!call.user.roles.some(role => /platform[ _-]admin/i.test(role)))
    refuse(403, 'Only the level authority may do this');
}

/** A route for the authority's people. */
export const forAuthority =
  <Params extends string>(handler: (call: Call<Params>) => unknown) =>
  (call: Call<Params>) => {
    needAuthority(call);
    return handler(call);
  };

export const reasonOf = (call: Call): string => {
  const reason = String(call.body.reason ?? '').trim();
  return reason.length < 3 ? refuse(400, 'A reason is required.') : reason;
};

/** Why somebody changes a record of the authority: whoever opens it next reads that. */
export const changeOf = (call: Call) => ({
  changeReason: reasonOf(call),
  changedByEmail: call.user.email,
  changedAt: new Date().toISOString(),
});

/** Those who run a facility hear what the authority has decided about it. */
export function tellFacility(call: Call, facilityId: string, title: string, message: string): void {
  for (const person of peopleWith(call, 'super admin', facilityId))
    notify(call, person, {
      title,
      message,
      type: 'administrative',
      facilityId,
      data: { subtype: 'level' },
    });
}

/** Whoever governs a facility hears what it asks for: their lists stand on a page that they open for it. */
export function tellAuthority(call: Call, title: string, message: unknown): void {
  const { name, countryCode } = call.table<Facility>('ehr:facilities').need(call.facilityId);
  for (const user of accountsOf(call.world).all().filter(isPlatformAdmin))
    if (user.isActive && governs({ ...call, user }, countryCode))
      notify(call, user._id, {
        title: `${name} ${title}`,
        message: String(message ?? ''),
        type: 'administrative',
        asks: true,
        data: { subtype: 'request' },
      });
}

interface Decision {
  /** "Service level" */
  resource: string;
  summary: string;
  reason?: string;
  before?: unknown;
  after?: unknown;
  /** When it begins, where that is later. */
  from?: string;
}

/** Enters in the facility's own trail what the authority has decided about it: there it is asked who, and why. */
export const noteDecision = (call: Call, facilityId: string, decision: Decision) =>
  noteActivity(
    { ...call, facilityId },
    {
      action: 'update',
      module: 'facility',
      resource: decision.resource,
      summary: `${decision.resource}: ${decision.summary}`,
      reason: decision.reason,
      changes: [
        { field: decision.resource, oldValue: decision.before, newValue: decision.after },
        ...(decision.from ? [{ field: 'From', newValue: decision.from }] : []),
      ],
    },
  );

export function governedFacility(call: Call, id: unknown): Facility & { _id: string } {
  const facility = call.table<Facility>('ehr:facilities').need(id);
  if (!governs(call, facility.countryCode))
    refuse(403, `${facility.name} is outside the countries you govern`);
  return facility;
}

/** A level of a scheme, with the tier that it counts as everywhere. */
export interface Rung {
  scheme: string;
  level: number;
  tier: number;
}

/** What a level gives of a module: by its tier, unless the authority has said otherwise for tier or level. */
export function availabilityAt(call: Call, { scheme, level, tier }: Rung, module: Module): Availability {
  const policy = call.table<{ availability: Availability }>('ehr:tier-policy');
  const { featureKey } = module;
  const changed = policy.get(`${scheme} ${level} ${featureKey}`) ?? policy.get(`${tier} ${featureKey}`);
  if (changed) return changed.availability;
  return tier >= module.includedFrom ? 'included' : tier >= module.optionalFrom ? 'optional' : 'unavailable';
}

/** Records that would be lost from sight with a module: patients in beds, for what belongs to a ward. */
export function liveRecords(
  call: Call,
  facilityId: string,
  featureKey: string,
): { count: number; label: string } {
  if (featureKey === 'operating_theatres') {
    const booked = call
      .table<{ facilityId: string; status: string; scheduledStart: string }>('ehr:theatre-bookings')
      .by('facilityId', facilityId)
      .filter(({ status }) => ['scheduled', 'confirmed', 'in_progress'].includes(status))
      .filter(({ scheduledStart }) => Date.parse(scheduledStart) > Date.now() - 86_400_000);
    return { count: booked.length, label: 'booked operations' };
  }
  const isOfWards = ['ipd', 'beds', 'catering'].includes(featureKey);
  const stays = isOfWards ? call.table<Encounter>('ehr:encounters').by('facilityId', facilityId) : [];
  const count = stays.filter(each => each.type === 'IPD' && each.status === 'active').length;
  return { count, label: 'admitted patients' };
}

const isValid = (end: string | null | undefined) =>
  end === null || (end !== undefined && end > new Date().toISOString());

/** How each module would stand on a level, and why. */
export function standing(call: Call, facilityId: string, rung: Rung | undefined) {
  const own = featuresOf(call).get(facilityId);
  return MODULES.map(each => {
    const availability = rung ? availabilityAt(call, rung, each) : 'included';
    const isExcepted = isValid(own?.exceptions?.[each.featureKey]);
    const setting = own?.settings?.[each.featureKey];
    const isAllowed = availability !== 'unavailable' || isExcepted;
    const usual: State = availability === 'included' || isExcepted ? 'enabled' : 'disabled';
    const wanted = isAllowed ? (setting?.state ?? usual) : 'disabled';
    // Whatever is in use stays in sight, also where the facility could switch it on again.
    const isGoing = wanted === 'disabled' && own?.features[each.featureKey] !== 'disabled';
    const live = isGoing ? liveRecords(call, facilityId, each.featureKey) : { count: 0, label: '' };
    const state: State = live.count > 0 ? 'read_only' : wanted;
    return { ...each, availability, isAllowed, isExcepted, setting, state, live };
  });
}

export function rungOf(call: Call, scheme: unknown, level: unknown): Rung | undefined {
  const found = findLevel(call, scheme, level);
  return found && { scheme: String(scheme), level: found.levelValue, tier: found.canonicalTier };
}

/** What a facility would gain and lose on another level. */
export function previewLevel(call: Call, facilityId: string, scheme: unknown, level: unknown) {
  const target = scheme ? (rungOf(call, scheme, level) ?? refuse(400, 'There is no such level')) : undefined;
  const now = featuresOf(call).get(facilityId)?.features ?? {};
  const after = standing(call, facilityId, target);
  const named = (rows: typeof after) => rows.map(({ featureKey, label }) => ({ featureKey, label }));
  return {
    gained: named(after.filter(each => each.state === 'enabled' && now[each.featureKey] !== 'enabled')),
    lost: named(after.filter(each => each.state !== 'enabled' && now[each.featureKey] === 'enabled')),
    keptReadOnly: after
      .filter(each => each.live.count > 0)
      .map(({ featureKey, live }) => ({ featureKey, ...live })),
  };
}

/** Works out anew what the facility may use. Clients notice by the version that every answer carries. */
export function refreshFeatures(call: Call, facilityId: string, changes: Partial<FacilityFeaturesRow> = {}) {
  const rows = featuresOf(call);
  const none = {
    version: 0,
    features: {},
    levelCode: '',
    levelLabel: '',
    schemeName: '',
    provisional: false,
  };
  const own = rows.get(facilityId) ?? rows.add({ _id: facilityId, ...none });
  const updated = rows.update(facilityId, { ...changes, version: own.version + 1 });
  const states = standing(call, facilityId, rungOf(call, updated.levelScheme, updated.serviceLevel)).map(
    each => [each.featureKey, each.state],
  );
  return rows.update(facilityId, { features: { ...updated.features, ...Object.fromEntries(states) } });
}

export interface LevelChange {
  facilityId: string;
  toScheme: string | null;
  toLevel: number | null;
  reason: string;
  source: 'direct' | 'level_request' | 'import';
  effectiveFrom?: string;
  /** Whoever asks now, where it is left out. */
  createdByEmail?: string;
}

/** Puts a facility on a level, now or on its day. */
export function changeLevel(call: Call, change: LevelChange): Fields {
  const { facilityId, toScheme, toLevel, effectiveFrom } = change;
  if (change.reason.trim().length < 3) refuse(400, 'A reason is required for a level change.');
  const level = toScheme
    ? (findLevel(call, toScheme, toLevel) ?? refuse(400, 'There is no such level'))
    : undefined;
  const scheme = schemesOf(call).get(toScheme);
  const { name: facilityName, countryCode } = call.table<Facility>('ehr:facilities').need(facilityId);
  if (scheme && !scheme.isActive) refuse(422, `${scheme.name} is inactive and can’t be assigned`);
  if (scheme?.countryCode && countryCode && scheme.countryCode !== countryCode)
    refuse(422, `${scheme.name} is for ${scheme.countryCode}, and ${facilityName} is in ${countryCode}`);
  const from = featuresOf(call).get(facilityId);
  const { createdByEmail = call.user.email } = change;
  const by = { createdByEmail, toLabel: level?.label, currentLabel: from?.levelLabel };
  const to = { levelLabel: level?.label, levelScheme: toScheme, serviceLevel: toLevel };
  // The later decision counts, also one for today: what was planned before would overrule it on its day.
  const plans = call.table('ehr:level-changes');
  for (const { _id, status } of plans.by('facilityId', facilityId))
    if (status === 'scheduled') plans.update(_id, { status: 'cancelled', cancelReason: 'Decided again' });
  if (effectiveFrom && effectiveFrom > new Date().toISOString()) {
    const planned = { ...change, ...by, facilityName, status: 'scheduled' };
    noteDecision(call, facilityId, {
      resource: 'Planned service level',
      summary: level?.label ?? 'No level',
      reason: change.reason,
      before: from?.levelLabel,
      after: level?.label,
      from: effectiveFrom,
    });
    const day = formatDay(dayThere(call, effectiveFrom));
    const what = level ? `Your level becomes ${level.label}` : 'Your facility has no level any more';
    tellFacility(call, facilityId, `${what} on ${day}`, change.reason);
    return { to, scheduled: plans.add(planned) };
  }
  call.table('ehr:level-history').add({ ...change, ...by, facilityName, fromLabel: from?.levelLabel });
  const title = level ? `Your level is now ${level.label}` : 'Your facility has no level any more';
  tellFacility(call, facilityId, title, change.reason);
  noteDecision(call, facilityId, {
    resource: 'Service level',
    summary: level?.label ?? 'No level',
    reason: change.reason,
    before: from?.levelLabel,
    after: level?.label,
  });
  refreshFeatures(call, facilityId, {
    levelScheme: toScheme ?? undefined,
    serviceLevel: level?.levelValue,
    levelCode: level?.levelCode ?? '',
    levelLabel: level?.label ?? '',
    schemeName: schemesOf(call).get(toScheme)?.name ?? '',
    provisional: false,
  });
  return { to };
}

/** Makes a provisional level final; the facility hears of it, and why. */
export function confirmLevel(
  call: Call,
  facilityId: string,
  { reason, source }: Pick<LevelChange, 'reason' | 'source'>,
) {
  const label = String(featuresOf(call).get(facilityId)?.levelLabel ?? '');
  const by = { createdByEmail: call.user.email, source };
  call.table('ehr:level-history').add({ facilityId, fromLabel: label, toLabel: label, reason, ...by });
  tellFacility(call, facilityId, `Your level is confirmed: ${label}`, reason);
  noteDecision(call, facilityId, {
    resource: 'Service level',
    summary: label,
    reason,
    before: 'Provisional',
    after: 'Confirmed',
  });
  return refreshFeatures(call, facilityId, { provisional: false });
}

/** Changes whose day has come take effect when somebody next looks. */
export function applyDueChanges(call: Call): void {
  const now = new Date().toISOString();
  for (const { _id, exceptions = {} } of featuresOf(call).all()) {
    const valid = Object.entries(exceptions).filter(([, end]) => !end || end > now);
    if (valid.length < Object.keys(exceptions).length)
      refreshFeatures(call, _id, { exceptions: Object.fromEntries(valid) });
  }
  const changes = call.table<LevelChange & { status: string }>('ehr:level-changes');
  for (const change of changes.by('status', 'scheduled')) {
    if (change.effectiveFrom! > now) continue;
    const author = accountsOf(call.world).first('email', change.createdByEmail);
    // Whoever happens to look has decided nothing.
    const decided = { ...call, user: author ?? call.user, headers: {}, session: undefined };
    // It is no plan any more, or it would be ended by itself.
    changes.update(change._id, { status: 'applied' });
    try {
      changeLevel(decided, { ...change, effectiveFrom: undefined });
    } catch (error) {
      const failureReason = error instanceof Error ? error.message : 'It could not be applied';
      changes.update(change._id, { status: 'failed', failureReason });
      if (author)
        notify(call, author._id, {
          title: 'A level change has failed',
          message: failureReason,
          type: 'administrative',
          asks: true,
          data: { subtype: 'authority' },
        });
    }
  }
}
