import { type ComponentProps, lazy, Suspense } from 'react';

// Loaded when they are first opened: most screens that offer them are opened without.
const AddPatient = lazy(() =>
  import('../registration/AddPatientModal').then(module => ({ default: module.AddPatientModal })),
);
const Scanner = lazy(() =>
  import('../identity/HealthIdScanner').then(module => ({ default: module.HealthIdScanner })),
);

/** Registers a patient: mount it to open it. */
export const AddPatientModal = (props: ComponentProps<typeof AddPatient>) => (
  <Suspense fallback={null}>
    <AddPatient {...props} />
  </Suspense>
);

/** Finds a patient by their Health ID card: mount it to open it. */
export const HealthIdScanner = (props: ComponentProps<typeof Scanner>) => (
  <Suspense fallback={null}>
    <Scanner {...props} />
  </Suspense>
);
