import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { expectPage, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { FeatureState } from './features';
import {
  departmentPolicyOf,
  departmentReconcileResultOf,
  departmentRequest,
  departmentRequestDecision,
  departmentTemplate,
  designationType,
  facilityDepartmentsOf,
  facilityDesignation,
  featureRequest,
  gateReportOf,
  type LevelledFacility,
  levelChangePreviewOf,
  levelChangeResult,
  levelHistoryEntry,
  levelImport,
  levelImportPreviewOf,
  levelImportResult,
  levelledFacility,
  levelRequest,
  outsideFacility,
  scheduledLevelChange,
  schemePreviewOf,
  levelScheme as schemeReader,
  tierPolicyOf,
} from './policyRecords';

export { describePolicyError, toEndOfDayIso, tomorrowDateString, toStartOfDayIso } from './policyErrors';

/** What a facility, a level or a scheme allows is changed on the server or not at all, never from a queue. */
const online = { noOffline: true };

const get = (address: string, query: object = {}, signal?: AbortSignal) =>
  apiClient.get(address, { ...query }, { ...online, signal });
const post = (address: string, body: object = {}) => apiClient.post(address, body, online);
const put = (address: string, body: object) => apiClient.put(address, body, online);
const patch = (address: string, body: object) => apiClient.patch(address, body, online);

/** A facility's own modules, and its requests for others or for another level. */
export const facilityFeatureAdminService = {
  getDetails: () => get('/facility-features/me/details'),
  setFeature: (feature: string, state: FeatureState, reason?: string) =>
    put(path`/facility-features/me/${feature}`, { state, reason: reason || undefined }),
  createRequest: (featureKey: string, justification: string) =>
    post('/facility-features/me/requests', { featureKey, justification }),
  withdrawRequest: (requestId: string) => post(path`/facility-features/me/requests/${requestId}/withdraw`),
  listSchemes: () => get('/facility-features/schemes'),
  previewLevelRequest: (levelScheme: string, serviceLevel: number) =>
    post('/facility-features/me/level-requests/preview', { levelScheme, serviceLevel }),
  createLevelRequest: (levelScheme: string, serviceLevel: number, justification: string) =>
    post('/facility-features/me/level-requests', { levelScheme, serviceLevel, justification }),
  withdrawLevelRequest: (requestId: string) =>
    post(path`/facility-features/me/level-requests/${requestId}/withdraw`),
};

export interface Decision {
  note?: string;
  validTo?: string;
}

export interface LevelImport {
  csv: string;
  fileName?: string;
  reason: string;
  checksum: string;
  skipErrors?: boolean;
  effectiveFrom?: string;
}

/** A level of a scheme; without a scheme the facility has none. */
export interface LevelTarget {
  levelScheme: string | null;
  serviceLevel: number | null;
}

/** Another authority may have decided about the facility since it was shown. */
const levelledAs = ({ _id, name, ...shown }: LevelledFacility): DecidedOn => ({
  // It has no address of its own here.
  read: `/level-authority/facilities?search=${encodeURIComponent(name)}&limit=100`,
  facts: {
    level: [shown.levelLabel, `${_id}.levelLabel`],
    'code of the level': [shown.levelCode, `${_id}.levelCode`],
    'planned level': [
      shown.plannedLevel,
      `${_id}.scheduledLevelChange.toLabel`,
      `${_id}.scheduledLevelChange.toLevel`,
    ],
    'planned for': [shown.plannedFrom, `${_id}.scheduledLevelChange.effectiveFrom`],
  },
});

/** The national authority that sets the service levels of all facilities. */
export const levelAuthorityService = {
  listFacilities: async (query: object = {}, signal?: AbortSignal) =>
    levelledFacility.page(await get('/level-authority/facilities', query, signal)),
  getScope: () => get('/level-authority/scope'),
  setFacilityCountry: (facilityId: string, countryCode: string) =>
    patch(path`/level-authority/facilities/${facilityId}/country`, { countryCode }),
  history: async (facilityId: string) =>
    levelHistoryEntry.list(await get(path`/level-authority/facilities/${facilityId}/history`)),
  previewLevel: async (facilityId: string, { levelScheme, serviceLevel }: LevelTarget) =>
    levelChangePreviewOf(
      await post(path`/level-authority/facilities/${facilityId}/level/preview`, {
        levelScheme,
        serviceLevel,
        reason: 'preview',
      }),
    ),
  changeLevel: async (
    facilityId: string,
    { levelScheme, serviceLevel }: LevelTarget,
    reason: string,
    effectiveFrom?: string,
    known?: LevelledFacility,
  ) =>
    levelChangeResult.written(
      await apiClient.patch(
        path`/level-authority/facilities/${facilityId}/level`,
        { levelScheme, serviceLevel, reason, effectiveFrom: effectiveFrom || undefined },
        { ...online, decidedOn: known && levelledAs(known) },
      ),
    ),
  confirmLevel: (facilityId: string, note?: string, known?: LevelledFacility) =>
    apiClient.post(path`/level-authority/facilities/${facilityId}/level/confirm`, note ? { note } : {}, {
      ...online,
      decidedOn: known && levelledAs(known),
    }),
  listRequests: async (status?: string) =>
    featureRequest.list(await get('/level-authority/requests', { status: status || undefined })),
  decideRequest: (requestId: string, decision: string, { note, validTo }: Decision = {}) =>
    post(path`/level-authority/requests/${requestId}/decision`, {
      decision,
      note: note || undefined,
      validTo: validTo || undefined,
    }),
  listLevelRequests: async (status?: string) =>
    levelRequest.list(await get('/level-authority/level-requests', { status: status || undefined })),
  decideLevelRequest: async (requestId: string, decision: string, note?: string, effectiveFrom?: string) =>
    levelChangeResult.written(
      await post(path`/level-authority/level-requests/${requestId}/decision`, {
        decision,
        note: note || undefined,
        effectiveFrom: effectiveFrom || undefined,
      }),
    ),
  listScheduled: async (status?: string) =>
    scheduledLevelChange.list(await get('/level-authority/scheduled', { status: status || undefined })),
  cancelScheduled: (changeId: string, reason?: string) =>
    post(path`/level-authority/scheduled/${changeId}/cancel`, reason ? { reason } : {}),
  previewImport: async (csv: string, fileName?: string) =>
    levelImportPreviewOf(
      await post('/level-authority/imports/preview', { csv, fileName: fileName || undefined }),
    ),
  applyImport: async ({ csv, fileName, reason, checksum, skipErrors, effectiveFrom }: LevelImport) =>
    levelImportResult.written(
      await post('/level-authority/imports', {
        csv,
        reason,
        checksum,
        skipErrors: Boolean(skipErrors),
        fileName: fileName || undefined,
        effectiveFrom: effectiveFrom || undefined,
      }),
    ),
  listImports: async () => levelImport.list(await get('/level-authority/imports')),
  gateReport: async (query: object = {}, signal?: AbortSignal) =>
    gateReportOf(await get('/level-authority/gate-report', query, signal)),
  getPolicy: async () => tierPolicyOf(await get('/level-authority/policy')),
  /** Answers with the whole policy, as it is by then. */
  setTierPolicy: (tier: number, feature: string, availability: string) =>
    put(path`/level-authority/policy/tiers/${tier}/${feature}`, { availability }),
  setSchemeOverride: (scheme: string, level: string | number, feature: string, availability: string) =>
    put(path`/level-authority/policy/schemes/${scheme}/levels/${level}/${feature}`, { availability }),
  listSchemes: async () => schemeReader.list(await get('/facility-features/schemes')),
  listCountries: async () => expectPage<Fields>(await get('/facility-features/countries'), 'countries').rows,
  listAdminSchemes: async () => schemeReader.list(await get('/level-authority/schemes')),
  previewNewScheme: async (scheme: object) =>
    schemePreviewOf(await post('/level-authority/schemes/preview', scheme)),
  createScheme: (scheme: object, reason: string) => post('/level-authority/schemes', { ...scheme, reason }),
  previewScheme: async (schemeId: string, scheme: object) =>
    schemePreviewOf(await post(path`/level-authority/schemes/${schemeId}/preview`, scheme)),
  saveScheme: (schemeId: string, scheme: object, reason: string) =>
    put(path`/level-authority/schemes/${schemeId}`, { ...scheme, reason }),
  deleteScheme: (schemeId: string, reason: string) =>
    apiClient.delete(path`/level-authority/schemes/${schemeId}`, online, { reason }),
  designationTypes: async () => designationType.list(await get('/level-authority/designations')),
  listDesignations: async (facilityId: string) =>
    facilityDesignation.list(await get(path`/level-authority/facilities/${facilityId}/designations`)),
  previewDesignation: async (facilityId: string, type: string, level: number | null) =>
    levelChangePreviewOf(
      await post(path`/level-authority/facilities/${facilityId}/designations/${type}/preview`, { level }),
    ),
  setDesignation: (
    facilityId: string,
    type: string,
    level: number | null,
    reason: string,
    validTo?: string,
  ) =>
    put(path`/level-authority/facilities/${facilityId}/designations/${type}`, {
      level,
      reason,
      validTo: validTo || undefined,
    }),
};

export interface DepartmentOverride {
  /** Null takes the override back. */
  override: string | null;
  reason: string;
  expiresAt?: string;
}

export interface DepartmentDecision {
  note?: string;
  expiresAt?: string;
  grantFeatures?: boolean;
}

/** Department templates, and which departments each tier or scheme may run. */
export const departmentCatalogService = {
  listTemplates: async () => departmentTemplate.list(await get('/department-catalog/templates')),
  createTemplate: (template: object, reason: string) =>
    post('/department-catalog/templates', { ...template, reason }),
  updateTemplate: (templateId: string, template: object, reason: string) =>
    put(path`/department-catalog/templates/${templateId}`, { ...template, reason }),
  getPolicy: async (organizationType?: string) =>
    departmentPolicyOf(await get('/department-catalog/policy', { organizationType })),
  setTierPolicy: (cells: Fields[], reason: string) => put('/department-catalog/policy', { cells, reason }),
  setSchemePolicy: (scheme: string, cells: Fields[], reason: string) =>
    put(path`/department-catalog/schemes/${scheme}/policy`, { cells, reason }),
  facilityDepartments: async (facilityId: string) =>
    facilityDepartmentsOf(await get(path`/level-authority/facilities/${facilityId}/departments`)),
  setOverride: (facilityId: string, code: string, { override, reason, expiresAt }: DepartmentOverride) =>
    put(path`/level-authority/facilities/${facilityId}/departments/${code}`, {
      override,
      reason,
      expiresAt: expiresAt || undefined,
    }),
  setMaxDepartments: (facilityId: string, maxDepartments: number | null, reason: string) =>
    put(path`/level-authority/facilities/${facilityId}/max-departments`, { maxDepartments, reason }),
  listRequests: async (status?: string) =>
    departmentRequest.list(
      await get('/level-authority/department-requests', { status: status || undefined }),
    ),
  decideRequest: async (requestId: string, decision: string, details: DepartmentDecision = {}) =>
    departmentRequestDecision.written(
      await post(path`/level-authority/department-requests/${requestId}/decision`, {
        decision,
        note: details.note || undefined,
        expiresAt: details.expiresAt || undefined,
        grantFeatures: details.grantFeatures ? true : undefined,
      }),
    ),
  reconcile: async (filter: object, { dryRun = true }: { dryRun?: boolean } = {}) =>
    departmentReconcileResultOf(
      await post('/level-authority/departments/reconcile', { ...filter, dryRun }),
      !dryRun,
    ),
};

/** Facilities outside the platform that the level authority keeps a record of. */
export const externalFacilitiesService = {
  list: async (query: object = {}, signal?: AbortSignal) =>
    outsideFacility.page(
      await apiClient.get(
        '/level-authority/external-facilities',
        { ...query },
        { ...online, _noMerge: true, signal },
      ),
    ),
  create: (facility: object) => post('/level-authority/external-facilities', facility),
  update: (id: string, facility: object) => put(path`/level-authority/external-facilities/${id}`, facility),
  verify: (id: string) => post(path`/level-authority/external-facilities/${id}/verify`),
  link: (id: string, facilityId: string) =>
    post(path`/level-authority/external-facilities/${id}/link`, { facilityId }),
};
