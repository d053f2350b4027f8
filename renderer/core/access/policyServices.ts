import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { FeatureState } from './features';

export { describePolicyError, tomorrowDateString, toStartOfDayIso } from './policyErrors';

/** What a facility, a level or a scheme allows is changed on the server or not at all, never from a queue. */
const online = { noOffline: true };

const get = (address: string, query: object = {}) => apiClient.get(address, { ...query }, online);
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

/** The national authority that sets the service levels of all facilities. */
export const levelAuthorityService = {
  listFacilities: (query: object = {}) => get('/level-authority/facilities', query),
  getScope: () => get('/level-authority/scope'),
  setFacilityCountry: (facilityId: string, countryCode: string) =>
    patch(path`/level-authority/facilities/${facilityId}/country`, { countryCode }),
  history: (facilityId: string) => get(path`/level-authority/facilities/${facilityId}/history`),
  previewLevel: (facilityId: string, levelScheme: string, serviceLevel: number) =>
    post(path`/level-authority/facilities/${facilityId}/level/preview`, {
      levelScheme,
      serviceLevel,
      reason: 'preview',
    }),
  changeLevel: (
    facilityId: string,
    levelScheme: string,
    serviceLevel: number,
    reason: string,
    effectiveFrom?: string,
  ) =>
    patch(path`/level-authority/facilities/${facilityId}/level`, {
      levelScheme,
      serviceLevel,
      reason,
      effectiveFrom: effectiveFrom || undefined,
    }),
  confirmLevel: (facilityId: string, note?: string) =>
    post(path`/level-authority/facilities/${facilityId}/level/confirm`, note ? { note } : {}),
  listRequests: (status?: string) => get('/level-authority/requests', { status }),
  decideRequest: (requestId: string, decision: string, { note, validTo }: Decision = {}) =>
    post(path`/level-authority/requests/${requestId}/decision`, {
      decision,
      note: note || undefined,
      validTo: validTo || undefined,
    }),
  listLevelRequests: (status?: string) => get('/level-authority/level-requests', { status }),
  decideLevelRequest: (requestId: string, decision: string, note?: string, effectiveFrom?: string) =>
    post(path`/level-authority/level-requests/${requestId}/decision`, {
      decision,
      note: note || undefined,
      effectiveFrom: effectiveFrom || undefined,
    }),
  listScheduled: (status?: string) => get('/level-authority/scheduled', { status }),
  cancelScheduled: (changeId: string, reason?: string) =>
    post(path`/level-authority/scheduled/${changeId}/cancel`, reason ? { reason } : {}),
  previewImport: (csv: string, fileName?: string) =>
    post('/level-authority/imports/preview', { csv, fileName: fileName || undefined }),
  applyImport: ({ csv, fileName, reason, checksum, skipErrors, effectiveFrom }: LevelImport) =>
    post('/level-authority/imports', {
      csv,
      reason,
      checksum,
      skipErrors: Boolean(skipErrors),
      fileName: fileName || undefined,
      effectiveFrom: effectiveFrom || undefined,
    }),
  listImports: () => get('/level-authority/imports'),
  gateReport: (query: object = {}) => get('/level-authority/gate-report', query),
  getPolicy: () => get('/level-authority/policy'),
  setTierPolicy: (tier: string, feature: string, availability: string) =>
    put(path`/level-authority/policy/tiers/${tier}/${feature}`, { availability }),
  setSchemeOverride: (scheme: string, level: string | number, feature: string, availability: string) =>
    put(path`/level-authority/policy/schemes/${scheme}/levels/${level}/${feature}`, { availability }),
  listSchemes: () => get('/facility-features/schemes'),
  listCountries: () => get('/facility-features/countries'),
  listAdminSchemes: () => get('/level-authority/schemes'),
  previewNewScheme: (scheme: object) => post('/level-authority/schemes/preview', scheme),
  createScheme: (scheme: object, reason: string) => post('/level-authority/schemes', { ...scheme, reason }),
  previewScheme: (schemeId: string, scheme: object) =>
    post(path`/level-authority/schemes/${schemeId}/preview`, scheme),
  saveScheme: (schemeId: string, scheme: object, reason: string) =>
    put(path`/level-authority/schemes/${schemeId}`, { ...scheme, reason }),
  deleteScheme: (schemeId: string, reason: string) =>
    apiClient.delete(path`/level-authority/schemes/${schemeId}`, online, { reason }),
  designationTypes: () => get('/level-authority/designations'),
  listDesignations: (facilityId: string) => get(path`/level-authority/facilities/${facilityId}/designations`),
  previewDesignation: (facilityId: string, type: string, level: string | number) =>
    post(path`/level-authority/facilities/${facilityId}/designations/${type}/preview`, { level }),
  setDesignation: (
    facilityId: string,
    type: string,
    level: string | number,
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
  override: string;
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
  listTemplates: () => get('/department-catalog/templates'),
  createTemplate: (template: object, reason: string) =>
    post('/department-catalog/templates', { ...template, reason }),
  updateTemplate: (templateId: string, template: object, reason: string) =>
    put(path`/department-catalog/templates/${templateId}`, { ...template, reason }),
  getPolicy: (organizationType?: string) => get('/department-catalog/policy', { organizationType }),
  setTierPolicy: (cells: Fields[], reason: string) => put('/department-catalog/policy', { cells, reason }),
  setSchemePolicy: (scheme: string, cells: Fields[], reason: string) =>
    put(path`/department-catalog/schemes/${scheme}/policy`, { cells, reason }),
  facilityDepartments: (facilityId: string) =>
    get(path`/level-authority/facilities/${facilityId}/departments`),
  setOverride: (facilityId: string, code: string, { override, reason, expiresAt }: DepartmentOverride) =>
    put(path`/level-authority/facilities/${facilityId}/departments/${code}`, {
      override,
      reason,
      expiresAt: expiresAt || undefined,
    }),
  setMaxDepartments: (facilityId: string, maxDepartments: number, reason: string) =>
    put(path`/level-authority/facilities/${facilityId}/max-departments`, { maxDepartments, reason }),
  listRequests: (status?: string) => get('/level-authority/department-requests', { status }),
  decideRequest: (requestId: string, decision: string, details: DepartmentDecision = {}) =>
    post(path`/level-authority/department-requests/${requestId}/decision`, {
      decision,
      note: details.note || undefined,
      expiresAt: details.expiresAt || undefined,
      grantFeatures: details.grantFeatures ? true : undefined,
    }),
  reconcile: (filter: object, { dryRun = true }: { dryRun?: boolean } = {}) =>
    post('/level-authority/departments/reconcile', { ...filter, dryRun }),
};

/** Facilities outside the platform that the level authority keeps a record of. */
export const externalFacilitiesService = {
  list: (query: object = {}) =>
    apiClient.get('/level-authority/external-facilities', { ...query }, { ...online, _noMerge: true }),
  create: (facility: object) => post('/level-authority/external-facilities', facility),
  update: (id: string, facility: object) => put(path`/level-authority/external-facilities/${id}`, facility),
  verify: (id: string) => post(path`/level-authority/external-facilities/${id}/verify`),
  link: (id: string, facilityId: string) =>
    post(path`/level-authority/external-facilities/${id}/link`, { facilityId }),
};
