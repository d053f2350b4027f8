import { PatientFormsBar, type PatientFormsBarProps } from '#areas/forms/shared/PatientFormsBar';

/** The facility's forms for whoever vaccinates. */
export const ImmunizationForms = (props: Pick<PatientFormsBarProps, 'patientId' | 'patient'>) => (
  <PatientFormsBar touchpoint="immunization.visit" title="Immunization forms" {...props} />
);
