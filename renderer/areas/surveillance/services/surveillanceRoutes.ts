/** Where the surveillance server answers each call: read by its client, and by the local server that stands in for it. */
export const SURVEILLANCE_ROUTES = {
  // Signing in and one's own account. The first three and the photo are the server's own.
  login: ['post', '/surveillance/auth/login'],
  loginProxy: ['post', '/surveillance/proxy-auth/login'],
  loginPinProxy: ['post', '/surveillance/proxy-auth/login/pin'],
  verify2FA: ['post', '/surveillance/auth/2fa/verify'],
  resend2FA: ['post', '/surveillance/auth/2fa/resend'],
  logout: ['post', '/surveillance/auth/logout'],
  requestPasswordReset: ['post', '/surveillance/auth/password/forgotten'],
  resetPassword: ['post', '/surveillance/auth/password/reset'],
  validateInvite: ['post', '/surveillance/setup/invitation'],
  requestOtp: ['post', '/surveillance/setup/code'],
  verifySetupOtp: ['post', '/surveillance/setup/code/verify'],
  completeSetup: ['post', '/surveillance/setup/complete'],
  getProfile: ['get', '/surveillance/auth/profile'],
  updateMinistryProfile: ['patch', '/surveillance/auth/profile'],
  uploadProfilePhoto: ['post', '/surveillance/auth/profile/photo'],
  changePassword: ['post', '/surveillance/auth/password/change'],
  toggle2FA: ['patch', '/surveillance/auth/settings/two-step'],
  toggleLoginAlerts: ['patch', '/surveillance/auth/settings/login-alerts'],
  toggleNotifications: ['patch', '/surveillance/auth/settings/notifications'],
  listSecuritySessions: ['get', '/surveillance/auth/sessions'],
  revokeSession: ['post', '/surveillance/auth/sessions/revoke'],

  // Ministry users, security policy and connections.
  listMinistryUsers: ['get', '/surveillance/users'],
  getMinistryUserStats: ['get', '/surveillance/users/stats'],
  inviteMinistryUser: ['post', '/surveillance/users/invite'],
  updateMinistryUser: ['patch', '/surveillance/users/:id'],
  deleteMinistryUser: ['delete', '/surveillance/users/:id'],
  reactivateMinistryUser: ['post', '/surveillance/users/:id/reactivate'],
  resendMinistryInvite: ['post', '/surveillance/users/:id/invite'],
  getUserSessions: ['get', '/surveillance/users/:id/sessions'],
  getSecurityPolicy: ['get', '/surveillance/security-policy'],
  updateSecurityPolicy: ['patch', '/surveillance/security-policy'],
  getServiceConnections: ['get', '/surveillance/service-connections'],

  // Notifications and search.
  getNotifications: ['get', '/surveillance/notifications'],
  markNotificationsRead: ['post', '/surveillance/notifications/read'],
  globalSearch: ['get', '/surveillance/search'],
  getSignedUrl: ['get', '/surveillance/files/signed-url'],

  // Geography and maps.
  getRegions: ['get', '/surveillance/geo/regions'],
  getDistricts: ['get', '/surveillance/geo/districts'],
  getVillages: ['get', '/surveillance/geo/villages'],
  listShapefiles: ['get', '/surveillance/gis/shapefiles'],
  getShapefile: ['get', '/surveillance/gis/shapefiles/:id'],
  uploadShapefile: ['post', '/surveillance/gis/shapefiles'],
  activateShapefile: ['post', '/surveillance/gis/shapefiles/:id/activate'],
  deleteShapefile: ['delete', '/surveillance/gis/shapefiles/:id'],
  setFacilityLocation: ['patch', '/surveillance/facilities/:id/location'],
  getFacilitiesGeo: ['get', '/surveillance/gis/facilities'],
  getPatientGeo: ['get', '/surveillance/gis/patients'],
  getDiseaseClusters: ['get', '/surveillance/gis/disease-clusters'],
  getMetricByDistrict: ['get', '/surveillance/gis/metrics'],
  getDiseaseMix: ['get', '/surveillance/disease-mix'],

  // Overview and facilities.
  getOverview: ['get', '/surveillance/overview'],
  getPatientActivityChart: ['get', '/surveillance/overview/patient-activity'],
  getBirthsDeathsTrend: ['get', '/surveillance/overview/births-deaths'],
  getDailyCensus: ['get', '/surveillance/overview/daily-census'],
  getRegionalComparison: ['get', '/surveillance/overview/regional-comparison'],
  getProgrammePerformance: ['get', '/surveillance/overview/programme-performance'],
  getFacilityTabs: ['get', '/surveillance/facilities/tabs'],
  getFacilityTypeCounts: ['get', '/surveillance/facilities/type-counts'],
  getFacilityCoverage: ['get', '/surveillance/facilities/coverage'],
  getFacilityFreshness: ['get', '/surveillance/facilities/freshness'],
  getFacilityActivity: ['get', '/surveillance/facilities/activity'],
  getFacilityLookup: ['get', '/surveillance/facilities/lookup'],

  // Patients and registries.
  getPatients: ['get', '/surveillance/patients'],
  getPatient: ['get', '/surveillance/patients/:id'],
  getPatientSummary: ['get', '/surveillance/patients-summary'],
  getPatientFlow: ['get', '/surveillance/patient-flow'],
  getPatientFlowSeries: ['get', '/surveillance/patient-flow/series'],
  getBirthRegistry: ['get', '/surveillance/registries/births'],
  getDeathRegistry: ['get', '/surveillance/registries/deaths'],
  getCauseOfDeath: ['get', '/surveillance/registries/deaths/causes'],
  getNicuDashboard: ['get', '/surveillance/nicu'],
  getDiseaseIncidence: ['get', '/surveillance/disease-incidence'],
  getOutbreakRisk: ['get', '/surveillance/outbreak-risk'],

  // Forecasts.
  getPredictiveSummary: ['get', '/surveillance/predictive/summary'],
  getAiInsights: ['get', '/surveillance/predictive/insights'],
  getTrendsForecast: ['get', '/surveillance/trends/forecast'],
  getTrendsAnomalies: ['get', '/surveillance/trends/anomalies'],
  getTrendsScenarios: ['get', '/surveillance/trends/scenarios'],
  getTrendsPredictive: ['get', '/surveillance/trends/predictive'],
  getBedOccupancy: ['get', '/surveillance/predictive/bed-occupancy'],
  getStaffingForecast: ['get', '/surveillance/predictive/staffing'],
  getNcdForecast: ['get', '/surveillance/predictive/ncd'],

  // Programmes and indicators.
  getProgrammes: ['get', '/surveillance/programmes'],
  getProgramme: ['get', '/surveillance/programmes/:id'],
  createProgramme: ['post', '/surveillance/programmes'],
  updateProgramme: ['patch', '/surveillance/programmes/:id'],
  deactivateProgramme: ['delete', '/surveillance/programmes/:id'],
  listIndicators: ['get', '/surveillance/indicators'],
  createIndicator: ['post', '/surveillance/indicators'],
  updateIndicator: ['patch', '/surveillance/indicators/:id'],
  deleteIndicator: ['delete', '/surveillance/indicators/:id'],

  // Alerts and their rules.
  getAlerts: ['get', '/surveillance/alerts'],
  getAlertCards: ['get', '/surveillance/alert-cards'],
  getRealtimeAlerts: ['get', '/surveillance/alerts-since'],
  acknowledgeAlert: ['post', '/surveillance/alerts/:id/acknowledge'],
  investigateAlert: ['post', '/surveillance/alerts/:id/investigate'],
  resolveAlert: ['post', '/surveillance/alerts/:id/resolve'],
  exportAlerts: ['get', '/surveillance/alerts-export'],
  getAlertRules: ['get', '/surveillance/alert-rules'],
  createAlertRule: ['post', '/surveillance/alert-rules'],
  updateAlertRule: ['patch', '/surveillance/alert-rules/:id'],
  deleteAlertRule: ['delete', '/surveillance/alert-rules/:id'],
  evaluateAlerts: ['post', '/surveillance/alert-rules-evaluation'],

  // Events, aggregates and the quality of data.
  getEvents: ['get', '/surveillance/events'],
  getEventById: ['get', '/surveillance/events/:id'],
  getGpHistory: ['get', '/surveillance/gp-captures'],
  createGpQuickCapture: ['post', '/surveillance/gp-captures'],
  getAggregates: ['get', '/surveillance/aggregates'],
  getFhirExport: ['get', '/surveillance/fhir-export'],
  reprocessLateSync: ['post', '/surveillance/late-sync'],
  listSyndromeMappings: ['get', '/surveillance/syndrome-mappings'],
  createSyndromeMapping: ['post', '/surveillance/syndrome-mappings'],
  updateSyndromeMapping: ['patch', '/surveillance/syndrome-mappings/:id'],
  deleteSyndromeMapping: ['delete', '/surveillance/syndrome-mappings/:id'],
  getSyndromeMappingStats: ['get', '/surveillance/syndrome-mapping-stats'],
  listUnmatchedDiagnoses: ['get', '/surveillance/unmatched-diagnoses'],
  resolveUnmatchedDiagnosis: ['patch', '/surveillance/unmatched-diagnoses/:id'],
  getPmiReviewQueue: ['get', '/surveillance/pmi-reviews'],
  getMpiStats: ['get', '/surveillance/pmi-review-stats'],
  resolvePmiReview: ['post', '/surveillance/pmi-reviews/:id/resolve'],

  // Reports.
  getReports: ['get', '/surveillance/reports'],
  getReportsSummary: ['get', '/surveillance/reports-summary'],
  getReportCards: ['get', '/surveillance/report-cards'],
  getReportCategories: ['get', '/surveillance/report-categories'],
  createReportTemplate: ['post', '/surveillance/report-templates'],
  generateReports: ['post', '/surveillance/reports/generate'],
  exportReport: ['get', '/surveillance/reports/:id/export'],
  distributeReports: ['post', '/surveillance/reports/distribute'],
  adhocQueryExport: ['get', '/surveillance/adhoc-export'],
  getReportRecipients: ['get', '/surveillance/report-recipients'],
  addReportRecipient: ['post', '/surveillance/report-recipients'],

  // Audit.
  getAuditLogs: ['get', '/surveillance/audit-logs'],
  getAuditLogById: ['get', '/surveillance/audit-logs/:id'],
  listBreachDeclarations: ['get', '/surveillance/breaches'],
  declareBreach: ['post', '/surveillance/breaches'],

  // Pharmacies and laboratories.
  getPharmacyInventory: ['get', '/surveillance/pharmacy-stock'],
  updatePharmacyInventory: ['patch', '/surveillance/pharmacy-stock/:id'],
  getPharmacyBatches: ['get', '/surveillance/pharmacy-batches'],
  getPharmacyExpiryAlerts: ['get', '/surveillance/pharmacy-expiry'],
  getPharmacyControlledDrugs: ['get', '/surveillance/controlled-drugs'],
  getPharmacyControlledDrugBalance: ['get', '/surveillance/controlled-drug-balances'],
  getPharmacyControlledDrugSummary: ['get', '/surveillance/controlled-drug-summary'],
  getLabActivity: ['get', '/surveillance/laboratory/activity'],
  getLabTestVolume: ['get', '/surveillance/laboratory/test-volume'],
  getLabTestStatistics: ['get', '/surveillance/laboratory/test-statistics'],
  getLabSectionSummary: ['get', '/surveillance/laboratory/section-summary'],
} as const;

