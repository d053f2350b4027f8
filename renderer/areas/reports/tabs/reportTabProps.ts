import type { Navigate } from '#ui/shell/views';
import type { ReportPeriod } from '../shared/reportPeriod';

/** What every tab of the reports gets: one period for all of its sections. */
export interface ReportTabProps {
  period: ReportPeriod;
  /** Opens another page of the dashboard. */
  onNavigate?: Navigate;
  /** Opens another tab by its id. */
  onSwitchTab?: (tab: string) => void;
  /** Opens one report of the catalogue in place of the tabs. */
  onOpenReport?: (reportId: string) => void;
}
