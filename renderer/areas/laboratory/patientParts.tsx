/*
 * Contributes the laboratory's share to the patient pages: one section with external orders and
 * three views that can be opened from there. The panels are imported dynamically, so their code is
 * fetched when needed and not together with this list.
 */
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { lazyDialog } from '#ui/dialogs/lazyDialog';

const ExternalOrders = lazyDialog(() =>
  import('./shared/external/PatientExternalOrdersPanel').then(module => module.PatientExternalOrdersPanel),
);
const ImagingReport = lazyDialog(() =>
  import('./shared/imaging/ImagingReportPanel').then(module => module.ImagingReportPanel),
);
const TransfusionReactions = lazyDialog(() =>
  import('./shared/blood/BloodReactions').then(module => module.BloodReactions),
);
const LabReport = lazyDialog(() =>
  import('./shared/report/LabReportView').then(module => module.LabReportView),
);

/**
 * Merges the props of the three views into the patient area's own interface. They are derived from
 * the components, so a changed prop shows up in the types here; the names have to match the keys
 * of views below.
 */
declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    /** The report and the pictures of an examination, to read. */
    imagingReport: ComponentProps<typeof ImagingReport>;
    /** Blood that the patient did not tolerate. */
    transfusionReactions: ComponentProps<typeof TransfusionReactions>;
    labReport: ComponentProps<typeof LabReport>;
  }
}

export const parts: PatientParts = {
  sections: [
    {
      id: 'external',
      label: 'External',
      group: 'orders',
      after: 'imaging',
      // The id comes after the spread so that it wins over any _id the patient object already
      // carries.
      draw: ({ patient, patientId }) => <ExternalOrders patient={{ ...patient, _id: patientId }} />,
    },
  ],
  views: { imagingReport: ImagingReport, transfusionReactions: TransfusionReactions, labReport: LabReport },
};
