/*
 * Lists the calls inside a department by name, most of them as a pair of method and address.
 * `departmentCalls` hands the table to `routeCalls` and offers `readDepartment` and
 * `writeDepartment`, which take a name from it together with the ids for the placeholders. One
 * address may stand under several names that differ in method, as `getRiskFactors` and
 * `setRiskFactors` do with "get" and "put". The clinics' entries, spread in last, are addresses
 * without a method. Some calls concern the whole facility or the signed-in person and have no
 * ":id", such as `mine`, `facilityAccessRequests` and `approveStaffRequest`.
 */
import { CLINIC_ROUTES } from './clinicRoutes';

/**
 * Where the health-record server keeps what happens inside a department: method and address, read by the pages and by the
 * local server.
 * ":id" is the department; what follows are the records that a call is about.
 */
export const DEPARTMENT_ROUTES = {
  // What the signed-in person may do
  mine: ['get', '/department-workspace/mine'],
  access: ['get', '/department-workspace/:id/access'],
  listRequests: ['get', '/department-workspace/:id/access-requests'],
  requestAccess: ['post', '/department-workspace/:id/access-requests'],
  summary: ['get', '/department-workspace/:id/summary'],
  overview: ['get', '/department-workspace/:id/overview'],
  missingForms: ['get', '/department-workspace/:id/missing-forms'],

  // Enrolled patients
  enrolments: ['get', '/department-workspace/:id/enrolments'],
  enrol: ['post', '/department-workspace/:id/enrolments'],
  enrolment: ['get', '/department-workspace/:id/enrolments/:enrolment'],
  updateEnrolment: ['patch', '/department-workspace/:id/enrolments/:enrolment'],
  timeline: ['get', '/department-workspace/:id/enrolments/:enrolment/timeline'],
  treatmentPlans: ['get', '/department-workspace/:id/enrolments/:enrolment/treatment-plans'],
  createTreatmentPlan: ['post', '/department-workspace/:id/enrolments/:enrolment/treatment-plans'],
  updateTreatmentPlan: ['patch', '/department-workspace/:id/enrolments/:enrolment/treatment-plans/:plan'],
  followUps: ['get', '/department-workspace/:id/enrolments/:enrolment/follow-ups'],
  createFollowUp: ['post', '/department-workspace/:id/enrolments/:enrolment/follow-ups'],
  updateFollowUp: ['patch', '/department-workspace/:id/enrolments/:enrolment/follow-ups/:followUp'],
  listContactLogs: ['get', '/department-workspace/:id/enrolments/:enrolment/contacts'],
  createContactLog: ['post', '/department-workspace/:id/enrolments/:enrolment/contacts'],
  getRiskFactors: ['get', '/department-workspace/:id/enrolments/:enrolment/risk-factors'],
  setRiskFactors: ['put', '/department-workspace/:id/enrolments/:enrolment/risk-factors'],
  defaulters: ['get', '/department-workspace/:id/defaulters'],

  // Queue, calendar, referrals
  queue: ['get', '/department-workspace/:id/queue'],
  calendar: ['get', '/department-workspace/:id/calendar'],
  setOperatingHours: ['put', '/department-workspace/:id/hours'],
  incomingReferrals: ['get', '/department-workspace/:id/referrals/incoming'],
  decideReferral: ['post', '/department-workspace/:id/referrals/:referral/decision'],
  sentReferrals: ['get', '/department-workspace/:id/referrals/sent'],
  createReferral: ['post', '/department-workspace/:id/referrals'],

  // People
  members: ['get', '/department-workspace/:id/members'],
  updateMember: ['patch', '/department-workspace/:id/members/:user'],
  removeMember: ['delete', '/department-workspace/:id/members/:user'],
  memberHistory: ['get', '/department-workspace/:id/member-history'],
  admins: ['get', '/department-workspace/:id/admins'],
  appointAdmin: ['post', '/department-workspace/:id/admins'],
  removeAdmin: ['delete', '/department-workspace/:id/admins/:user'],
  adminCandidates: ['get', '/department-workspace/:id/admin-candidates'],
  approveRequest: ['post', '/department-workspace/:id/access-requests/:request/approve'],
  rejectRequest: ['post', '/department-workspace/:id/access-requests/:request/reject'],
  facilityAccessRequests: ['get', '/department-workspace/access-requests'],
  staffRequests: ['get', '/department-workspace/:id/staff-requests'],
  createStaffRequest: ['post', '/department-workspace/:id/staff-requests'],
  facilityStaffRequests: ['get', '/department-workspace/staff-requests'],
  staffRequestCandidates: ['get', '/department-workspace/staff-requests/:request/candidates'],
  approveStaffRequest: ['post', '/department-workspace/staff-requests/:request/approve'],
  rejectStaffRequest: ['post', '/department-workspace/staff-requests/:request/reject'],
  roster: ['get', '/department-workspace/:id/roster'],
  accessLog: ['get', '/department-workspace/:id/access-log'],
  staffActivity: ['get', '/department-workspace/:id/staff-activity'],

  // Settings, forms, exports
  settings: ['get', '/department-workspace/:id/settings'],
  saveSettings: ['patch', '/department-workspace/:id/settings'],
  formSwitches: ['get', '/department-workspace/:id/form-switches'],
  setFormSwitch: ['put', '/department-workspace/:id/form-switches'],
  formReports: ['get', '/department-workspace/:id/form-reports'],
  formExport: ['get', '/department-workspace/:id/forms/:form/export'],
  fhirExport: ['get', '/department-workspace/:id/fhir-export'],

  ...CLINIC_ROUTES,
} as const;

/**
 * The union of all names in the table, those of the clinics included, so a misspelt name or one
 * taken out of the table fails when the types are checked. It follows the table by itself and
 * needs no list of its own. It says nothing of the method: `readDepartment` and `writeDepartment`
 * both accept any of these names, so whoever adds a call has to pair a "get" entry with the first
 * and a changing one with the second. Nor does it say which ids an address needs; those are read
 * off its placeholders, for example `id`, `enrolment` and `plan` for `updateTreatmentPlan`.
 */
export type DepartmentRoute = keyof typeof DEPARTMENT_ROUTES;
