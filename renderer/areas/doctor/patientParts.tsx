/*
 * Plugs the doctor's consultation view into the shared patient parts; the declaration merge makes
 * its props known to them.
 */
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { ConsultationDetail } from './shared/consultations';

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    consultation: ComponentProps<typeof ConsultationDetail>;
  }
}

export const parts: PatientParts = { views: { consultation: ConsultationDetail } };
