/** Where the server answers which patients a nurse's lists show, and lets her reach all others. */
export const nurseOverviewRoutes = {
  patients: '/nurse/overview/patients',
  search: '/nurse/overview/search',
  takeOver: '/nurse/overview/take-over',
  emergencyAccess: '/nurse/overview/emergency-access',
} as const;
