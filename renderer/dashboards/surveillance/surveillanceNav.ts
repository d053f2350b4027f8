/*
 * Defines the sidebar entries of the surveillance dashboard and which of them a person with
 * facility scope sees. The order of the list is the order of the sidebar, and the frame also takes
 * its page titles from it. An entry marked hidden stays in the list for its title although it is
 * not an ordinary entry, as with the two analytics details. `entriesFor` filters the list by scope
 * and leaves the shared list itself unchanged.
 */
import {
  IconAlertTriangle,
  IconAntennaBars5,
  IconFileAnalytics,
  IconFileExport,
  IconGauge,
  IconListDetails,
  IconRoute,
  IconTable,
  IconUsersGroup,
  IconVirus,
} from '@tabler/icons-react';
import type { SectionId } from '#areas/surveillance/shared/sections';
import type { EntryIcon } from '#ui/shell/areaViews';
import type { ShellNavItem } from '#ui/shell/navItems';

/**
 * Narrows the id to known sections, so a misspelt id fails type checking.
 */
type SurveillanceEntry = ShellNavItem & { id: SectionId };

/**
 * The `hidden` key is added only when it is set; other entries do not have it at all.
 */
const entry = (id: SectionId, label: string, icon: EntryIcon, hidden?: true): SurveillanceEntry => ({
  id,
  label,
  icon,
  ungated: true,
  ...(hidden && { hidden }),
});

/** The sidebar of the health authorities. */
export const SURVEILLANCE_SECTIONS: readonly SurveillanceEntry[] = [
  entry('overview', 'Overview', 'dashboard-square-01-dark.svg'),
  entry('patients', 'Patients', 'patient.svg'),
  entry('facilities', 'Facilities & Analytics', 'Hospital.svg'),
  entry('predictive-details', 'Predictive Analytics', 'analytics-02.svg', true),
  entry('map-analytics', 'Map Analytics', 'analytics-02.svg', true),
  entry('report-center', 'Report Center', IconFileAnalytics),
  entry('pharmacy', 'Pharmacy', 'streamline-plump_pharmacy.svg'),
  entry('lab', 'Laboratory', 'Flask.svg'),
  entry('audit-logging', 'Audit Logging', 'detective.svg'),
  entry('syndromic-classification', 'Syndromic Classification', IconVirus),
  entry('event-log', 'Event Log', IconListDetails),
  entry('alerts', 'Alerts', IconAlertTriangle),
  entry('aggregates', 'Aggregate Data', IconTable),
  entry('coverage', 'Coverage Status', IconAntennaBars5),
  entry('referrals', 'Referrals & Movement', 'referral.svg'),
  entry('performance', 'Performance', IconGauge),
  entry('event-mapping', 'Event Mapping', IconRoute),
  entry('fhir-export', 'FHIR Export', IconFileExport),
  entry('mpi-dedup', 'MPI Deduplication', IconUsersGroup),
];

/** Whoever works for one facility has nothing to compare or to join there. */
export const FACILITY_SCOPE_HIDDEN_SECTIONS: readonly SectionId[] = [
  'coverage',
  'fhir-export',
  'mpi-dedup',
  'event-mapping',
  'referrals',
];

/**
 * Without facility scope all 19 entries come back; with it the five listed above drop out and 14
 * remain. Entries marked `hidden` pass through in both cases.
 */
export const entriesFor = (isFacilityScope: boolean): SurveillanceEntry[] =>
  SURVEILLANCE_SECTIONS.filter(({ id }) => !isFacilityScope || !FACILITY_SCOPE_HIDDEN_SECTIONS.includes(id));
