import { CLINIC_ROUTES } from './clinicRoutes';

/**
 * Where the health-record server keeps what happens inside a department, read by the pages and by the local server.
 * ":id" is the department; what follows are the records that a call is about.
 */
export const DEPARTMENT_ROUTES = {
  // What the signed-in person may do
  mine: '/department-workspace/mine',
  access: '/department-workspace/:id/access',
  requestAccess: '/department-workspace/:id/access-requests',
  summary: '/department-workspace/:id/summary',
  overview: '/department-workspace/:id/overview',
  missingForms: '/department-workspace/:id/missing-forms',

  // Enrolled patients
  enrolments: '/department-workspace/:id/enrolments',
  enrolment: '/department-workspace/:id/enrolments/:enrolment',
  timeline: '/department-workspace/:id/enrolments/:enrolment/timeline',
  treatmentPlans: '/department-workspace/:id/enrolments/:enrolment/treatment-plans',
  treatmentPlan: '/department-workspace/:id/enrolments/:enrolment/treatment-plans/:plan',
  followUps: '/department-workspace/:id/enrolments/:enrolment/follow-ups',
  followUp: '/department-workspace/:id/enrolments/:enrolment/follow-ups/:followUp',
  contacts: '/department-workspace/:id/enrolments/:enrolment/contacts',
  riskFactors: '/department-workspace/:id/enrolments/:enrolment/risk-factors',
  defaulters: '/department-workspace/:id/defaulters',

  // Queue, calendar, referrals
  queue: '/department-workspace/:id/queue',
  calendar: '/department-workspace/:id/calendar',
  hours: '/department-workspace/:id/hours',
  incomingReferrals: '/department-workspace/:id/referrals/incoming',
  decideReferral: '/department-workspace/:id/referrals/:referral/decision',
  sentReferrals: '/department-workspace/:id/referrals/sent',
  referrals: '/department-workspace/:id/referrals',

  // People
  members: '/department-workspace/:id/members',
  member: '/department-workspace/:id/members/:user',
  memberHistory: '/department-workspace/:id/member-history',
  admins: '/department-workspace/:id/admins',
  admin: '/department-workspace/:id/admins/:user',
  adminCandidates: '/department-workspace/:id/admin-candidates',
  approveRequest: '/department-workspace/:id/access-requests/:request/approve',
  rejectRequest: '/department-workspace/:id/access-requests/:request/reject',
  facilityAccessRequests: '/department-workspace/access-requests',
  staffRequests: '/department-workspace/:id/staff-requests',
  facilityStaffRequests: '/department-workspace/staff-requests',
  staffRequestCandidates: '/department-workspace/staff-requests/:request/candidates',
  approveStaffRequest: '/department-workspace/staff-requests/:request/approve',
  rejectStaffRequest: '/department-workspace/staff-requests/:request/reject',
  roster: '/department-workspace/:id/roster',
  accessLog: '/department-workspace/:id/access-log',
  staffActivity: '/department-workspace/:id/staff-activity',

  // Settings, forms, exports
  settings: '/department-workspace/:id/settings',
  formSwitches: '/department-workspace/:id/form-switches',
  formReports: '/department-workspace/:id/form-reports',
  formExport: '/department-workspace/:id/forms/:form/export',
  fhirExport: '/department-workspace/:id/fhir-export',

  ...CLINIC_ROUTES,
} as const;

export type DepartmentRoute = keyof typeof DEPARTMENT_ROUTES;
