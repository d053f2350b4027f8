/** Where the health-record server keeps research: method and address, read by the pages and by the local server. */
export const RESEARCH_ROUTES = {
  // The person, the unit
  me: ['get', '/research/me'],
  home: ['get', '/research/home'],
  settings: ['get', '/research/settings'],
  updateSettings: ['patch', '/research/settings'],

  // Trials
  listStudies: ['get', '/research/studies'],
  staff: ['get', '/research/studies/staff'],
  getStudy: ['get', '/research/studies/:study'],
  createStudy: ['post', '/research/studies'],
  updateStudy: ['patch', '/research/studies/:study'],
  setTeam: ['put', '/research/studies/:study/team'],
  setStatus: ['patch', '/research/studies/:study/status'],
  runs: ['get', '/research/studies/:study/runs'],
  screeningLog: ['get', '/research/studies/:study/screening-log'],
  studyAudit: ['get', '/research/studies/:study/audit'],
  addConsentForm: ['post', '/research/studies/:study/consent-forms'],
  studyConsents: ['get', '/research/studies/:study/consents'],

  // Criteria and cohorts
  saveCriteria: ['post', '/research/studies/:study/criteria'],
  approveCriteria: ['post', '/research/studies/:study/criteria/:criteria/approve'],
  runStudy: ['post', '/research/studies/:study/run'],
  preview: ['post', '/research/cohorts/preview'],
  feasibility: ['post', '/research/cohorts/studies/:study/feasibility'],
  sendToScreening: ['post', '/research/studies/:study/send-to-screening'],

  // Candidates
  listCandidates: ['get', '/research/studies/:study/candidates'],
  studyBoard: ['get', '/research/studies/:study/board'],
  board: ['get', '/research/candidates/board'],
  addCandidate: ['post', '/research/studies/:study/candidates'],
  getCandidate: ['get', '/research/candidates/:candidate'],
  moveStage: ['post', '/research/candidates/:candidate/stage'],
  addNote: ['post', '/research/candidates/:candidate/notes'],
  assign: ['patch', '/research/candidates/:candidate/assign'],
  confirm: ['post', '/research/candidates/:candidate/confirmations'],
  identity: ['post', '/research/candidates/:candidate/identity'],

  // Consent
  consentRegister: ['get', '/research/consents/register'],
  recordConsent: ['post', '/research/consents'],
  withdrawConsent: ['post', '/research/consents/:consent/withdraw'],
  flagReconsent: ['post', '/research/consents/:consent/flag-reconsent'],

  // Exports, audit, documents
  listExports: ['get', '/research/exports'],
  requestExport: ['post', '/research/exports'],
  decideExport: ['post', '/research/exports/:export/decision'],
  downloadExport: ['post', '/research/exports/:export/download'],
  audit: ['get', '/research/audit'],
  downloadAudit: ['post', '/research/audit/download'],
  documentUrl: ['get', '/research/documents/url'],

  // Patients, in the clinical dashboards
  context: ['get', '/research/patients/context'],
  patientSummary: ['get', '/research/patients/:patient/summary'],
  contactPreference: ['get', '/research/patients/:patient/contact-preference'],
  setContactPreference: ['put', '/research/patients/:patient/contact-preference'],
  trialAlerts: ['get', '/research/patients/:patient/trial-alerts'],
  respondToAlert: ['post', '/research/patients/:patient/trial-alerts/:study/respond'],
} as const;
