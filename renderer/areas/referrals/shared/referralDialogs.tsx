import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** One referral with everything that belongs to it: mount it to open it. */
export const ReferralCaseDetail = lazyDialog(() =>
  import('../case/ReferralCaseDetail').then(module => module.ReferralCaseDetail),
);
/** Sends a patient to another department, facility or country. */
export const ReferralComposer = lazyDialog(() =>
  import('../composer/ReferralComposer').then(module => module.ReferralComposer),
);
/** Brings in a summary or letter that a patient has from abroad. */
export const OverseasSummaryImportDialog = lazyDialog(() =>
  import('../overseas-summary/OverseasSummaryImportDialog').then(
    module => module.OverseasSummaryImportDialog,
  ),
);
