/** The roles of the people of a health authority, the one with the most rights first. */
export const MINISTRY_USER_ROLES = ['Super Admin', 'Admin', 'Analyst', 'Viewer'] as const;

/**
 * What only some of them may do: `decide` about data (pairs, alerts, reports), `define` what is counted in the whole
 * country, which takes somebody who is responsible for all of it, and `administer` people and the server.
 */
export const SURVEILLANCE_RIGHTS = {
  decide: ['Super Admin', 'Admin', 'Analyst'],
  define: ['Super Admin', 'Admin', 'Analyst'],
  administer: ['Super Admin', 'Admin'],
} as const;
export type SurveillanceRight = keyof typeof SURVEILLANCE_RIGHTS;
