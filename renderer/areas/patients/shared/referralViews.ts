import { lazyDialog } from '#ui/dialogs/lazyDialog';

// What a patient's record opens of the referrals. Those show patients' records themselves, so they are only loaded
// when somebody opens one.

/** One referral with everything that belongs to it. */
export const ReferralCaseDetail = lazyDialog(() =>
  import('#areas/referrals/shared/referralDialogs').then(module => module.ReferralCaseDetail),
);
/** Sends the patient to another department, facility or country. */
export const ReferralComposer = lazyDialog(() =>
  import('#areas/referrals/shared/referralDialogs').then(module => module.ReferralComposer),
);
/** Brings in what the patient has from treatment abroad. */
export const OverseasSummaryImportDialog = lazyDialog(() =>
  import('#areas/referrals/shared/referralDialogs').then(module => module.OverseasSummaryImportDialog),
);
