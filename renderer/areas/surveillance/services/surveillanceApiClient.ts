/*
 * Gives the screens one object through which they reach the surveillance server. Small factories
 * bind the name of a call from `SURVEILLANCE_ROUTES` to the transport, and their differences are
 * about waiting and keeping: which reads leave no copy on this device and which writes must be
 * online. The sign-in calls end in `arrived`, which either keeps a challenge in module state for
 * `verify2FA` and `resend2FA` or stores the session. Pictures take a path of their own:
 * `resolveSurveillanceImageUrl` asks for signed addresses and remembers them in memory for a
 * while, until a logout empties them.
 */
import { settings } from '#core/config/settings';
import { listen } from '#core/events/windowEvents';
import type { GetOptions } from '#core/http/reads';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { getPendingCount } from '#core/offline/pendingCounts';
import { processSyncQueue } from '#core/offline/syncEngine';
import { type FacilityPosition, type KnownPosition, positionKnown } from './facilityPosition';
import { routeOf, type SurveillanceCall } from './surveillanceRoutes';
import { storeSurveillanceSession, surveillanceToken } from './surveillanceSession';
import {
  accountCall,
  anyCall,
  collectionOf,
  surveillanceAuthPost,
  surveillanceGet,
  surveillanceUpload,
  surveillanceWrite,
  unwrapped,
} from './surveillanceTransport';

/**
 * Sent whole by `completeSetup`, the last step of a setup. `inviteToken` is what `validateInvite`
 * takes, and `setupToken` is what `verifySetupOtp` returned, so the code has to be verified before
 * this can be filled.
 */
export interface SurveillanceSetup {
  email: string;
  inviteToken: string;
  setupToken: string;
  password: string;
  fullName: string;
  position: string;
}

/** The server asks for a code before it opens the session. */
export interface SurveillanceChallenge {
  /**
   * The literal `true` lets a check of `requires2FA` tell this answer from a finished sign-in.
   */
  requires2FA: true;
  /**
   * Empty when the server only raised a flag and sent no token.
   */
  challengeToken: string;
  /**
   * What the server named, or else what was typed at sign-in, which need not be an email address.
   */
  email: string;
}

export interface SurveillanceSignedIn {
  /**
   * Declared although it is never set, so that callers can test `requires2FA` on either kind of
   * answer and have the type narrowed.
   */
  requires2FA?: undefined;
  /**
   * The user record of the answer, or the whole unwrapped answer where it has no such record.
   */
  user: Fields;
  /**
   * May be empty: an answer without a token still comes back in this shape, but no session was
   * stored for it.
   */
  accessToken: string;
}

/**
 * All are optional, so `uploadShapefile` also works with the file alone.
 */
interface ShapefileFields {
  countryCode?: string;
  districtFieldName?: string;
  regionFieldName?: string;
  subDistrictFieldName?: string;
  facilityFieldName?: string;
}

/** A read with its parameters; `signal` and what else `apiClient.get` takes stand behind them. */
const reads =
  (call: SurveillanceCall) =>
  <T = unknown>(query?: object, options?: GetOptions) =>
    surveillanceGet<T>(call, query, options);
/** The same of a list to which people here add, or whose rows they change: what waits on this device stands in it. */
const lists =
  (call: SurveillanceCall) =>
  <T = unknown>(query?: object, options?: GetOptions) =>
    surveillanceGet<T>(call, query, { collection: collectionOf(routeOf(call).path), ...options });
/** Asked again and again, or of many thousand rows: no copy of it stays here. */
const passing =
  (call: SurveillanceCall) =>
  <T = unknown>(query?: object, options?: GetOptions) =>
    surveillanceGet<T>(call, query, { noOffline: true, ...options });
/**
 * One record by its id, which fills ":id" in the route. The query stays empty, and no collection
 * is named as `lists` does, so only the caller's options say how it is kept.
 */
const readsOne =
  (call: SurveillanceCall) =>
  <T = unknown>(id: string, options?: GetOptions) =>
    surveillanceGet<T>(call, {}, options, id);
