import { type ComponentProps, lazy } from 'react';
import { PatientFormsBar, type PatientFormsBarProps } from '#areas/forms/shared/PatientFormsBar';

type Pages = typeof import('#areas/forms/shared/PatientFormsPages').PatientFormsPages;

/** Every form and sheet of a patient, with the sheets on which observations are recorded line by line. */
export const PatientForms = lazy(async () => {
  const [{ PatientFormsPages }, { ObservationSheet }] = await Promise.all([
    import('#areas/forms/shared/PatientFormsPages'),
    import('../shared/observation-sheet/ObservationSheet'),
  ]);
  return {
    default: (props: Omit<ComponentProps<Pages>, 'observations'>) => (
      <PatientFormsPages {...props} observations={ObservationSheet} />
    ),
  };
});

/** The facility's forms for whoever vaccinates. */
export const ImmunizationForms = (props: Pick<PatientFormsBarProps, 'patientId' | 'patient'>) => (
  <PatientFormsBar touchpoint="immunization.visit" title="Immunization forms" {...props} />
);
