import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  inside,
  isRecord,
  listOf,
  recordOf,
} from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** Words in a list: texts, or records that carry them. */
const words =
  (...names: string[]) =>
  (record: Fields): string[] => {
    const found = names.map(name => record[name]).find(Array.isArray) ?? [];
    return found
      .map(each => (isRecord(each) ? text('label', 'name', 'featureKey', 'code')(each) : asText(each)))
      .filter(Boolean);
  };

const moduleNamed = recordReader('module', {
  featureKey: text('featureKey'),
  label: text('label', 'featureKey'),
});
/** Modules that go, but hold live records: `count` records of the kind `label` keep them in sight. */
const keptModule = recordReader('module', {
  featureKey: text('featureKey'),
  count: number('count'),
  label: text('label'),
});

/** What a facility would gain and lose by another level or designation. */
const levelChangePreview = recordReader('preview', {
  gained: many(moduleNamed, 'gained'),
  lost: many(moduleNamed, 'lost'),
  keptReadOnly: many(keptModule, 'keptReadOnly'),
});
export type LevelChangePreview = RecordBy<typeof levelChangePreview>;

/** Nonsense would read as "nothing is gained, nothing is lost". */
export function levelChangePreviewOf(answer: unknown): LevelChangePreview {
  const preview = expectRecord(answer, 'preview');
  expectList(preview.gained);
  expectList(preview.lost);
  return levelChangePreview(preview);
}

const schemeLevel = recordReader('level', {
  /** Identifies the level in its scheme, and is what a facility keeps. */
  levelValue: number('levelValue'),
  levelCode: text('levelCode'),
  label: text('label', 'levelLabel'),
  canonicalTier: number('canonicalTier'),
  facilityCount: number('facilityCount'),
});
export type SchemeLevel = RecordBy<typeof schemeLevel>;

/** Why a record of the authority was last changed, by whom and when. */
const lastChange = {
  changeReason: text('changeReason'),
  changedByEmail: text('changedByEmail'),
  changedAt: text('changedAt'),
};

/** A country's own levels, or generic ones for any country. */
export const levelScheme = recordReader('scheme', {
  schemeCode: text('schemeCode', 'code'),
  name: text('name', 'schemeCode'),
  /** Empty for a generic one. */
  countryCode: text('countryCode'),
  countryName: text('countryName'),
  isActive: flag('isActive'),
  editable: flag('editable'),
  facilityCount: number('facilityCount'),
  levels: many(schemeLevel, 'levels'),
  ...lastChange,
});
export type LevelScheme = RecordBy<typeof levelScheme>;

/** What a changed scheme would do. */
export function schemePreviewOf(answer: unknown) {
  const preview = expectRecord(answer, 'preview');
  const levels = expectRecord(preview.levels);
  const effect = recordReader('facility', {
    facilityId: reference('facilityId', 'facility'),
    facilityName: text('facilityName', 'name'),
    fromTier: number('fromTier'),
    toTier: number('toTier'),
    gained: words('gained'),
    lost: words('lost'),
    /** Live records that stand against it. */
    blockers: many(keptModule, 'blockers'),
  });
  const retiered = recordReader('level', {
    levelValue: number('levelValue'),
    from: number('from'),
    to: number('to'),
  });
  return {
    added: listOf(levels.added).length,
    removed: listOf(levels.removed).length,
    renamed: listOf(levels.renamed).length,
    retiered: listOf<Fields>(levels.retiered).map(retiered),
    facilities: listOf<Fields>(preview.facilities).map(effect),
    blocked: listOf<Fields>(preview.blocked).map(each => text('message', 'code')(each)),
  };
}
export type SchemePreview = ReturnType<typeof schemePreviewOf>;

