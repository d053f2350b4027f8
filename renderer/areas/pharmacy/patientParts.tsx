import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { lazyDialog } from '#ui/dialogs/lazyDialog';

const ContinueMedicine = lazyDialog(() =>
  import('./shared/ContinueMedicine').then(module => module.ContinueMedicine),
);

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    /** A paused medicine goes on, once it was checked anew. */
    continueMedicine: ComponentProps<typeof ContinueMedicine>;
  }
}

export const parts: PatientParts = { views: { continueMedicine: ContinueMedicine } };
