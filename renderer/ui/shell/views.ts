import type { Fields } from '#core/kit/answers';

/**
 * What may be asked of the views of the dashboards, by their identifiers. An area says it of its own, and a
 * mistyped name or option then no longer compiles:
 *
 *     declare module '#ui/shell/views' {
 *       interface Views { wards: { wardId?: string } }
 *     }
 *
 * Dashboards share these names: "patients" is another screen for a doctor than for the front desk.
 */
export interface Views {
  dashboard: Fields;
  messages: Fields;
  emailSettings: Fields;
  settings: Fields;
}

/** Views that are called by their name alone, or whose area has not said yet what may be asked of them. */
type PlainView =
  | 'approvals'
  | 'audit'
  | 'billing'
  | 'calendar'
  | 'clinical-library'
  | 'deceased'
  | 'departmentWorkspace'
  | 'departments'
  | 'drugMaster'
  | 'externalDiagnostics'
  | 'facility-requests'
  | 'facilityFeatures'
  | 'formBuilder'
  | 'integration'
  | 'levelAuthority'
  | 'mpi'
  | 'myShifts'
  | 'operatingTheatres'
  | 'orders'
  | 'patientAccess'
  | 'postmortem'
  | 'prnIntervalReview'
  | 'profile'
  | 'providerCatalog'
  | 'providers'
  | 'reports'
  | 'researchDashboard'
  | 'theatreBookings'
  | 'theatreUtilization'
  | 'tracking'
  | 'vaccineSettings'
  | 'commandCentre'
  | 'theatrePreparation'
  | 'transfusions'
  | 'wardMeals'
  | 'worklists'
  | 'compounding'
  | 'controlled-drugs'
  | 'medication-issues'
  | 'new-sale'
  | 'stewardship'
  | 'ward-stock'
  | 'warehouse';

export type ViewName = keyof Views | PlainView;

export type OptionsOf<Name extends ViewName> = Name extends keyof Views ? Views[Name] : Fields;

/** Opens a view; the options are its own. Whoever has typed something that is not saved is asked first. */
export type Navigate = <Name extends ViewName>(view: Name, options?: OptionsOf<Name> | null) => void;