export const levelledFacility = recordReader(
  'facility',
  {
    name: text('name', 'facilityName'),
    organizationType: code('organizationType', 'type'),
    countryCode: text('countryCode'),
    levelScheme: text('levelScheme'),
    serviceLevel: number('serviceLevel'),
    /** Empty while it has no level. */
    levelCode: text('levelCode'),
    levelLabel: text('levelLabel'),
    /** Given, and not yet confirmed. */
    provisional: flag('provisional', 'levelProvisional', 'isProvisional'),
    plannedLevel: text('scheduledLevelChange.toLabel', 'scheduledLevelChange.toLevel'),
    plannedFrom: text('scheduledLevelChange.effectiveFrom'),
  },
  'facilities',
);
export type LevelledFacility = RecordBy<typeof levelledFacility>;

export const levelHistoryEntry = recordReader(
  'entry',
  {
    at: text('changedAt', 'appliedAt', 'createdAt'),
    fromLabel: text('fromLabel', 'from.levelLabel', 'fromLevel'),
    toLabel: text('toLabel', 'to.levelLabel', 'toLevel'),
    reason: text('reason', 'note'),
    source: code('source'),
    by: text('createdByEmail', 'changedByEmail', 'userEmail'),
  },
  'history',
);

/** What a change of level has come to; a later one says from when it holds. */
export const levelChangeResult = recordReader('result', {
  toLabel: text('to.levelLabel'),
  scheduledFrom: text('scheduled.effectiveFrom'),
});
export type LevelChangeResult = RecordBy<typeof levelChangeResult>;

const asked = {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName', 'facility.name'),
  justification: text('justification'),
  createdAt: text('createdAt', 'requestedAt'),
  requestedByEmail: text('requestedByEmail', 'requestedBy.email'),
  /** pending, approved, rejected, withdrawn */
  status: code('status'),
  decisionNote: text('decisionNote', 'note'),
};

/** A facility's wish for another level. */
export const levelRequest = recordReader(
  'request',
  {
    ...asked,
    fromScheme: text('fromScheme'),
    fromLevel: text('fromLevel'),
    fromLabel: text('fromLabel'),
    toScheme: text('toScheme'),
    toLevel: number('toLevel'),
    toLabel: text('toLabel'),
    /** Its level now, which may have changed since it asked. */
    currentScheme: text('currentScheme'),
    currentLevel: text('currentLevel'),
    currentLabel: text('currentLabel'),
    /** The answer tells of its level now, be it that it has none. */
    tellsCurrent: (record: Fields) => 'currentScheme' in record || 'currentLevel' in record,
  },
  'levelRequests',
);
export type LevelRequest = RecordBy<typeof levelRequest>;

/** A facility's wish for a module above its level. */
export const featureRequest = recordReader('request', {
  ...asked,
  levelScheme: text('levelScheme'),
  serviceLevel: text('serviceLevel'),
  featureLabel: text('featureLabel', 'featureKey'),
});
export type FeatureRequest = RecordBy<typeof featureRequest>;

/** A facility's wish for a department above its level, or for more departments than it may run. */
export const departmentRequest = recordReader('request', {
  ...asked,
  levelScheme: text('levelScheme'),
  serviceLevel: text('serviceLevel'),
  /** department, limit */
  kind: code('kind'),
  templateCode: text('templateCode'),
  templateName: text('templateName', 'templateCode'),
  requestedLimit: number('requestedLimit'),
  maxDepartments: number('maxDepartments'),
});
export type DepartmentRequest = RecordBy<typeof departmentRequest>;

export const departmentRequestDecision = recordReader('decision', {
  kind: code('kind'),
  switchedOn: flag('switchedOn'),
  blockedBy: words('blockedBy'),
  limitReached: flag('limitReached'),
});
export type DepartmentRequestDecision = RecordBy<typeof departmentRequestDecision>;

/** A level that waits for its day. */
export const scheduledLevelChange = recordReader('change', {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName', 'facility.name'),
  effectiveFrom: text('effectiveFrom'),
  currentLabel: text('currentLabel'),
  toLabel: text('toLabel'),
  reason: text('reason'),
  source: code('source'),
  createdByEmail: text('createdByEmail'),
  /** scheduled, applied, failed, cancelled */
  status: code('status'),
  failureReason: text('failureReason'),
  cancelReason: text('cancelReason'),
});
export type ScheduledLevelChange = RecordBy<typeof scheduledLevelChange>;

