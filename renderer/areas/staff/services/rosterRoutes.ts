/** Where the roster is, for the service and the local server alike. */
export const rosterRoutes = {
  mine: '/rosters/my-shifts',
  availabilityCheck: '/rosters/availability-check',
} as const;
