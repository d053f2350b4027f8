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

const authority = '/level-authority';
const facilityPath = (facilityId: string) => authority + path`/facilities/${facilityId}`;
const schemePath = (scheme: string) => authority + path`/schemes/${scheme}`;

/** The national authority that sets the service levels of all facilities. */
export const levelAuthorityService = {
  listFacilities: (query: object = {}) => get(`${authority}/facilities`, query),
  getScope: () => get(`${authority}/scope`),
  setFacilityCountry: (facilityId: string, countryCode: string) =>
    patch(`${facilityPath(facilityId)}/country`, { countryCode }),
  history: (facilityId: string) => get(`${facilityPath(facilityId)}/history`),
  previewLevel: (facilityId: string, levelScheme: string, serviceLevel: number) =>
    post(`${facilityPath(facilityId)}/level/preview`, { levelScheme, serviceLevel, reason: 'preview' }),
  changeLevel: (
    facilityId: string,
    levelScheme: string,
    serviceLevel: number,
    reason: string,
    effectiveFrom?: string,
  ) =>
    patch(`${facilityPath(facilityId)}/level`, {
      levelScheme,
      serviceLevel,
      reason,
      effectiveFrom: effectiveFrom || undefined,
    }),
  confirmLevel: (facilityId: string, note?: string) =>
    post(`${facilityPath(facilityId)}/level/confirm`, note ? { note } : {}),
  listRequests: (status?: string) => get(`${authority}/requests`, { status }),
  decideRequest: (requestId: string, decision: string, { note, validTo }: Decision = {}) =>
    post(authority + path`/requests/${requestId}/decision`, {
      decision,
      note: note || undefined,
      validTo: validTo || undefined,
    }),
  listLevelRequests: (status?: string) => get(`${authority}/level-requests`, { status }),
  decideLevelRequest: (requestId: string, decision: string, note?: string, effectiveFrom?: string) =>
    post(authority + path`/level-requests/${requestId}/decision`, {
      decision,
      note: note || undefined,
      effectiveFrom: effectiveFrom || undefined,
    }),
  listScheduled: (status?: string) => get(`${authority}/scheduled`, { status }),
  cancelScheduled: (changeId: string, reason?: string) =>
    post(authority + path`/scheduled/${changeId}/cancel`, reason ? { reason } : {}),
  previewImport: (csv: string, fileName?: string) =>
    post(`${authority}/imports/preview`, { csv, fileName: fileName || undefined }),
  applyImport: ({ csv, fileName, reason, checksum, skipErrors, effectiveFrom }: LevelImport) =>
    post(`${authority}/imports`, {
      csv,
      reason,
      checksum,
      skipErrors: Boolean(skipErrors),
      fileName: fileName || undefined,
      effectiveFrom: effectiveFrom || undefined,
    }),
  listImports: () => get(`${authority}/imports`),
  gateReport: (query: object = {}) => get(`${authority}/gate-report`, query),
  getPolicy: () => get(`${authority}/policy`),
  setTierPolicy: (tier: string, feature: string, availability: string) =>
    put(authority + path`/policy/tiers/${tier}/${feature}`, { availability }),
  setSchemeOverride: (scheme: string, level: string | number, feature: string, availability: string) =>
    put(authority + path`/policy/schemes/${scheme}/levels/${level}/${feature}`, { availability }),
  listSchemes: () => get('/facility-features/schemes'),
  listCountries: () => get('/facility-features/countries'),
  listAdminSchemes: () => get(`${authority}/schemes`),
  previewNewScheme: (scheme: object) => post(`${authority}/schemes/preview`, scheme),
  createScheme: (scheme: object, reason: string) => post(`${authority}/schemes`, { ...scheme, reason }),
  previewScheme: (schemeId: string, scheme: object) => post(`${schemePath(schemeId)}/preview`, scheme),
  saveScheme: (schemeId: string, scheme: object, reason: string) =>
    put(schemePath(schemeId), { ...scheme, reason }),
  deleteScheme: (schemeId: string, reason: string) =>
    apiClient.delete(schemePath(schemeId), online, { reason }),
  designationTypes: () => get(`${authority}/designations`),
  listDesignations: (facilityId: string) => get(`${facilityPath(facilityId)}/designations`),
  previewDesignation: (facilityId: string, type: string, level: string | number) =>
    post(facilityPath(facilityId) + path`/designations/${type}/preview`, { level }),
  setDesignation: (
    facilityId: string,
    type: string,
    level: string | number,
    reason: string,
    validTo?: string,
  ) =>
    put(facilityPath(facilityId) + path`/designations/${type}`, {
      level,
      reason,
      validTo: validTo || undefined,
    }),
};

const catalog = '/department-catalog';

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
  listTemplates: () => get(`${catalog}/templates`),
  createTemplate: (template: object, reason: string) => post(`${catalog}/templates`, { ...template, reason }),
  updateTemplate: (templateId: string, template: object, reason: string) =>
    put(catalog + path`/templates/${templateId}`, { ...template, reason }),
  getPolicy: (organizationType?: string) => get(`${catalog}/policy`, { organizationType }),
  setTierPolicy: (cells: Fields[], reason: string) => put(`${catalog}/policy`, { cells, reason }),
  setSchemePolicy: (scheme: string, cells: Fields[], reason: string) =>
    put(catalog + path`/schemes/${scheme}/policy`, { cells, reason }),
  facilityDepartments: (facilityId: string) => get(`${facilityPath(facilityId)}/departments`),
  setOverride: (facilityId: string, code: string, { override, reason, expiresAt }: DepartmentOverride) =>
    put(facilityPath(facilityId) + path`/departments/${code}`, {
      override,
      reason,
      expiresAt: expiresAt || undefined,
    }),
  setMaxDepartments: (facilityId: string, maxDepartments: number, reason: string) =>
    put(`${facilityPath(facilityId)}/max-departments`, { maxDepartments, reason }),
  listRequests: (status?: string) => get(`${authority}/department-requests`, { status }),
  decideRequest: (requestId: string, decision: string, details: DepartmentDecision = {}) =>
    post(authority + path`/department-requests/${requestId}/decision`, {
      decision,
      note: details.note || undefined,
      expiresAt: details.expiresAt || undefined,
      grantFeatures: details.grantFeatures ? true : undefined,
    }),
  reconcile: (filter: object, { dryRun = true }: { dryRun?: boolean } = {}) =>
    post(`${authority}/departments/reconcile`, { ...filter, dryRun }),
};

const external = `${authority}/external-facilities`;

/** Facilities outside the platform that the level authority keeps a record of. */
export const externalFacilitiesService = {
  list: (query: object = {}) => apiClient.get(external, { ...query }, { ...online, _noMerge: true }),
  create: (facility: object) => post(external, facility),
  update: (id: string, facility: object) => put(external + path`/${id}`, facility),
  verify: (id: string) => post(external + path`/${id}/verify`),
  link: (id: string, facilityId: string) => post(external + path`/${id}/link`, { facilityId }),
};