const importedLevel = recordReader('level', {
  levelScheme: text('levelScheme'),
  serviceLevel: text('serviceLevel'),
  levelLabel: text('levelLabel'),
});
const importRow = recordReader('row', {
  line: number('line'),
  /** The facility that was found. */
  facilityName: text('facilityName'),
  /** What the file calls it. */
  ref: text('ref'),
  from: ({ from }: Fields) => importedLevel(inside(from)),
  to: ({ to }: Fields) => (isRecord(to) ? importedLevel(to) : undefined),
  /** change, confirm, unchanged, error */
  status: code('status'),
  error: text('error'),
  gained: words('gained'),
  lost: words('lost'),
  keptReadOnly: many(keptModule, 'keptReadOnly'),
  reason: text('reason'),
});
export type LevelImportRow = RecordBy<typeof importRow>;

/** What a file of levels would do. */
export function levelImportPreviewOf(answer: unknown) {
  const preview = expectRecord(answer, 'preview');
  const summary = expectRecord(preview.summary);
  const count = (name: string) => asNumber(summary[name]) ?? 0;
  return {
    change: count('change'),
    confirm: count('confirm'),
    unchanged: count('unchanged'),
    error: count('error'),
    keptReadOnly: count('keptReadOnly'),
    /** Ties the import to the text that was looked at. */
    checksum: asText(preview.checksum),
    rows: expectList<Fields>(preview.rows).map(importRow),
  };
}
export type LevelImportPreview = ReturnType<typeof levelImportPreviewOf>;

export const levelImportResult = recordReader('result', {
  changed: number('changed'),
  confirmed: number('confirmed'),
  skipped: number('skipped'),
  scheduled: number('scheduled'),
  effectiveFrom: text('effectiveFrom'),
});

export type LevelImportResult = RecordBy<typeof levelImportResult>;

export const levelImport = recordReader('import', {
  createdAt: text('createdAt'),
  fileName: text('fileName'),
  reason: text('reason'),
  changedCount: number('changedCount'),
  confirmedCount: number('confirmedCount'),
  skippedCount: number('skippedCount'),
  createdByEmail: text('createdByEmail'),
});
export type LevelImportRecord = RecordBy<typeof levelImport>;

const gateFacility = recordReader('facility', {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName', 'facilityId'),
  levelLabel: text('levelLabel'),
  wouldBlock: number('wouldBlock'),
  blocked: number('blocked'),
  features: number('features'),
  lastSeenAt: text('lastSeenAt'),
});
export type GateFacilitySummary = RecordBy<typeof gateFacility>;

const gateRow = recordReader('row', {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName', 'facilityId'),
  levelLabel: text('levelLabel'),
  featureKey: text('featureKey'),
  featureLabel: text('featureLabel', 'featureKey'),
  kind: code('kind'),
  route: text('route'),
  code: text('code'),
  /** would_block, blocked */
  outcome: code('outcome'),
  count: number('count'),
  lastSeenAt: text('lastSeenAt'),
  lastUserEmail: text('lastUserEmail'),
});
export type GateReportRow = RecordBy<typeof gateRow>;

/** What the gates of levels and departments refused, or would refuse. */
export function gateReportOf(answer: unknown) {
  const report = expectRecord(answer, 'report');
  const totals = expectRecord(report.totals);
  const count = (name: string) => asNumber(totals[name]);
  const { departmentEnforcement: departments } = report;
  return {
    enforcing: report.enforcing === true,
    departments: isRecord(departments)
      ? { all: departments.all === true, countries: listOf(departments.countries).map(asText) }
      : undefined,
    totals: {
      wouldBlock: count('wouldBlock'),
      blocked: count('blocked'),
      facilities: count('facilities'),
      features: count('features'),
    },
    facilities: expectList<Fields>(report.facilities).map(gateFacility),
    rows: listOf<Fields>(report.rows).map(gateRow),
  };
}
export type GateReport = ReturnType<typeof gateReportOf>;