/**
 * The names of all calls in the table, taken from its keys. A route added there is known here at
 * once, and a name misspelt in the client, as in `reads('getRegion')`, does not compile. Renaming
 * a key therefore shows each typed use that has to follow. The paths have no such guard: `as
 * const` keeps them as literal types, but a wrong address compiles like a right one and is noticed
 * only when the call is made.
 */
export type SurveillanceCall = keyof typeof SURVEILLANCE_ROUTES;

/** The method and the address of a call; places like ":id" are filled by `fillPath`. */
export function routeOf(call: SurveillanceCall): { method: string; path: string } {
  // Each entry is a pair with the method first and the path second, and this order is relied on
  // here. The parameter's type guarantees that the entry exists; a name forced past the compiler
  // would find undefined, and taking it apart would throw.
  const [method, path] = SURVEILLANCE_ROUTES[call];
  // The table has its methods in small letters and callers get capitals: `routeOf('getPatient')`
  // gives "GET" with "/surveillance/patients/:id". The ":id" is still in the path, so it cannot be
  // requested as it is. Two calls may share a path and differ by method alone, as `getProgrammes`
  // and `createProgramme` do, so the path by itself does not identify a call. The client's `lists`
  // also derives its collection from this path through `collectionOf`, so a changed path changes
  // more than the address. The object is new each time, and altering it leaves the table as it
  // was.
  return { method: method.toUpperCase(), path };
}