/**
 * A new record, or an action without an id such as `evaluateAlerts`. With `online` left false the
 * write may wait on this device; `true` is for what must reach the server now or fail, such as
 * `declareBreach`.
 */
const creates =
  (call: SurveillanceCall, online = false) =>
  <T = unknown>(fields: object = {}) =>
    surveillanceWrite<T>(call, fields, { online });
/**
 * A write to one existing record, whose id goes into the path and not into the fields. Deletions
 * use it too: the route supplies the method, and `fields` defaults to an empty object, so
 * `deleteIndicator(id)` needs nothing more.
 */
const changes =
  (call: SurveillanceCall, online = false) =>
  <T = unknown>(id: string, fields: object = {}) =>
    surveillanceWrite<T>(call, fields, { ids: [id], online });
/**
 * A step of a record that has no fields of its own, and the state that the record has after it. `about` says in words what
 * was done to what, for its author to know it by if it is refused later.
 */
const steps =
  (call: SurveillanceCall, status: string) =>
  <T = unknown>(id: string, about?: string) =>
    surveillanceWrite<T>(call, {}, { ids: [id], shows: { status, ...(about && { inWords: about }) } });
/**
 * These go through `accountCall` instead of `surveillanceWrite`, so there is no `online` choice to
 * make here. Calls whose route has ":id" need `ofUser`.
 */
const ofAccount =
  (call: SurveillanceCall) =>
  <T = unknown>(fields: object = {}) =>
    accountCall<T>(call, fields);
/**
 * Like `ofAccount`, for routes with ":id", such as "/surveillance/users/:id". Callers give the
 * user first, while `accountCall` takes the id last.
 */
const ofUser =
  (call: SurveillanceCall) =>
  <T = unknown>(userId: string, fields: object = {}) =>
    accountCall<T>(call, fields, userId);

/** Whoever signs in waits for this code; a new one is sent for the same attempt. */
let challenge: SurveillanceChallenge | undefined;

/**
 * The common end of `login`, `loginProxy`, `loginPinProxy` and `verify2FA`. It looks for a
 * challenge before it looks for an access token, so an answer that has both opens no session yet.
 * `identifier` is only a fallback for the email of a challenge.
 */
function arrived(answer: unknown, identifier: string): SurveillanceChallenge | SurveillanceSignedIn {
  const data = unwrapped(answer);
  const challengeToken = asText(data.challengeToken);
  // Any one of the three is enough. A flag without a token still yields a challenge, with
  // `challengeToken` empty.
  if (challengeToken || data.twoFactorRequired || data.mfaRequired) {
    // Replaces an earlier challenge, so `verify2FA` and `resend2FA` use the token of the latest
    // attempt.
    challenge = { requires2FA: true, challengeToken, email: asText(data.email) || identifier };
    return challenge;
  }
  // The token may come under either name.
  const accessToken = asText(firstOf(data.accessToken, data.token));
  // Anything but a record counts as no user, and the session is then stored with `undefined` for
  // it.
  const user = isRecord(data.user) ? data.user : undefined;
  // The challenge is forgotten only once a token is there. An answer with neither a challenge nor
  // a token leaves the earlier one in place, so that another code can be tried for it.
  if (accessToken) {
    challenge = undefined;
    storeSurveillanceSession(accessToken, user);
  }
  // Without a user record the caller gets the whole answer as `user`. This is also reached without
  // a token, so callers must look at `accessToken` before they take somebody for signed in.
  return { user: user ?? data, accessToken };
}

