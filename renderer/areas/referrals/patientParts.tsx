import { IconSend } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { OverseasSummaryImportDialog, ReferralCaseDetail, ReferralComposer } from './shared/referralDialogs';

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    referral: ComponentProps<typeof ReferralCaseDetail>;
    newReferral: ComponentProps<typeof ReferralComposer>;
    /** Brings in what the patient has from treatment abroad. */
    overseasSummary: ComponentProps<typeof OverseasSummaryImportDialog>;
  }
}

export const parts: PatientParts = {
  actions: [
    {
      id: 'refer',
      label: 'Refer',
      Icon: IconSend,
      right: { resource: 'referral', action: 'update' },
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
