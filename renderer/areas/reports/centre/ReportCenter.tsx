import type { ReportDefinition } from '../services/reportCatalogue';

export interface ReportFilters {
  searchQuery?: string;
  activeCat?: string;
  activeDept?: string;
}

export interface ReportCenterProps {
  /** Opens any report: show a `ReportPage` in place of the list. */
  onOpenUniversalReport?: (report: ReportDefinition) => void;
  /** How somebody left the list, so that they find it again when they come back from a report. */
  initialFilters?: ReportFilters;
  onFiltersChange?: (filters: Required<ReportFilters>) => void;
}

/** Every report that the facility has, for the tab "Facility Reports". */
export function ReportCenter(_props: ReportCenterProps) {
  return null;
}
