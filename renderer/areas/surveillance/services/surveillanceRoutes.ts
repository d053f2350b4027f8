/** Where the surveillance server answers each call: read by its client, and by the local server that stands in for it. */
export const surveillanceRoutes = {
  // Signing in and one's own account. The first three and the photo are the server's own.
  login: 'POST /surveillance/auth/login',
  loginProxy: 'POST /surveillance/proxy-auth/login',
  loginPinProxy: 'POST /surveillance/proxy-auth/login/pin',
  verify2FA: 'POST /surveillance/auth/2fa/verify',
  resend2FA: 'POST /surveillance/auth/2fa/resend',
  logout: 'POST /surveillance/auth/logout',
  requestPasswordReset: 'POST /surveillance/auth/password/forgotten',
  resetPassword: 'POST /surveillance/auth/password/reset',
  validateInvite: 'POST /surveillance/setup/invitation',
  requestOtp: 'POST /surveillance/setup/code',
  verifySetupOtp: 'POST /surveillance/setup/code/verify',
  completeSetup: 'POST /surveillance/setup/complete',
  getProfile: 'GET /surveillance/auth/profile',
  updateMinistryProfile: 'PATCH /surveillance/auth/profile',
  uploadProfilePhoto: 'POST /surveillance/auth/profile/photo',
  changePassword: 'POST /surveillance/auth/password/change',
  toggle2FA: 'PATCH /surveillance/auth/settings/two-step',
  toggleLoginAlerts: 'PATCH /surveillance/auth/settings/login-alerts',
  toggleNotifications: 'PATCH /surveillance/auth/settings/notifications',
  listSecuritySessions: 'GET /surveillance/auth/sessions',
  revokeSession: 'POST /surveillance/auth/sessions/revoke',

  // Ministry users, security policy and connections.
  listMinistryUsers: 'GET /surveillance/users',
  getMinistryUserStats: 'GET /surveillance/users/stats',
  inviteMinistryUser: 'POST /surveillance/users/invite',
  updateMinistryUser: 'PATCH /surveillance/users/:id',
  deleteMinistryUser: 'DELETE /surveillance/users/:id',
  reactivateMinistryUser: 'POST /surveillance/users/:id/reactivate',
  resendMinistryInvite: 'POST /surveillance/users/:id/invite',
  getUserSessions: 'GET /surveillance/users/:id/sessions',
  getSecurityPolicy: 'GET /surveillance/security-policy',
  updateSecurityPolicy: 'PATCH /surveillance/security-policy',
  getServiceConnections: 'GET /surveillance/service-connections',

  // Notifications and search.
  getNotifications: 'GET /surveillance/notifications',
  markNotificationsRead: 'POST /surveillance/notifications/read',
  globalSearch: 'GET /surveillance/search',
  getSignedUrl: 'GET /surveillance/files/signed-url',

  // Geography and maps.
  getRegions: 'GET /surveillance/geo/regions',
  getDistricts: 'GET /surveillance/geo/districts',
  getVillages: 'GET /surveillance/geo/villages',
  listShapefiles: 'GET /surveillance/gis/shapefiles',
  getShapefile: 'GET /surveillance/gis/shapefiles/:id',
  uploadShapefile: 'POST /surveillance/gis/shapefiles',
  activateShapefile: 'POST /surveillance/gis/shapefiles/:id/activate',
  deleteShapefile: 'DELETE /surveillance/gis/shapefiles/:id',
  setFacilityLocation: 'PATCH /surveillance/facilities/:id/location',
  getFacilitiesGeo: 'GET /surveillance/gis/facilities',
  getPatientGeo: 'GET /surveillance/gis/patients',
  getDiseaseClusters: 'GET /surveillance/gis/disease-clusters',
  getMetricByDistrict: 'GET /surveillance/gis/metrics',
  getDiseaseMix: 'GET /surveillance/disease-mix',

  // Overview and facilities.
  getOverview: 'GET /surveillance/overview',
  getPatientActivityChart: 'GET /surveillance/overview/patient-activity',
  getBirthsDeathsTrend: 'GET /surveillance/overview/births-deaths',
  getDailyCensus: 'GET /surveillance/overview/daily-census',
  getRegionalComparison: 'GET /surveillance/overview/regional-comparison',
  getProgrammePerformance: 'GET /surveillance/overview/programme-performance',
  getFacilityTabs: 'GET /surveillance/facilities/tabs',
  getFacilityTypeCounts: 'GET /surveillance/facilities/type-counts',
  getFacilityCoverage: 'GET /surveillance/facilities/coverage',
  getFacilityFreshness: 'GET /surveillance/facilities/freshness',
  getFacilityActivity: 'GET /surveillance/facilities/activity',
  getFacilityLookup: 'GET /surveillance/facilities/lookup',

  // Patients and registries.
  getPatients: 'GET /surveillance/patients',
  getPatient: 'GET /surveillance/patients/:id',
  getPatientSummary: 'GET /surveillance/patients-summary',
  getPatientFlow: 'GET /surveillance/patient-flow',
  getPatientFlowSeries: 'GET /surveillance/patient-flow/series',
  getBirthRegistry: 'GET /surveillance/registries/births',
  getDeathRegistry: 'GET /surveillance/registries/deaths',
  getCauseOfDeath: 'GET /surveillance/registries/deaths/causes',
  getNicuDashboard: 'GET /surveillance/nicu',
  getDiseaseIncidence: 'GET /surveillance/disease-incidence',
  getOutbreakRisk: 'GET /surveillance/outbreak-risk',

  // Forecasts.
  getPredictiveSummary: 'GET /surveillance/predictive/summary',
  getAiInsights: 'GET /surveillance/predictive/insights',
  getTrendsForecast: 'GET /surveillance/trends/forecast',
  getTrendsAnomalies: 'GET /surveillance/trends/anomalies',
  getTrendsScenarios: 'GET /surveillance/trends/scenarios',
  getTrendsPredictive: 'GET /surveillance/trends/predictive',
  getBedOccupancy: 'GET /surveillance/predictive/bed-occupancy',
  getStaffingForecast: 'GET /surveillance/predictive/staffing',
  getNcdForecast: 'GET /surveillance/predictive/ncd',

  // Programmes and indicators.
  getProgrammes: 'GET /surveillance/programmes',
  getProgramme: 'GET /surveillance/programmes/:id',
  createProgramme: 'POST /surveillance/programmes',
  updateProgramme: 'PATCH /surveillance/programmes/:id',
  deactivateProgramme: 'DELETE /surveillance/programmes/:id',
  listIndicators: 'GET /surveillance/indicators',
  createIndicator: 'POST /surveillance/indicators',
  updateIndicator: 'PATCH /surveillance/indicators/:id',
  deleteIndicator: 'DELETE /surveillance/indicators/:id',

  // Alerts and their rules.
  getAlerts: 'GET /surveillance/alerts',
  getAlertCards: 'GET /surveillance/alert-cards',
  getRealtimeAlerts: 'GET /surveillance/alerts-since',
  acknowledgeAlert: 'POST /surveillance/alerts/:id/acknowledge',
  investigateAlert: 'POST /surveillance/alerts/:id/investigate',
  resolveAlert: 'POST /surveillance/alerts/:id/resolve',
  exportAlerts: 'GET /surveillance/alerts-export',
  getAlertRules: 'GET /surveillance/alert-rules',
  createAlertRule: 'POST /surveillance/alert-rules',
  updateAlertRule: 'PATCH /surveillance/alert-rules/:id',
  deleteAlertRule: 'DELETE /surveillance/alert-rules/:id',
  evaluateAlerts: 'POST /surveillance/alert-rules-evaluation',

  // Events, aggregates and the quality of data.
  getEvents: 'GET /surveillance/events',
  getEventById: 'GET /surveillance/events/:id',
  getGpHistory: 'GET /surveillance/gp-captures',
  createGpQuickCapture: 'POST /surveillance/gp-captures',
  getAggregates: 'GET /surveillance/aggregates',
  getFhirExport: 'GET /surveillance/fhir-export',
  reprocessLateSync: 'POST /surveillance/late-sync',
  listSyndromeMappings: 'GET /surveillance/syndrome-mappings',
  createSyndromeMapping: 'POST /surveillance/syndrome-mappings',
  updateSyndromeMapping: 'PATCH /surveillance/syndrome-mappings/:id',
  deleteSyndromeMapping: 'DELETE /surveillance/syndrome-mappings/:id',
  getSyndromeMappingStats: 'GET /surveillance/syndrome-mapping-stats',
  listUnmatchedDiagnoses: 'GET /surveillance/unmatched-diagnoses',
  resolveUnmatchedDiagnosis: 'PATCH /surveillance/unmatched-diagnoses/:id',
  getPmiReviewQueue: 'GET /surveillance/pmi-reviews',
  getMpiStats: 'GET /surveillance/pmi-review-stats',
  resolvePmiReview: 'POST /surveillance/pmi-reviews/:id/resolve',

  // Reports.
  getReports: 'GET /surveillance/reports',
  getReportsSummary: 'GET /surveillance/reports-summary',
  getReportCards: 'GET /surveillance/report-cards',
  getReportCategories: 'GET /surveillance/report-categories',
  createReportTemplate: 'POST /surveillance/report-templates',
  generateReports: 'POST /surveillance/reports/generate',
  exportReport: 'GET /surveillance/reports/:id/export',
  distributeReports: 'POST /surveillance/reports/distribute',
  adhocQueryExport: 'GET /surveillance/adhoc-export',
  getReportRecipients: 'GET /surveillance/report-recipients',
  addReportRecipient: 'POST /surveillance/report-recipients',

  // Audit.
  getAuditLogs: 'GET /surveillance/audit-logs',
  getAuditLogById: 'GET /surveillance/audit-logs/:id',
  listBreachDeclarations: 'GET /surveillance/breaches',
  declareBreach: 'POST /surveillance/breaches',

  // Pharmacies and laboratories.
  getPharmacyInventory: 'GET /surveillance/pharmacy-stock',
  updatePharmacyInventory: 'PATCH /surveillance/pharmacy-stock/:id',
  getPharmacyBatches: 'GET /surveillance/pharmacy-batches',
  getPharmacyExpiryAlerts: 'GET /surveillance/pharmacy-expiry',
  getPharmacyControlledDrugs: 'GET /surveillance/controlled-drugs',
  getPharmacyControlledDrugBalance: 'GET /surveillance/controlled-drug-balances',
  getPharmacyControlledDrugSummary: 'GET /surveillance/controlled-drug-summary',
  getLabActivity: 'GET /surveillance/laboratory/activity',
  getLabTestVolume: 'GET /surveillance/laboratory/test-volume',
  getLabTestStatistics: 'GET /surveillance/laboratory/test-statistics',
  getLabSectionSummary: 'GET /surveillance/laboratory/section-summary',
} as const;

export type SurveillanceCall = keyof typeof surveillanceRoutes;

/** The method and the address of a call; places like ":id" are filled by `fillPath`. */
export function routeOf(call: SurveillanceCall): { method: string; path: string } {
  const [method = '', path = ''] = surveillanceRoutes[call].split(' ');
  return { method, path };
}
