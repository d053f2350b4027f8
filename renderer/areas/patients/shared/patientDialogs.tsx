import type { ComponentProps } from 'react';
import { Awaited, screen } from '#ui/shell/screen';

// Loaded when they are first opened: most screens that offer them are opened without.
const AddPatient = screen(() =>
  import('../registration/AddPatientModal').then(module => module.AddPatientModal),
);
const Scanner = screen(() => import('../identity/HealthIdScanner').then(module => module.HealthIdScanner));

/** Registers a patient: mount it to open it. */
export const AddPatientModal = (props: ComponentProps<typeof AddPatient>) => (
  <Awaited fallback={null}>
    <AddPatient {...props} />
  </Awaited>
);

/** Finds a patient by their Health ID card: mount it to open it. */
export const HealthIdScanner = (props: ComponentProps<typeof Scanner>) => (
  <Awaited fallback={null}>
    <Scanner {...props} />
  </Awaited>
);
