import { IconLogout2 } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { DischargeDialog, DischargeSummaryEditor } from './shared/inpatientDialogs';

const NicuHistoryCard = lazyDialog(() =>
  import('./nicu/NicuHistoryCard').then(module => module.NicuHistoryCard),
);

const IcuHistoryCard = lazyDialog(() => import('./icu/IcuHistoryCard').then(module => module.IcuHistoryCard));

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    /** The discharge summary of one stay: written, printed, published. */
    dischargeSummary: ComponentProps<typeof DischargeSummaryEditor>;
    /** What intensive care has written for the next ward; nothing for whoever never was there. */
    intensiveCareHistory: ComponentProps<typeof IcuHistoryCard>;
    /** The patient's stays in the newborn unit; nothing for whoever never was there. */
    newbornHistory: ComponentProps<typeof NicuHistoryCard>;
  }
}

export const parts: PatientParts = {
  actions: [
    {
      id: 'discharge',
      label: 'Discharge',
      Icon: IconLogout2,
      color: 'blue',
      isPressing: true,
      right: { resource: 'ward', action: 'assign' },
      offered: ({ encounter, readOnly }) => encounter.type !== undefined && !readOnly,
      draw: ({ patient, patientId, encounter, visit }, { onClose, onDone }) => (
        <DischargeDialog
          stay={{ ...encounter, patient, patientId, doctorId: visit?.doctorId, bedNumber: visit?.bed }}
          onClose={onClose}
          onDischarged={({ admissionId }) => onDone(admissionId)}
        />
      ),
    },
  ],
  views: {
    dischargeSummary: DischargeSummaryEditor,
    intensiveCareHistory: IcuHistoryCard,
    newbornHistory: NicuHistoryCard,
  },
};
