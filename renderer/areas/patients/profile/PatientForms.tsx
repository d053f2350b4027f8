import { type ComponentProps, lazy } from 'react';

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