/** The surveillance server, as all screens of the health authorities reach it. */
export const surveillanceApiClient = {
  // The email goes out as typed, and serves again as the fallback if the server asks for a code
  // without naming an address.
  login: async (email: string, password: string) =>
    arrived(await surveillanceAuthPost('login', { email, password }), email),
  // Spaces around the identifier are not sent: " 4711 " goes out as "4711". The password stays
  // untouched, since a space may belong to it.
  loginProxy: async (identifier: string, password: string) =>
    arrived(
      await surveillanceAuthPost('loginProxy', { identifier: identifier.trim(), password }),
      identifier,
    ),
  // The PIN comes first here and the identifier second, the other way round than in `loginProxy`.
  // Both are strings, so the compiler would not notice them swapped.
  loginPinProxy: async (pin: string, identifier: string) =>
    arrived(await surveillanceAuthPost('loginPinProxy', { pin, identifier: identifier.trim() }), identifier),
  // The default is read at the moment of the call, so it is the token of the challenge then open.
  // The answer runs through `arrived` again: a token opens the session, while another challenge
  // replaces the first and keeps its email if the server names none.
  verify2FA: async (code: string, challengeToken = challenge?.challengeToken) =>
    arrived(await surveillanceAuthPost('verify2FA', { code, challengeToken }), challenge?.email ?? ''),
  // The answer goes straight to the caller and not through `arrived`, so the challenge kept here
  // stays as it was.
  resend2FA: () => surveillanceAuthPost('resend2FA', { challengeToken: challenge?.challengeToken }),
  /** With the token of now: by the time it is sent, the page may have forgotten it. */
  logout: () => surveillanceAuthPost('logout', {}, surveillanceToken()),
  requestPasswordReset: (email: string) => surveillanceAuthPost('requestPasswordReset', { email }),
  resetPassword: (reset: { email: string; code: string; newPassword: string }) =>
    surveillanceAuthPost('resetPassword', reset),
  validateInvite: (email: string, inviteToken: string) =>
    surveillanceAuthPost('validateInvite', { email, inviteToken }),
  requestOtp: (email: string) => surveillanceAuthPost('requestOtp', { email }),
  // Reduces the answer to the token that `completeSetup` needs, wherever the server put it.
  async verifySetupOtp(email: string, code: string): Promise<{ setupToken: string }> {
    const answer = await surveillanceAuthPost('verifySetupOtp', { email, code });
    // An answer that is no record becomes an empty one, so that reading `setupToken` from it
    // cannot throw.
    const root = isRecord(answer) ? answer : {};
    // The token may stand at the top of the answer or inside what `unwrapped` takes out of it.
    return { setupToken: asText(firstOf(root.setupToken, unwrapped(answer).setupToken)) };
  },
  completeSetup: (setup: SurveillanceSetup) => surveillanceAuthPost('completeSetup', setup),

  getProfile: <T = unknown>(options?: GetOptions) => surveillanceGet<T>('getProfile', {}, options),
  updateMinistryProfile: ofAccount('updateMinistryProfile'),
  // Hands back the server's answer, with `photoUrl` made complete where the server sent only a
  // path.
  async uploadProfilePhoto(file: File): Promise<Fields> {
    const answer = await surveillanceUpload<Fields>('uploadProfilePhoto', file, {}, 600_000);
    const photoUrl = asText(answer?.photoUrl);
    // A full address, or none at all, needs no completing and the answer is returned as it came.
    if (!photoUrl.startsWith('/')) return answer;
    // Cuts the base address from its first "/api/" onwards and puts the path behind the rest: a
    // base ending in "/api/v1" and a photo "/photos/7.jpg" give the bare server followed by
    // "/photos/7.jpg". The base needs the slash after "api", or nothing is cut.
    return { ...answer, photoUrl: settings.surveillanceApiBaseUrl.replace(/\/api\/.*$/, '') + photoUrl };
  },
  // The three names are written with underscores, unlike other fields here, and are passed on
  // exactly so.
  changePassword: (passwords: { old_password: string; new_password: string; confirm_password: string }) =>
    accountCall('changePassword', passwords),
  toggle2FA: ofAccount('toggle2FA'),
  toggleLoginAlerts: ofAccount('toggleLoginAlerts'),
  toggleNotifications: ofAccount('toggleNotifications'),
  listSecuritySessions: passing('listSecuritySessions'),
  revokeSession: ofAccount('revokeSession'),

  listMinistryUsers: reads('listMinistryUsers'),
  getMinistryUserStats: reads('getMinistryUserStats'),
  inviteMinistryUser: ofAccount('inviteMinistryUser'),
  updateMinistryUser: ofUser('updateMinistryUser'),
  deleteMinistryUser: ofUser('deleteMinistryUser'),
  reactivateMinistryUser: ofUser('reactivateMinistryUser'),
  resendMinistryInvite: ofUser('resendMinistryInvite'),
  getUserSessions: readsOne('getUserSessions'),
  getSecurityPolicy: reads('getSecurityPolicy'),
  updateSecurityPolicy: ofAccount('updateSecurityPolicy'),
  getServiceConnections: passing('getServiceConnections'),

  getNotifications: reads('getNotifications'),
  // These ids are fields of the request and not the `ids` option that fills ":id": the route has
  // no such place, and one call marks several notifications.
  markNotificationsRead: (ids: string[]) => surveillanceWrite('markNotificationsRead', { ids }),
  // The words searched for are sent as `q`. No copy is kept by default, but `options` are spread
  // last and can change that.
  globalSearch: <T = unknown>(query: string, type: string, limit: number, options?: GetOptions) =>
    surveillanceGet<T>('globalSearch', { q: query, type, limit }, { noOffline: true, ...options }),
  // Runs the queue without naming surveillance, while `getPendingSyncCount` asks for the
  // "surveillance" count alone.
  syncPending: () => processSyncQueue({ force: true }),
  getPendingSyncCount: (): number => getPendingCount('surveillance'),

  getRegions: reads('getRegions'),
  // Takes the region itself where its neighbours take a query object; without one `regionCode` is
  // undefined.
  getDistricts: <T = unknown>(regionCode?: string, options?: GetOptions) =>
    surveillanceGet<T>('getDistricts', { regionCode }, options),
  getVillages: reads('getVillages'),
  listShapefiles: reads('listShapefiles'),
  getShapefile: readsOne('getShapefile'),
  uploadShapefile: (file: File, fields: ShapefileFields = {}) =>
    surveillanceUpload('uploadShapefile', file, { ...fields }),
  // Which boundaries a whole country has is known at once or not at all.
  activateShapefile: changes('activateShapefile', true),
  deleteShapefile: changes('deleteShapefile', true),
  /** `known` is where the facility stood as somebody decided on it. What nobody pressed for (`online`) never waits. */
  setFacilityLocation: (id: string, place: FacilityPosition, known?: KnownPosition, online = false) =>
    surveillanceWrite('setFacilityLocation', place, {
      ids: [id],
      online,
      // Lists have one of two names for each, and show it while it waits here.
      shows: { lat: place.latitude, lng: place.longitude },
      decidedOn: known && positionKnown(id, known, place),
    }),
  getFacilitiesGeo: reads('getFacilitiesGeo'),
  getPatientGeo: reads('getPatientGeo'),
  getDiseaseClusters: reads('getDiseaseClusters'),
  getMetricByDistrict: reads('getMetricByDistrict'),
  getDiseaseMix: reads('getDiseaseMix'),
  // Never leaves a copy on this device, and takes no options that could change it, because a
  // signed address soon stops working. `resolveSurveillanceImageUrl` remembers the addresses for a
  // short time instead.
  getSignedUrl: (key: string) => surveillanceGet('getSignedUrl', { key }, { noOffline: true }),

  getOverview: reads('getOverview'),
  getPatientActivityChart: reads('getPatientActivityChart'),
  getBirthsDeathsTrend: reads('getBirthsDeathsTrend'),
  getFacilityTabs: reads('getFacilityTabs'),
  getFacilityTypeCounts: reads('getFacilityTypeCounts'),
  getDailyCensus: reads('getDailyCensus'),
  getFacilityCoverage: reads('getFacilityCoverage'),
  getFacilityFreshness: reads('getFacilityFreshness'),
  getFacilityActivity: reads('getFacilityActivity'),
  getFacilityLookup: reads('getFacilityLookup'),
  getRegionalComparison: reads('getRegionalComparison'),
  getProgrammePerformance: reads('getProgrammePerformance'),

  getPatients: reads('getPatients'),
  // Whoever opens a patient is logged, which a copy on this device would pass by.
  getPatient: <T = unknown>(id: string, options?: GetOptions) =>
    surveillanceGet<T>('getPatient', {}, { confidential: true, ...options }, id),
  getPatientSummary: reads('getPatientSummary'),
  getPatientFlow: reads('getPatientFlow'),
  getPatientFlowSeries: reads('getPatientFlowSeries'),
  getBirthRegistry: reads('getBirthRegistry'),
  getDeathRegistry: reads('getDeathRegistry'),
  getCauseOfDeath: reads('getCauseOfDeath'),
  getNicuDashboard: reads('getNicuDashboard'),
  getDiseaseIncidence: reads('getDiseaseIncidence'),
  getOutbreakRisk: reads('getOutbreakRisk'),

  getPredictiveSummary: reads('getPredictiveSummary'),
  getAiInsights: reads('getAiInsights'),
  getTrendsForecast: reads('getTrendsForecast'),
  getTrendsAnomalies: reads('getTrendsAnomalies'),
  getBedOccupancy: reads('getBedOccupancy'),
  getTrendsScenarios: reads('getTrendsScenarios'),
  getStaffingForecast: reads('getStaffingForecast'),
  getNcdForecast: reads('getNcdForecast'),
  getTrendsPredictive: reads('getTrendsPredictive'),

  getProgrammes: lists('getProgrammes'),
  getProgramme: readsOne('getProgramme'),
  createProgramme: creates('createProgramme'),
  updateProgramme: changes('updateProgramme'),
  deactivateProgramme: steps('deactivateProgramme', 'inactive'),
  listIndicators: lists('listIndicators'),
  createIndicator: creates('createIndicator'),
  updateIndicator: changes('updateIndicator'),
  deleteIndicator: changes('deleteIndicator'),

  getAlertCards: reads('getAlertCards'),
  getAlerts: lists('getAlerts'),
  getRealtimeAlerts: passing('getRealtimeAlerts'),
  acknowledgeAlert: steps('acknowledgeAlert', 'acknowledged'),
  investigateAlert: steps('investigateAlert', 'investigating'),
  resolveAlert: steps('resolveAlert', 'resolved'),
  exportAlerts: passing('exportAlerts'),
  getAlertRules: lists('getAlertRules'),
  createAlertRule: creates('createAlertRule'),
  updateAlertRule: changes('updateAlertRule'),
  deleteAlertRule: changes('deleteAlertRule'),
  evaluateAlerts: creates('evaluateAlerts', true),

  getEvents: reads('getEvents'),
  getEventById: readsOne('getEventById'),
  getGpHistory: lists('getGpHistory'),
  createGpQuickCapture: creates('createGpQuickCapture'),
  getAggregates: reads('getAggregates'),
  getFhirExport: passing('getFhirExport'),
  reprocessLateSync: creates('reprocessLateSync', true),
  listSyndromeMappings: lists('listSyndromeMappings'),
  createSyndromeMapping: creates('createSyndromeMapping'),
  updateSyndromeMapping: changes('updateSyndromeMapping'),
  deleteSyndromeMapping: changes('deleteSyndromeMapping'),
  getSyndromeMappingStats: reads('getSyndromeMappingStats'),
  listUnmatchedDiagnoses: lists('listUnmatchedDiagnoses'),
  resolveUnmatchedDiagnosis: changes('resolveUnmatchedDiagnosis'),
  getPmiReviewQueue: reads('getPmiReviewQueue'),
  getMpiStats: reads('getMpiStats'),
  // Two reviewers must not decide otherwise without hearing of each other.
  resolvePmiReview: (id: string, fields: object, idempotencyKey?: string) =>
    surveillanceWrite('resolvePmiReview', fields, { ids: [id], online: true, idempotencyKey }),

  getReports: reads('getReports'),
  getReportsSummary: reads('getReportsSummary'),
  getReportCards: reads('getReportCards'),
  getReportCategories: reads('getReportCategories'),
  createReportTemplate: creates('createReportTemplate', true),
  generateReports: creates('generateReports', true),
  // The report's id fills the path and `query` goes along as parameters. As with `passing`, no
  // copy of the export stays here unless `options` say otherwise.
  exportReport: <T = unknown>(reportId: string, query: object, options?: GetOptions) =>
    surveillanceGet<T>('exportReport', query, { noOffline: true, ...options }, reportId),
  distributeReports: creates('distributeReports', true),
  adhocQueryExport: passing('adhocQueryExport'),
  getReportRecipients: lists('getReportRecipients'),
  addReportRecipient: creates('addReportRecipient'),

  getAuditLogs: reads('getAuditLogs'),
  getAuditLogById: readsOne('getAuditLogById'),
  listBreachDeclarations: lists('listBreachDeclarations'),
  declareBreach: creates('declareBreach', true),

  getPharmacyInventory: lists('getPharmacyInventory'),
  updatePharmacyInventory: changes('updatePharmacyInventory'),
  getPharmacyBatches: reads('getPharmacyBatches'),
  getPharmacyExpiryAlerts: reads('getPharmacyExpiryAlerts'),
  getPharmacyControlledDrugs: reads('getPharmacyControlledDrugs'),
  getPharmacyControlledDrugBalance: reads('getPharmacyControlledDrugBalance'),
  getPharmacyControlledDrugSummary: reads('getPharmacyControlledDrugSummary'),
  getLabActivity: reads('getLabActivity'),
  getLabTestVolume: reads('getLabTestVolume'),
  getLabTestStatistics: reads('getLabTestStatistics'),
  getLabSectionSummary: reads('getLabSectionSummary'),

  request: anyCall,
};

