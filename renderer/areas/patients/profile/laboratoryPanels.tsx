import { type ComponentProps, lazy, Suspense } from 'react';

// What the laboratory shows of a patient, loaded when somebody looks at it.

const Report = lazy(async () => ({
  default: (await import('#areas/laboratory/shared/imaging/ImagingReportPanel')).ImagingReportPanel,
}));
const Orders = lazy(async () => ({
  default: (await import('#areas/laboratory/shared/external/PatientExternalOrdersPanel'))
    .PatientExternalOrdersPanel,
}));

const Reactions = lazy(async () => ({
  default: (await import('#areas/laboratory/shared/blood/BloodReactions')).BloodReactions,
}));

/** The report and the pictures of an examination, to read. */
export const ImagingReport = (props: ComponentProps<typeof Report>) => (
  <Suspense>
    <Report {...props} />
  </Suspense>
);

/** What was ordered from outside providers. */
export const ExternalOrders = (props: ComponentProps<typeof Orders>) => (
  <Suspense>
    <Orders {...props} />
  </Suspense>
);

/** Blood that the patient did not tolerate. */
export const TransfusionReactions = (props: ComponentProps<typeof Reactions>) => (
  <Suspense>
    <Reactions {...props} />
  </Suspense>
);
