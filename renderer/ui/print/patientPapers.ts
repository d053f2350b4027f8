import { lazyDialog } from '../dialogs/lazyDialog';

/** Papers about a patient that few openings of a record need. */
export const SavedReports = lazyDialog(() => import('./medical/SavedReports').then(m => m.SavedReports));
export const VisitSummaryReportDialog = lazyDialog(() =>
  import('./visit-summary/VisitSummaryReportDialog').then(m => m.VisitSummaryReportDialog),
);