export default surveillanceApiClient;

/**
 * Ten minutes in milliseconds. A signed address has to stay valid for longer than this, or a
 * remembered one would show no picture.
 */
const IMAGE_MS = 600_000;
/** Signed addresses are short-lived secrets: this page alone remembers them. */
const images = new Map<string, { address: string; storedAt: number }>();
// Registered once, when the module loads. Whoever signs in next on this page must not be served
// addresses that were signed for somebody else.
listen('velto:logout', () => images.clear());

/** Whether an address leads into the servers' own interface, which wants a token. */
const isOfServers = (address: string) => {
  // `host` includes a port if the base address has one, so servers on one machine with different
  // ports are told apart.
  const { host } = new URL(settings.surveillanceApiBaseUrl);
  // A leading "api." is dropped to catch both forms: for the host "api.server" the text looked for
  // is "server/api", which is found in "server/api/files" and in "api.server/api/files" alike.
  return address.includes(`${host.replace(/^api\./, '')}/api`);
};

/** What a picture can be shown from; null where there is none, or nobody can tell. */
export async function resolveSurveillanceImageUrl(value: string | null | undefined): Promise<string | null> {
  // An empty string counts as no picture, just as null and undefined do.
  if (!value) return null;
  // These already lead to data that the browser holds, so there is nothing to sign.
  if (/^(data|blob):/.test(value)) return value;
  if (value.startsWith('https://') && !isOfServers(value)) return value;
  const known = images.get(value);
  // At exactly 600,000 ms the entry no longer counts. It is not deleted then, but overwritten by
  // the next address that arrives.
  if (known && Date.now() - known.storedAt < IMAGE_MS) return known.address;
  try {
    // The map is filled only after the answer, so two pictures with the same value that are
    // resolved at the same time each ask the server.
    const answer = await surveillanceApiClient.getSignedUrl(value);
    const root = isRecord(answer) ? answer : {};
    // The address may be called `url` or `signedUrl` at the top of the answer, or `url` inside
    // what `unwrapped` takes out.
    const address = asText(firstOf(root.url, root.signedUrl, unwrapped(answer).url));
    // Returns before anything is stored, so a missing address is not remembered and the next call
    // asks again.
    if (!address) return null;
    // The age counts from the arrival of the answer, under the value exactly as it was given.
    images.set(value, { address, storedAt: Date.now() });
    return address;
  } catch {
    // A picture that cannot be resolved must not break the screen around it, so every failure,
    // being offline included, ends as null. It is not remembered either, and an address that is
    // too old is not used in its place.
    return null;
  }
}
