/*
 * Describes what referrals contribute to the patient area: a section on records held elsewhere, an
 * action to refer the patient, and three views. The type declaration gives the props of each view,
 * and `parts` supplies the component under the same name.
 */
import { IconSend } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { PageCard } from '#ui/page/PageCard';
import { OverseasSummaryImportDialog, ReferralCaseDetail, ReferralComposer } from './shared/referralDialogs';

/**
 * Merges into the interface of the patient area. Its keys have to match those under `views` below,
 * and taking the props from the components keeps both in step when a dialog's props change.
 */
declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    referral: ComponentProps<typeof ReferralCaseDetail>;
    newReferral: ComponentProps<typeof ReferralComposer>;
    /** Brings in what the patient has from treatment abroad. */
    overseasSummary: ComponentProps<typeof OverseasSummaryImportDialog>;
  }
}

/**
 * The section comes through a dynamic import, and the callback picks out its named export.
 */
const RecordsElsewhere = lazyDialog(() =>
  import('./case/history/RecordsElsewhereSection').then(module => module.RecordsElsewhereSection),
);

export const parts: PatientParts = {
  sections: [
    {
      id: 'elsewhere',
      label: 'Records elsewhere',
      group: 'record',
      // Whoever comes without a referral may have been treated somewhere, and be unable to say so.
      draw: ({ patientId, name }) => (
        <PageCard>
          <RecordsElsewhere
            patientId={patientId}
            patientName={name}
            none="No other facility is known to have records of this patient."
          />
        </PageCard>
      ),
    },
  ],
  actions: [
    {
      id: 'refer',
      label: 'Refer',
      Icon: IconSend,
      right: { resource: 'referral', action: 'update' },
      // Applies besides the right above: a read-only record does not offer the action.
      offered: ({ readOnly }) => !readOnly,
      draw: ({ patientId, name, patient }, { onClose }) => (
        <ReferralComposer patient={{ id: patientId, name, mrn: patient.mrn }} onClose={onClose} />
      ),
    },
  ],
  views: {
    referral: ReferralCaseDetail,
    newReferral: ReferralComposer,
    overseasSummary: OverseasSummaryImportDialog,
  },
};