const policyFeature = recordReader('feature', {
  featureKey: text('featureKey'),
  label: text('label', 'featureKey'),
  isBuilt: ({ isBuilt }: Fields) => isBuilt !== false,
});

/** Which modules each tier has, may switch on, or has to ask for. */
export function tierPolicyOf(answer: unknown) {
  const policy = expectRecord(answer, 'policy');
  const cells = expectList<Fields>(policy.tierPolicy);
  const held = new Map(
    cells.map(cell => [
      `${asText(cell.canonicalTier)} ${asText(cell.featureKey)}`,
      asText(cell.availability),
    ]),
  );
  return {
    tiers: expectList(policy.tiers).flatMap(tier => asNumber(tier) ?? []),
    features: expectList<Fields>(policy.features).map(policyFeature),
    /** Empty for a cell that nobody has set. */
    valueOf: (tier: number, featureKey: string): string => held.get(`${tier} ${featureKey}`) ?? '',
  };
}
export type TierPolicy = ReturnType<typeof tierPolicyOf>;

const designationLevel = recordReader('level', { level: text('level'), label: text('label', 'level') });
/** What a facility can be certified for. */
export const designationType = recordReader(
  'type',
  {
    designationType: text('designationType'),
    label: text('label', 'designationType'),
    levels: many(designationLevel, 'levels'),
  },
  'designations',
);
export type DesignationType = RecordBy<typeof designationType>;

export const facilityDesignation = recordReader('designation', {
  designationType: text('designationType'),
  level: text('level'),
  validTo: text('validTo'),
});
export type FacilityDesignation = RecordBy<typeof facilityDesignation>;

/** A department that facilities can run. */
export const departmentTemplate = recordReader('template', {
  code: text('code'),
  name: text('name', 'code'),
  category: text('category'),
  careSetting: text('careSetting'),
  type: text('type'),
  dependsOnFeatures: words('dependsOnFeatures'),
  defaultIntakeForms: words('defaultIntakeForms'),
  specialtyModule: text('specialtyModule'),
  registrationPrefix: text('registrationPrefix'),
  isSupport: flag('isSupport'),
  isActive: ({ isActive }: Fields) => isActive !== false,
  ...lastChange,
});
export type DepartmentTemplate = RecordBy<typeof departmentTemplate>;

const policyChange = recordReader('change', { schemeCode: text('schemeCode'), ...lastChange });

/** Which departments each tier has, and where a scheme's own levels differ. */
export function departmentPolicyOf(answer: unknown) {
  const policy = expectRecord(answer, 'policy');
  const held = (name: string, of: string) =>
    new Map(
      expectList<Fields>(policy[name]).map(cell => [
        [name === 'schemePolicy' && asText(cell.schemeCode), asText(cell.templateCode), asText(cell[of])]
          .filter(Boolean)
          .join(' '),
        asText(cell.availability),
      ]),
    );
  const [tiers, schemes] = [held('tierPolicy', 'canonicalTier'), held('schemePolicy', 'levelValue')];
  const changes = listOf<Fields>(policy.lastChanges).map(policyChange);
  return {
    templates: departmentTemplate.list(expectList(policy.templates)),
    atTier: (template: string, tier: number) => tiers.get(`${template} ${tier}`) ?? 'unavailable',
    /** Empty where the level follows its tier. */
    atLevel: (scheme: string, template: string, level: number) =>
      schemes.get(`${scheme} ${template} ${level}`) ?? '',
    /** Without a scheme, of the defaults of the tiers. */
    lastChange: (scheme: string) => changes.find(({ schemeCode }) => schemeCode === scheme),
  };
}
export type DepartmentPolicy = ReturnType<typeof departmentPolicyOf>;

