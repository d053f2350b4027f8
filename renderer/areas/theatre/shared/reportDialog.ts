import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** The report of an operation: drafted from its records, then published. */
export const OperativeReportDocument = lazyDialog(() =>
  import('../report/OperativeReportDocument').then(module => module.OperativeReportDocument),
);