const reconcileReport = recordReader('report', {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName'),
  /** It has no level. */
  legacy: flag('legacy'),
  error: text('error'),
  created: many(
    recordReader('department', {
      templateCode: text('templateCode'),
      name: text('name'),
      state: code('state'),
    }),
    'created',
  ),
  linked: many(
    recordReader('department', {
      name: text('name'),
      templateCode: text('templateCode'),
      matchedBy: code('matchedBy'),
    }),
    'linked',
  ),
  stateChanges: many(
    recordReader('department', {
      name: text('name'),
      from: code('from'),
      to: code('to'),
      reason: text('reason'),
    }),
    'stateChanges',
  ),
  conflicts: many(
    recordReader('conflict', { templateCode: text('templateCode'), reason: text('reason') }),
    'conflicts',
  ),
});
export type DepartmentReconcileReport = RecordBy<typeof reconcileReport>;

/** What bringing departments in line with the policy would do, or did. */
export function departmentReconcileResultOf(answer: unknown, isWritten = false) {
  // Once it is done, an answer that can't be read is no failure.
  const result = isWritten ? inside(recordOf(answer, 'result')) : expectRecord(answer, 'result');
  const totals = isWritten ? inside(result.totals) : expectRecord(result.totals);
  const count = (name: string) => asNumber(totals[name]) ?? 0;
  return {
    dryRun: !isWritten,
    facilities: asNumber(result.facilities) ?? 0,
    created: count('created'),
    linked: count('linked'),
    stateChanges: count('stateChanges'),
    conflicts: count('conflicts'),
    failures: count('failures'),
    reports: (isWritten ? listOf<Fields>(result.reports) : expectList<Fields>(result.reports)).map(
      reconcileReport,
    ),
  };
}
export type DepartmentReconcileResult = ReturnType<typeof departmentReconcileResultOf>;

const catalogueEntry = recordReader('entry', {
  code: text('code'),
  name: text('name', 'code'),
  availability: code('availability'),
  blockedByLabels: words('blockedByLabels'),
  /** Empty while the facility has never added it. */
  departmentId: ({ department }: Fields) => text('id', '_id')(inside(department)),
  state: code('department.state'),
  futureAppointments: number('liveData.futureAppointments'),
  openAdmissions: number('liveData.openAdmissions'),
});
export type DepartmentCatalogueEntry = RecordBy<typeof catalogueEntry>;

const departmentOverride = recordReader('override', {
  templateCode: text('templateCode'),
  override: code('override'),
  /** Empty where it has no end. */
  expiresAt: text('expiresAt'),
  /** Why the platform has decided so. */
  reason: text('reason'),
});

/** What one facility runs, might run, and was allowed or denied. */
export function facilityDepartmentsOf(answer: unknown) {
  const view = expectRecord(answer);
  const catalogue = expectRecord(view.catalogue);
  return {
    entries: expectList<Fields>(catalogue.entries).map(catalogueEntry),
    usedDepartments: asNumber(catalogue.usedDepartments),
    /** The limit in force; without one any number may run. */
    allowed: asNumber(catalogue.maxDepartments),
    overrides: listOf<Fields>(view.overrides).map(departmentOverride),
    /** The limit that was set for this facility alone. */
    ownLimit: asNumber(view.maxDepartments),
  };
}
export type FacilityDepartmentsView = ReturnType<typeof facilityDepartmentsOf>;

/** A place outside the platform to which patients are referred. */
export const outsideFacility = recordReader(
  'facility',
  {
    name: text('name'),
    countryCode: text('countryCode'),
    region: text('region'),
    facilityType: code('facilityType'),
    address: text('address'),
    phone: text('phone'),
    email: text('email'),
    estimatedTier: number('estimatedTier'),
    specialties: words('specialties'),
    isOverseas: flag('isOverseas'),
    isVerified: (record: Fields) =>
      flag('isVerified', 'verified')(record) || code('kind', 'status')(record) === 'verified',
    linkedFacilityId: reference('linkedFacilityId', 'linkedFacility'),
    linkedFacilityName: text('linkedFacilityName', 'linkedFacility.name'),
  },
  'facilities',
  'items',
);
export type OutsideFacility = RecordBy<typeof outsideFacility>;
